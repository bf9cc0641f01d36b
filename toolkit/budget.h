// What the analysis of one document may still produce.
#pragma once

#include <algorithm>
#include <cstdint>

// Shared by everything that decodes, inflates, decompresses or copies, so that no combination of small
// inputs makes much memory.
class Budget {
 public:
  static constexpr uint64_t for_document = 128 << 20;

  // What is taken is charged to `common` too, which several may share; it must outlive them.
  explicit Budget(uint64_t bytes = for_document, Budget* common = nullptr) : left_(bytes), common_(common) {}

  // False, and nothing taken, when fewer bytes are left.
  [[nodiscard]] bool take(uint64_t bytes) {
    if (bytes > left_ || (common_ && !common_->take(bytes))) return false;
    left_ -= bytes;
    return true;
  }
  uint64_t left() const { return common_ ? std::min(left_, common_->left()) : left_; }

 private:
  uint64_t left_;
  Budget* common_;
};

// Of all attachments of a message together, so that many small ones take no longer than a few large ones.
struct AttachmentBudget {
  // Sound documents take up to 33 bytes for each of theirs.
  explicit AttachmentBudget(uint64_t messageLength) : decoded((32 << 20) + 32 * messageLength) {}

  Budget decoded;
  Budget macros{64 << 20};  // bytes of their sources
};
