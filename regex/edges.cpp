/*
 * Works out which bytes an element can begin and end with, and which of its bytes can't be the
 * start of what follows. starts_of reads the stored starts and min_len of the children, so a tree
 * is worked through from the leaves up. ends_of descends by itself, and passed_by needs follows to
 * be set as well. Where the exact bytes aren't known the sets are wide: all bytes for a
 * back-reference, all from 0x80 up for a wide element.
 */
#include "regex/edges.h"

namespace {

constexpr ByteSet range_set(uint8_t lo, uint8_t hi) {
  ByteSet set;
  // The counter is wider than a byte, because a uint8_t could never exceed 0xFF and the loop for
  // high_bytes wouldn't end.
  for (uint32_t b = lo; b <= hi; ++b) set.add(static_cast<uint8_t>(b));
  return set;
}
constexpr ByteSet operator|(ByteSet a, const ByteSet& b) {
  return a |= b;
}

constexpr ByteSet digits = range_set('0', '9');
constexpr ByteSet spaces{std::string_view("\t\n\v\f\r ")};
constexpr ByteSet words = digits | range_set('A', 'Z') | range_set('a', 'z') | ByteSet{std::string_view("_")};
constexpr ByteSet line_breaks{std::string_view("\r\n")};
constexpr ByteSet high_bytes = range_set(0x80, 0xFF);

}  // namespace

ByteSet starts_of(const zb_regex_element& element) {
  ByteSet set;
  switch (element.kind) {
    case zb_reg_type::subexp:
      for (const ElementPtr& child : element.children) {
        set |= child->starts;
        // Children that can be empty let the next one begin the match: a*b gives a and b. By now
        // min_len covers all repetitions, so it is 0 for a*.
        if (child->min_len) break;
      }
      return set;
    case zb_reg_type::alt:
      for (const ElementPtr& child : element.children) set |= child->starts;
      return set;
    case zb_reg_type::start_line:
    case zb_reg_type::end_line:
      return set;
    case zb_reg_type::backref:
      return ~set;
    case zb_reg_type::character_utf8:
    case zb_reg_type::characters_utf8:
      return high_bytes;
    case zb_reg_type::any_character:
      return ~line_breaks;
    case zb_reg_type::digit:
      set = digits;
      break;
    case zb_reg_type::space:
      set = spaces;
      break;
    case zb_reg_type::word:
      set = words;
      break;
    case zb_reg_type::character_ascii:
    case zb_reg_type::characters_ascii:
    case zb_reg_type::other_character_ascii: {
      const uint8_t b = static_cast<uint8_t>(element.bytes[0]);
      set.add(b);
      // Literals are stored in upper case when folded, so the lower-case byte is added: 0x41
      // brings 0x61.
      if (element.folded && has_case(b)) set.add(b | 0x20);
      break;
    }
    default: {  // classes
      for (const uint32_t c : element.points) {
        if (c < 256) set.add(static_cast<uint8_t>(c));
      }
      for (const zb_regex_range& r : element.ranges) {
        for (uint32_t c = r.lo; c <= r.hi && c < 256; ++c) set.add(static_cast<uint8_t>(c));
      }
      if (element.folded) {
        const ByteSet stored = set;
        set = {};
        // Every byte whose folded form is stored belongs to the set, so a stored A-C yields a-c as
        // well.
        for (uint32_t b = 0; b < 256; ++b) {
          if (stored.has(static_cast<uint8_t>(fold(b)))) set.add(static_cast<uint8_t>(b));
        }
      }
    }
  }
  // The complement is taken after folding and before the high bytes join, or it would remove them
  // again.
  if (!element.positive) set = ~set;
  return element.wide ? set | high_bytes : set;  // wide characters are decided as a whole
}

ByteSet ends_of(const zb_regex_element& element) {
  ByteSet set;
  switch (element.kind) {
    case zb_reg_type::subexp:
      for (size_t i = element.children.size(); i-- > 0;) {
        set |= ends_of(*element.children[i]);
        if (element.children[i]->min_len) break;
      }
      return set;
    case zb_reg_type::alt:
      for (const ElementPtr& child : element.children) set |= ends_of(*child);
      return set;
    case zb_reg_type::characters_ascii: {
      const uint8_t b = static_cast<uint8_t>(element.bytes.back());
      set.add(b);
      if (element.folded && has_case(b)) set.add(b | 0x20);
      return set;
    }
    case zb_reg_type::characters_utf8:
      // The last character may be ASCII or end in a continuation byte, so no byte is ruled out.
      return ~set;
    default:
      // For a wide character starts holds all high bytes, so the continuation byte that it ends
      // with is among them.
      return element.starts;
  }
}

ByteSet passed_by(const zb_regex_element& element) {
  if (!element.followed || !element.is_character()) return {};
  ByteSet others = ~element.starts;
  others |= element.follows;
  if (element.wide) others |= high_bytes;
  // This is starts without follows and, for wide elements, without high bytes. For \w*9 it leaves
  // the word bytes except 9.
  return ~others;
}
