// What the analysis of one document may still produce.
#pragma once

#include <cstdint>

// Shared by everything that decodes, inflates, decompresses or copies, so that no combination of small
// inputs makes much memory.
class Budget {
 public:
  static constexpr uint64_t for_document = 128 << 20;

  explicit Budget(uint64_t bytes = for_document) : left_(bytes) {}

  // False, and nothing taken, when fewer bytes are left.
  [[nodiscard]] bool take(uint64_t bytes) {
    if (bytes > left_) return false;
    left_ -= bytes;
    return true;
  }
  uint64_t left() const { return left_; }

 private:
  uint64_t left_;
};
