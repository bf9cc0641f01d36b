// What the functions of ostrel_regex.h work on.
#pragma once

#include <cstdint>
#include <memory>

#include "core/byteset.h"
#include "ostrel_regex.h"

struct zb_regex_element;

// A compiled expression. Callers may read `group_count`; the rest belongs to the engine.
struct zb_regex {
  zb_regex();
  ~zb_regex();
  zb_regex(const zb_regex&) = delete;
  zb_regex& operator=(const zb_regex&) = delete;

  uint32_t group_count = 0;  // pairs that a match fills, the whole match included
  bool compiled = false;
  bool has_backref = false;
  bool anchored_start = false;
  bool anchored_end = false;
  const zb_regex_element* first = nullptr;    // when anchored_start: what stands behind the "^", if anything
  const zb_regex_element* literal = nullptr;  // all that the pattern has but a "^", when it is this
  uint32_t pivot_index = 0;                   // the child of the root that a search looks for first
  bool has_before = false;                    // one of these bytes stands before it,
  ByteSet before;
  bool at_start = false;                   // unless it begins the text
  std::unique_ptr<zb_regex_element> root;  // after a failed compilation what was read of the pattern
};
