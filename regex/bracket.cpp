/*
 * Reads a bracket class into an element and tests characters against it. read_members takes the
 * pattern apart and hands what it finds to add_member, add_range and add_shorthand, which keep
 * single members in points and the rest in ranges. The two vectors hold a plain set, and positive
 * says whether the class is that set or its complement. In a folded class members are folded when
 * stored, so bracket_matches must fold the text's character too.
 */
#include "regex/bracket.h"

#include <algorithm>

namespace {

// The first range that doesn't lie wholly below c.
auto range_from(std::vector<zb_regex_range>& ranges, uint32_t c) {
  return std::find_if(ranges.begin(), ranges.end(), [c](const zb_regex_range& r) { return r.hi >= c; });
}

// Removes cut from every range. One that sticks out on both sides is split: 0-9 without 5 becomes
// 0-4 and 6-9. The - 1 and + 1 can't wrap, since r reaches beyond the cut on that side.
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

// While a class is negated (positive false) adding takes the value out of the stored set, so that it becomes
// a member either way.
void add_member(zb_regex_element& bracket, uint32_t c) {
  const auto single = std::lower_bound(bracket.points.begin(), bracket.points.end(), c);
  const bool stored = single != bracket.points.end() && *single == c;
  if (!bracket.positive) {
    if (stored) bracket.points.erase(single);
    cut_range(bracket.ranges, {c, c});
    return;
  }
  const auto range = range_from(bracket.ranges, c);
  // Inserting at the lower bound keeps points sorted, which the binary search in bracket_matches
  // relies on.
  if (!stored && (range == bracket.ranges.end() || range->lo > c)) bracket.points.insert(single, c);
}

void add_range(zb_regex_element& bracket, zb_regex_range added) {
  std::erase_if(bracket.points, [added](uint32_t c) { return c >= added.lo && c <= added.hi; });
  if (!bracket.positive) {
    cut_range(bracket.ranges, added);
    return;
  }
  // Only the first range that is met grows, so ranges may overlap afterwards: b-h added to a-c and
  // g-i gives a-h and g-i. bracket_matches tests them all and doesn't mind.
  const auto range = range_from(bracket.ranges, added.lo);
  if (range != bracket.ranges.end() && range->lo <= added.hi) {
    *range = {std::min(range->lo, added.lo), std::max(range->hi, added.hi)};
  } else {
    bracket.ranges.insert(range, added);
  }
}

// \D, \S and \W negate the whole class.
void add_shorthand(zb_regex_element& bracket, char letter, bool case_sensitive) {
  const char lower = static_cast<char>(letter | 0x20);
  if (lower == 's') {
    add_range(bracket, {9, 13});
    add_member(bracket, ' ');
  } else {
    add_range(bracket, {'0', '9'});
  }
  if (lower == 'w') {
    // In a folded class A-Z is enough, because a letter of the text is folded to upper case before
    // the comparison.
    if (case_sensitive) add_range(bracket, {'a', 'z'});
    add_range(bracket, {'A', 'Z'});
    add_member(bracket, '_');
  }
  // This comes after the adding, because while positive is false the calls above would cut members
  // out.
  if (letter != lower) bracket.positive = false;
}

// The character that stands behind a backslash; false when the pattern ends before it does.
bool escaped_member(PatternReader& in, uint32_t& c) {
  if (in.at_end()) return false;
  if (in.control_escape(c)) return true;
  if (in.skip("x")) return in.hex_character(c);
  c = in.character();
  return true;
}

zb_reg_errcode_t read_members(PatternReader& in, bool case_sensitive, zb_regex_element& bracket) {
  const auto stored = [&](uint32_t c) { return case_sensitive ? c : fold(c); };
  const auto empty = [&] { return bracket.points.empty() && bracket.ranges.empty(); };
  const bool negated = in.skip("^");

  constexpr uint32_t none = 0xFFFFFFFF;
  uint32_t last = none;  // the single member that a range can start from
  while (!in.at_end()) {
    if (in.skip("]")) {
      // The negation waits for the closing bracket, since adding depends on positive. It flips the
      // flag instead of clearing it, so [^\D] matches digits again.
      if (negated) bracket.positive = !bracket.positive;
      return empty() ? ZB_REG_INTERVAL : ZB_REG_OK;
    }
    const bool range = in.skip("-");
    if (range && in.at_end()) break;
    // A hyphen that comes first or right before the closing bracket is an ordinary member.
    if (range && (in.peek() == ']' || empty())) {
      last = '-';
      add_member(bracket, last);
      continue;
    }
    // No range can start at a shorthand or at the end of another range: [a-c-e] and [\d-x] fail
    // here.
    if (range && last == none) return ZB_REG_CHARACTER;

    uint32_t c;
    if (!in.skip("\\")) {
      // After a hyphen no shorthand is tried, as a range must end in a single character.
      c = in.character();
    } else if (const char letter = range ? '\0' : in.shorthand()) {
      add_shorthand(bracket, letter, case_sensitive);
      last = none;
      continue;
    } else if (!escaped_member(in, c)) {
      break;
    }
    c = stored(c);
    if (range) {
      // Both ends are compared as stored. Without case sensitivity [Z-a] fails, because a is
      // folded to A, which is below Z.
      if (c < last) return ZB_REG_INTERVAL;
      add_range(bracket, {last, c});
      last = none;
    } else {
      add_member(bracket, c);
      last = c;
    }
  }
  return ZB_REG_BRACKET;
}

}  // namespace

ElementPtr read_bracket(PatternReader& in, bool case_sensitive, zb_reg_errcode_t& err) {
  auto bracket = make_element(zb_reg_type::interval_utf8);
  bracket->folded = !case_sensitive;
  bracket->min_len = bracket->max_len = 1;
  err = read_members(in, case_sensitive, *bracket);
  return bracket;
}

bool bracket_matches(const zb_regex_element& bracket, uint32_t c) {
  if (bracket.folded) c = fold(c);
  bool member = false;
  for (const zb_regex_range& r : bracket.ranges) {
    if (c >= r.lo && c <= r.hi) member = true;
  }
  return (member || std::binary_search(bracket.points.begin(), bracket.points.end(), c)) == bracket.positive;
}
