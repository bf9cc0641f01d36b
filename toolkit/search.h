// Searches data that may be large and hostile.
#pragma once

#include <string.h>

#include <algorithm>
#include <cstdint>
#include <string_view>

#include "core/purse.h"

// Like data.find, but in linear time whatever the data are, and it pays: `cost` for each byte passed.
inline size_t findBytes(std::string_view data, std::string_view bytes, size_t from = 0, uint64_t cost = 2) {
  if (from >= data.size()) return data.npos;
  const void* const found = memmem(data.data() + from, data.size() - from, bytes.data(), bytes.size());
  const size_t at = found ? static_cast<size_t>(static_cast<const char*>(found) - data.data()) : data.npos;
  Purse::pay(cost * (std::min(at, data.size()) - from));
  return at;
}
