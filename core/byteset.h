// A set of byte values.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

#include "core/tblock.h"

class ByteSet {
 public:
  constexpr ByteSet() = default;
  explicit constexpr ByteSet(TBLOCK members) {
    for (uint8_t c : members) add(c);
  }
  explicit constexpr ByteSet(std::string_view members) {
    for (char c : members) add(static_cast<uint8_t>(c));
  }
  // The bytes of a C string and its NUL, as strchr finds them.
  explicit constexpr ByteSet(const char* members) {
    add(0);
    for (; members && *members; ++members) add(static_cast<uint8_t>(*members));
  }

  constexpr void add(uint8_t c) { bits_[c >> 5] |= 1u << (c & 31); }
  constexpr bool has(uint8_t c) const { return bits_[c >> 5] >> (c & 31) & 1; }
  constexpr bool operator()(uint8_t c) const { return has(c); }  // as a predicate

  constexpr ByteSet& operator|=(const ByteSet& other) {
    for (size_t i = 0; i < bits_.size(); ++i) bits_[i] |= other.bits_[i];
    return *this;
  }
  constexpr ByteSet operator~() const {
    ByteSet rest;
    for (size_t i = 0; i < bits_.size(); ++i) rest.bits_[i] = ~bits_[i];
    return rest;
  }

 private:
  std::array<uint32_t, 8> bits_{};
};

// A text as the parameter of a template.
template <size_t size>
struct ByteText {
  constexpr ByteText(const char (&text)[size]) { std::copy_n(text, size - 1, bytes.begin()); }
  std::array<char, size - 1> bytes;
};

// A set that the program names, as a predicate: `oneOf<"?#">`. It has no state, and one look into a table
// tells.
template <ByteText members>
struct OneOf {
  static constexpr CharTable<bool> table = [] {
    CharTable<bool> has{};
    for (const char member : members.bytes) has[static_cast<uint8_t>(member)] = true;
    return has;
  }();
  constexpr bool operator()(uint8_t c) const { return table[c]; }
};
template <ByteText members>
inline constexpr OneOf<members> oneOf;
