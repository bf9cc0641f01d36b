#pragma once

#include <string_view>

#include "core/tblock.h"

// Whether a text ends so; case and accents are ignored.
inline bool EndsWith(TBLOCK text, std::string_view end) {
  const auto n = static_cast<uint32_t>(end.size());
  return text.len >= n && TBLOCK::EqualFolded(text.from(text.len - n), toBlock(end));
}
