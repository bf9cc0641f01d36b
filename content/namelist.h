// Lists of attribute names.
#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "core/tblock.h"

using NameList = std::span<const std::string_view>;  // names, or patterns with stars

inline bool isListed(TBLOCK name, NameList list) {
  return std::ranges::any_of(list,
                             [&](std::string_view item) { return matchStarPattern(name, toBlock(item)); });
}
