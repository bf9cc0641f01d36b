#include "regex/bracket.h"

#include <algorithm>

namespace {

// The first range that doesn't lie wholly below c.
auto range_from(std::vector<zb_regex_range>& ranges, uint32_t c) {
  return std::find_if(ranges.begin(), ranges.end(), [c](const zb_regex_range& r) { return r.hi >= c; });
}

void cut_range(std::vector<zb_regex_range>& ranges, zb_regex_range cut) {
  std::vector<zb_regex_range> rest;
  for (const zb_regex_range& r : ranges) {
    if (r.hi < cut.lo || r.lo > cut.hi) {
      rest.push_back(r);
      continue;
    }
    if (r.lo < cut.lo) rest.push_back({r.lo, cut.lo - 1});
    if (r.hi > cut.hi) rest.push_back({cut.hi + 1, r.hi});
  }
  ranges = std::move(rest);
}

}  // namespace

void add_member(zb_regex_element& bracket, uint32_t c) {
  const auto single = std::lower_bound(bracket.points.begin(), bracket.points.end(), c);
  const bool stored = single != bracket.points.end() && *single == c;
  if (!bracket.positive) {
    if (stored) bracket.points.erase(single);
    cut_range(bracket.ranges, {c, c});
    return;
  }
  const auto range = range_from(bracket.ranges, c);
  if (!stored && (range == bracket.ranges.end() || range->lo > c)) bracket.points.insert(single, c);
}

void add_range(zb_regex_element& bracket, zb_regex_range added) {
  std::erase_if(bracket.points, [added](uint32_t c) { return c >= added.lo && c <= added.hi; });
  if (!bracket.positive) {
    cut_range(bracket.ranges, added);
    return;
  }
  const auto range = range_from(bracket.ranges, added.lo);
  if (range != bracket.ranges.end() && range->lo <= added.hi) {
    *range = {std::min(range->lo, added.lo), std::max(range->hi, added.hi)};
  } else {
    bracket.ranges.insert(range, added);
  }
}

bool bracket_matches(const zb_regex_element& bracket, uint32_t c) {
  if (bracket.folded) c = fold(c);
  bool member = false;
  for (const zb_regex_range& r : bracket.ranges) {
    if (c >= r.lo && c <= r.hi) member = true;
  }
  return (member || std::binary_search(bracket.points.begin(), bracket.points.end(), c)) == bracket.positive;
}
