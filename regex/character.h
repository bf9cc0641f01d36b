// Characters in a text that is UTF-8 or single bytes: a well-formed sequence of 2 to 6 bytes is one
// character, any other byte stands for itself.
#pragma once

#include <cstdint>

struct zb_regex_character {
  uint32_t value;
  uint32_t length;  // bytes
};

constexpr bool is_continuation(uint8_t b) {
  return (b & 0xC0) == 0x80;
}

// Bytes that a first byte announces; 1 when it begins no sequence.
constexpr uint32_t announced_length(uint8_t b) {
  if (b < 0xC0 || b > 0xFD) return 1;
  return b < 0xE0 ? 2 : b < 0xF0 ? 3 : b < 0xF8 ? 4 : b < 0xFC ? 5 : 6;
}

// The character that begins at p < limit.
inline zb_regex_character character_at(const uint8_t* text, uint32_t p, uint32_t limit) {
  const uint8_t first = text[p];
  const uint32_t length = announced_length(first);
  if (length == 1 || length > limit - p) return {first, 1};
  uint32_t value = first & (0x7Fu >> length);
  for (uint32_t i = 1; i < length; ++i) {
    if (!is_continuation(text[p + i])) return {first, 1};
    value = value << 6 | (text[p + i] & 0x3F);
  }
  return {value, length};
}

// The character that ends before p > 0.
inline zb_regex_character character_before(const uint8_t* text, uint32_t p) {
  const uint8_t last = text[p - 1];
  uint32_t n = 1;
  while (n < 6 && n < p && is_continuation(text[p - n])) ++n;
  if (n > 1 && announced_length(text[p - n]) == n) return character_at(text, p - n, p);
  return {last, 1};
}
