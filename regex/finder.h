// Finds the places of a text where a pivot element can begin, with what is known of the whole pattern.
#pragma once

#include <cstdint>

#include "regex/element.h"
#include "regex/zb_regex.h"

class zb_regex_finder {
 public:
  // `work` is lowered by what the scans cost.
  zb_regex_finder(const zb_regex& re, const uint8_t* text, uint32_t len, int64_t& work)
      : re_(re), text_(text), len_(len), work_(work) {}

  // Moves pos to the next place, at or behind it, where the element can begin and the rest of the pattern may
  // fit; false when there is none. A place can still turn out wrong, but none is left out.
  bool next(const zb_regex_element& element, uint32_t& pos);

  // The next place to look at behind a wrong one: characters begin at characters, all else at any byte.
  uint32_t behind(const zb_regex_element& element, uint32_t pos) const;

  // Where a literal stands first from pos on; the text's length when it doesn't.
  uint32_t find_literal(const zb_regex_element& literal, uint32_t pos) {
    return find_literal(literal, pos, len_);
  }

 private:
  uint32_t next_start(const zb_regex_element& element, uint32_t pos);
  uint32_t next_head(const zb_regex_element& alternation, uint32_t pos);
  uint32_t find_literal(const zb_regex_element& literal, uint32_t pos, uint32_t end);
  bool reach_needed(const zb_regex_element& element, uint32_t& pos);

  const zb_regex& re_;
  const uint8_t* const text_;
  const uint32_t len_;
  int64_t& work_;

  // Searched for from needed_from_ on, the literal that the pattern needs stands first at needed_at_.
  uint32_t needed_from_ = 0xFFFFFFFF;
  uint32_t needed_at_ = 0;
  // From heads_from_ on, none of the literals that an alternation's alternatives begin with stands before
  // these.
  const zb_regex_element* heads_of_ = nullptr;
  uint32_t heads_from_;
  uint32_t heads_[max_literal_heads];
};
