// What the analysis of documents may still produce.
#pragma once

#include <algorithm>
#include <cstdint>

// Shared by everything that decodes, inflates, decompresses or copies, so that no combination of small
// inputs makes much memory.
class Budget {
 public:
  static constexpr uint64_t for_document = 128 << 20;

  Budget() = default;
  // What is needed beyond these bytes comes from the reserve, if there is one.
  explicit Budget(uint64_t bytes, Budget* reserve = nullptr) : left_(bytes), reserve_(reserve) {}

  // False, and nothing taken, when fewer bytes are left.
  [[nodiscard]] bool take(uint64_t bytes) {
    const uint64_t own = std::min(bytes, left_);
    if (own < bytes && !(reserve_ && reserve_->take(bytes - own))) return false;
    left_ -= own;
    return true;
  }
  uint64_t left() const { return left_ + (reserve_ ? reserve_->left() : 0); }

 private:
  uint64_t left_ = for_document;
  Budget* reserve_ = nullptr;
};

// Bytes of macro sources that are decoded for one attachment, with all documents in it.
inline constexpr uint64_t kMacroSources = 16 << 20;

// What attachments may unpack to.
struct Unpacking {
  Budget data;
  Budget macros{kMacroSources};

  // For one of several that share these budgets. By its size it also has some bytes for itself, so that
  // bombs beside it don't hide what is in it.
  Unpacking share(uint64_t size) {
    constexpr uint64_t kGrowth = 16;
    return {Budget(kGrowth * size, &data), Budget(kGrowth * size, &macros)};
  }
};
