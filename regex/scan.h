// Scans of a text for bytes and literals: all answer a position, or len when there is none.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/byteset.h"

inline uint32_t scan_set(const uint8_t* text, uint32_t pos, uint32_t len, const ByteSet& set) {
  while (pos < len && !set.has(text[pos])) ++pos;
  return pos;
}

// Where `size` bytes of the set follow each other. Inside a run every place is answered: to measure at each
// what is left of the run would take the square of its length.
inline uint32_t scan_run(const uint8_t* text, uint32_t pos, uint32_t len, const ByteSet& set, uint32_t size) {
  if (pos && pos < len && set.has(text[pos - 1]) && set.has(text[pos])) return pos;
  while (pos < len && size <= len - pos) {
    uint32_t left = size;
    while (left && set.has(text[pos + left - 1])) --left;
    if (!left) return pos;
    pos += left;
  }
  return len;
}

// Any of four bytes, many places at a time.
uint32_t scan_four(const uint8_t* text, uint32_t pos, uint32_t len, const std::array<uint8_t, 4>& bytes);

// An ASCII literal; when folded it holds its letters in upper case and also finds lower ones. Adds the steps
// taken to `steps`, which can grow with the literal's length at every position.
uint32_t scan_literal(const uint8_t* text, uint32_t pos, uint32_t len, std::string_view literal, bool folded,
                      uint64_t& steps);

// Whether the literal stands at a place with room for it.
bool literal_at(const uint8_t* at, std::string_view literal, bool folded);
