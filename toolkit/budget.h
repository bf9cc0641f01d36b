// What the analysis of one document may still produce.
#pragma once

#include <algorithm>
#include <cstdint>

// Shared by everything that decodes, inflates, decompresses or copies, so that no combination of small
// inputs makes much memory.
class Budget {
 public:
  static constexpr uint64_t for_document = 128 << 20;

  // What is taken, but for the first `own` bytes, is charged to `common` too, which several may share; it
  // must outlive them.
  explicit Budget(uint64_t bytes = for_document, Budget* common = nullptr, uint64_t own = 0)
      : left_(bytes), common_(common), own_(own) {}

  // False, and nothing taken, when fewer bytes are left.
  [[nodiscard]] bool take(uint64_t bytes) {
    const uint64_t free = std::min(bytes, own_);
    if (bytes > left_ || (common_ && !common_->take(bytes - free))) return false;
    left_ -= bytes;
    own_ -= free;
    return true;
  }
  uint64_t left() const { return common_ ? std::min(left_, own_ + common_->left()) : left_; }
  // How much of so many bytes to read: all, or half of what is left when they are more.
  uint64_t roomFor(uint64_t bytes) const { return bytes <= left() ? bytes : left() / 2; }

 private:
  uint64_t left_;
  Budget* common_;
  uint64_t own_;
};

// Of all attachments of a message together, so that many small ones take no longer than a few large ones.
struct AttachmentBudget {
  Budget decoded{32 << 20};
  Budget macros{4 << 20};  // bytes of their sources: rules search each several times

  // For one of them. What sound documents take, up to 33 bytes for each of theirs and 8 of macros, bombs
  // beside them can't use up.
  AttachmentBudget share(uint64_t length) {
    return {Budget(Budget::for_document, &decoded, 33 * length),
            Budget(Budget::for_document, &macros, 8 * length)};
  }
};
