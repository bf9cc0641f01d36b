// Finds texts in data that may be large and hostile, and pays for it.
#pragma once

#include <string.h>

#include <algorithm>
#include <string_view>

#include "toolkit/purse.h"

constexpr size_t npos = std::string_view::npos;

// Like text.find, but in linear time whatever the data. On most it is ten times as fast as it pays for.
inline size_t find_text(std::string_view data, std::string_view text, size_t from = 0) {
  if (from >= data.size()) return data.npos;
  const void* found = memmem(data.data() + from, data.size() - from, text.data(), text.size());
  const size_t at = found ? static_cast<size_t>(static_cast<const char*>(found) - data.data()) : data.npos;
  Purse::pay(std::min(at, data.size()) - from);
  return at;
}

inline bool holds(std::string_view data, std::string_view text) {
  return find_text(data, text) != data.npos;
}
