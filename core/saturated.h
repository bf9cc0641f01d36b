#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

// The nearest number of 32 bits.
inline int32_t saturated(int64_t n) {
  using Limits = std::numeric_limits<int32_t>;
  return static_cast<int32_t>(std::clamp<int64_t>(n, Limits::min(), Limits::max()));
}
