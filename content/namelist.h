// Lists of attribute names.
#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "core/tblock.h"

using NameList = std::span<const std::string_view>;  // names, or patterns with stars

inline bool isListed(TBLOCK name, NameList list) {
  const auto fold = [](uint8_t c) { return TBLOCK::LowerConvTable[c]; };
  return !name.empty() && std::ranges::any_of(list, [&](std::string_view item) {
    const auto first = static_cast<uint8_t>(item.front());
    if (first != '*' && fold(first) != fold(name.front())) return false;
    return item.find('*') == item.npos ? TBLOCK::EqualFolded(name, toBlock(item))
                                       : matchStarPattern(name, toBlock(item));
  });
}
