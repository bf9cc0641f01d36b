// The tree of a compiled pattern. The parser builds it, the optimiser rewrites it once, searches only read
// it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/byteset.h"

enum class zb_reg_type : uint8_t {
  character_ascii = 1,        // one byte
  character_utf8 = 2,         // one code point, as UTF-8 or as the single byte of that value
  characters_ascii = 3,       // byte string
  characters_utf8 = 4,        // code-point string
  any_character = 5,          // any character but CR and LF
  other_character_ascii = 6,  // any byte but one
  interval_utf8 = 7,          // bracket class over code points
  interval_ascii = 8,         // bracket class over bytes
  range = 9,                  // bracket class of one byte range
  word = 10,
  space = 11,
  digit = 12,
  subexp = 13,  // sequence
  end_line = 14,
  start_line = 15,
  alt = 16,  // alternation
  backref = 19,
};

// Counts and lengths saturate here, which also means "no bound".
inline constexpr uint32_t unbounded = 0xFFFFFFFF;
constexpr uint32_t saturated_product(uint32_t a, uint32_t b) {
  const uint64_t product = uint64_t{a} * b;
  return product < unbounded ? static_cast<uint32_t>(product) : unbounded;
}
constexpr uint32_t saturated_sum(uint32_t a, uint32_t b) {
  return a < unbounded - b ? a + b : unbounded;
}

// A byte ANDed with its entry is folded to upper case (ASCII and Latin-1); 0xFF: the byte has no case.
inline constexpr std::array<uint8_t, 256> zb_regex_fold_mask = [] {
  std::array<uint8_t, 256> mask;
  for (int c = 0; c < 256; ++c) {
    const int upper = c & 0xDF;
    const bool letter = (upper >= 'A' && upper <= 'Z') || (upper >= 0xC0 && upper <= 0xDD && upper != 0xD7);
    mask[c] = letter ? 0xDF : 0xFF;
  }
  return mask;
}();
constexpr uint32_t fold(uint32_t c) {
  return c < 256 ? c & zb_regex_fold_mask[c] : c;
}
constexpr bool has_case(uint32_t c) {
  return c < 256 && zb_regex_fold_mask[c] != 0xFF;
}

struct zb_regex_range {
  uint32_t lo;
  uint32_t hi;
};

struct zb_regex_element;
using ElementPtr = std::unique_ptr<zb_regex_element>;

struct zb_regex_element {
  explicit zb_regex_element(zb_reg_type type) : kind(type) {}

  // What the pattern says.
  zb_reg_type kind;
  bool lazy = false;
  bool case_sensitive = true;  // the case mode in force, for any kind
  bool folded = false;         // literals and classes: stored folded, the text is folded to compare
  bool positive = true;        // classes: false matches what isn't in them
  uint32_t min = 1;
  uint32_t max = 1;
  int32_t group = -1;            // the pair that records its place; 0 the whole match, -1 none
  uint32_t ref_group = 0;        // back-references
  std::string bytes;             // byte literals
  std::vector<uint32_t> points;  // code-point literals in order; the single members of a class, sorted
  std::vector<zb_regex_range> ranges;
  std::vector<ElementPtr> children;

  // What the optimiser and the finaliser work out.
  uint32_t min_len = 0;  // of one occurrence, in the end of all together; wide kinds count characters
  uint32_t max_len = 0;
  float weight = 1.0f;         // cost of being looked for first, smaller is rarer; -1: never
  uint8_t first_byte = 0;      // every occurrence begins with it, folded unless case_sensitive; 0: none
  bool dispatch = false;       // alternations: every alternative has a first_byte and the same case mode
  bool literal_heads = false;  // few enough alternatives that all begin with literals
  bool pivot = false;          // looked for all over the text when nothing is in place yet
  bool leads = false;          // holds pivot elements
  bool wide = false;           // an occurrence may have more bytes than its lengths say
  bool one_byte = false;       // every occurrence is one byte
  zb_regex_element* previous = nullptr;  // neighbours, also across the edges of groups that aren't repeated
  zb_regex_element* next = nullptr;
  // The bytes that an occurrence can begin with unless it is empty: all that one_byte atoms match.
  ByteSet starts;
  std::array<uint8_t, 4> few_starts{};  // the same bytes, some perhaps twice, when there are so few
  bool starts_are_few = false;
  const zb_regex_element* head = nullptr;  // what literal_head gives
  // The bytes of which one must stand behind the last occurrence, when `followed`.
  ByteSet follows;
  bool followed = false;
  ByteSet passed;  // what passed_by gives

  // For the whole pattern and for alternatives that are looked for on their own: a literal besides the pivot
  // that every match holds, at most `needed_after` bytes behind its start.
  const zb_regex_element* needed = nullptr;
  uint32_t needed_after = 0;

  bool repeats() const { return min != 1 || max != 1; }
  bool is_byte_literal() const {
    return kind == zb_reg_type::character_ascii || kind == zb_reg_type::characters_ascii;
  }
  // The byte literal that every occurrence begins with, if any.
  const zb_regex_element* literal_head() const {
    if (min == 0) return nullptr;
    return is_byte_literal()             ? this
           : kind == zb_reg_type::subexp ? children.front()->literal_head()
                                         : nullptr;
  }
  // One character, whatever its bytes.
  bool is_character() const {
    return !holds_children() && kind != zb_reg_type::characters_ascii &&
           kind != zb_reg_type::characters_utf8 && kind != zb_reg_type::start_line &&
           kind != zb_reg_type::end_line && kind != zb_reg_type::backref;
  }
  bool holds_children() const { return kind == zb_reg_type::subexp || kind == zb_reg_type::alt; }
};

// Alternatives that are looked for one by one.
inline constexpr size_t max_literal_heads = 8;

inline ElementPtr make_element(zb_reg_type kind) {
  return std::make_unique<zb_regex_element>(kind);
}

// Appends to a sequence and adds to its lengths.
void append_element(zb_regex_element& sequence, ElementPtr element);
// Takes the last element out of a sequence; null when there is none.
ElementPtr remove_last_element(zb_regex_element& sequence);

// Adds an alternative and brings lengths, first byte and dispatch up to date.
void add_alternative(zb_regex_element& alternation, ElementPtr element);
