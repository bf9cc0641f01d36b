// Finds texts in data that may be large and hostile.
#pragma once

#include <string.h>

#include <string_view>

constexpr size_t npos = std::string_view::npos;

// Like text.find, but in linear time whatever the data.
inline size_t find_text(std::string_view data, std::string_view text, size_t from = 0) {
  if (from >= data.size()) return data.npos;
  const void* found = memmem(data.data() + from, data.size() - from, text.data(), text.size());
  return found ? static_cast<size_t>(static_cast<const char*>(found) - data.data()) : data.npos;
}

inline bool holds(std::string_view data, std::string_view text) {
  return find_text(data, text) != data.npos;
}
