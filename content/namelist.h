// Lists of attribute names.
#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "core/compare.h"
#include "core/tblock.h"

using NameList = std::span<const std::string_view>;  // names, or patterns with stars

// Items without a star must equal the whole name. Folded first bytes are compared beforehand to
// spare the full comparison, so no item may be empty: front() is taken unchecked.
inline bool isListed(TBLOCK name, NameList list) {
  return !name.empty() && std::ranges::any_of(list, [&](std::string_view item) {
    const auto first = static_cast<uint8_t>(item.front());
    if (first != '*' && syntax::fold[first] != syntax::fold[name.front()]) return false;
    return item.find('*') == item.npos ? syntax::equal(name, toBlock(item))
                                       : syntax::matchStarPattern(name, toBlock(item));
  });
}
