// Reads a pattern into a tree of elements; the first error ends the reading.
//
// The syntax is the engine's own: * and + stand for at most 1000 repetitions, \b is the byte 8, ^ and $ hold
// only at the ends of the text, (?i) and (?-i) switch the case mode up to the end of their group.
#pragma once

#include <string_view>

#include "regex/element.h"
#include "regex/zb_regex.h"

struct PatternSource {
  std::string_view text;
  bool case_sensitive;
  bool captures;  // false: parentheses only group
};

// The whole pattern as a sequence, also after an error: then as far as it was read.
ElementPtr parse_pattern(const PatternSource& source, uint32_t& group_count, zb_reg_errcode_t& err);
