/*
 * Works out how many bytes an element takes at a position, to the right or to the left of it. The
 * inline atom_width settles one-byte elements itself and sends the others to wide_atom_width,
 * which passes strings on to string_width. A width of 0 is a match, as for an anchor that holds,
 * so failure has its own value, no_width. run_length counts repetitions byte by byte instead.
 */
#include "regex/atom.h"

#include <algorithm>

#include "regex/bracket.h"
#include "regex/character.h"

namespace {

template <Dir D>
uint32_t string_width(const zb_regex_element& e, const uint8_t* text, uint32_t len, uint32_t pos) {
  const uint32_t room = D == Dir::right ? len - pos : pos;
  if (e.kind == zb_reg_type::characters_ascii) {
    const auto size = static_cast<uint32_t>(e.bytes.size());
    if (room < size) return no_width;
    // The room check must come first: leftwards, with pos 2 and size 3, pos - size would wrap
    // around.
    return literal_at(text + (D == Dir::right ? pos : pos - size), e.bytes, e.folded) ? size : no_width;
  }
  const auto count = static_cast<uint32_t>(e.points.size());
  if (room < count) return no_width;
  uint32_t p = pos;
  for (uint32_t i = 0; i < count; ++i) {
    // Each character takes at least one byte, so the check above only rules out texts that are
    // surely too short. Longer characters can still use up the room before the last point is
    // compared.
    if (p == (D == Dir::right ? len : 0)) return no_width;
    const auto c = D == Dir::right ? character_at(text, p, len) : character_before(text, p);
    if ((e.folded ? fold(c.value) : c.value) != e.points[D == Dir::right ? i : count - 1 - i])
      return no_width;
    p = ahead<D>(p, c.length);
  }
  return D == Dir::right ? p - pos : pos - p;
}

}  // namespace

template <Dir D>
uint32_t wide_atom_width(const zb_regex_element& e, const uint8_t* text, uint32_t len, uint32_t pos) {
  switch (e.kind) {
    case zb_reg_type::characters_ascii:
    case zb_reg_type::characters_utf8:
      return string_width<D>(e, text, len, pos);
    case zb_reg_type::start_line:
      return pos == 0 ? 0 : no_width;
    case zb_reg_type::end_line:
      return pos == len ? 0 : no_width;
    default:
      break;
  }
  if (pos == (D == Dir::right ? len : 0)) return no_width;
  const uint8_t b = text[D == Dir::right ? pos : pos - 1];
  if (b < 0x80) return e.starts.has(b) ? 1 : no_width;
  const auto c = D == Dir::right ? character_at(text, pos, len) : character_before(text, pos);
  if (e.kind == zb_reg_type::any_character) return c.length;
  if (e.kind == zb_reg_type::interval_utf8) return bracket_matches(e, c.value) ? c.length : no_width;
  const uint32_t wanted = e.points.front();
  if ((e.folded ? fold(c.value) : c.value) == wanted) return c.length;
  // A point also matches the single byte of its value. The bytes C3 89 decode to 0xC9, so a wanted
  // 0xC9 gives 2, while rightwards a wanted 0xC3 gives 1.
  return (e.folded ? fold(b) : b) == wanted ? 1 : no_width;
}

template <Dir D>
uint32_t run_length(const zb_regex_element& e, const uint8_t* text, uint32_t len, uint32_t pos,
                    uint32_t limit) {
  const uint32_t room = std::min(limit, D == Dir::right ? len - pos : pos);
  // The starts of a wide element can hold high bytes that only may begin a match, so the run stops
  // before them.
  const uint8_t highest = e.wide ? 0x7F : 0xFF;
  uint32_t n = 0;
  while (n < room) {
    const uint8_t b = text[D == Dir::right ? pos + n : pos - 1 - n];
    if (b > highest || !e.starts.has(b)) break;
    ++n;
  }
  return n;
}

template uint32_t wide_atom_width<Dir::right>(const zb_regex_element&, const uint8_t*, uint32_t, uint32_t);
template uint32_t wide_atom_width<Dir::left>(const zb_regex_element&, const uint8_t*, uint32_t, uint32_t);
template uint32_t run_length<Dir::right>(const zb_regex_element&, const uint8_t*, uint32_t, uint32_t,
                                         uint32_t);
template uint32_t run_length<Dir::left>(const zb_regex_element&, const uint8_t*, uint32_t, uint32_t,
                                        uint32_t);
