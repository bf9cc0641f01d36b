// What characters, strings and anchors match at a place of the text, rightwards and leftwards.
#pragma once

#include <cstdint>

#include "regex/element.h"
#include "regex/scan.h"

// Rightwards a position is where a match begins and then where it ends, leftwards the other way round.
enum class Dir { right, left };

template <Dir D>
uint32_t ahead(uint32_t pos, uint32_t width) {
  return D == Dir::right ? pos + width : pos - width;
}
template <Dir D>
uint32_t back(uint32_t pos, uint32_t width) {
  return D == Dir::right ? pos - width : pos + width;
}

inline constexpr uint32_t no_width = 0xFFFFFFFF;

// atom_width of those that aren't one byte.
template <Dir D>
uint32_t wide_atom_width(const zb_regex_element& e, const uint8_t* text, uint32_t len, uint32_t pos);

// Bytes that one occurrence takes at pos; no_width when none stands there.
template <Dir D>
uint32_t atom_width(const zb_regex_element& e, const uint8_t* text, uint32_t len, uint32_t pos) {
  if (!e.one_byte) return wide_atom_width<D>(e, text, len, pos);
  if (pos == (D == Dir::right ? len : 0)) return no_width;
  return e.starts.has(text[D == Dir::right ? pos : pos - 1]) ? 1 : no_width;
}

// Whether a text has what every occurrence of the element begins with, as far as that is known.
inline bool opens(const zb_regex_element& e, const uint8_t* text, uint32_t len) {
  if (!e.min_len) return true;
  return e.min_len <= len && e.starts.has(*text) &&
         (!e.head || literal_at(text, e.head->bytes, e.head->folded));
}

// Bytes from pos on that repeat a character, at most `limit`; wide characters only below 0x80.
template <Dir D>
uint32_t run_length(const zb_regex_element& e, const uint8_t* text, uint32_t len, uint32_t pos,
                    uint32_t limit);
