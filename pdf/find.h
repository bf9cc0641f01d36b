// Finds texts in data that may be large and hostile, and pays for it.
#pragma once

#include <string_view>

#include "toolkit/search.h"

constexpr size_t npos = std::string_view::npos;

// On most data it is ten times as fast as it pays for.
inline size_t find_text(std::string_view data, std::string_view text, size_t from = 0) {
  return findBytes(data, text, from, 1);
}

inline bool holds(std::string_view data, std::string_view text) {
  return find_text(data, text) != data.npos;
}
