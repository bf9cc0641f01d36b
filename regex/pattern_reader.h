// The text of a pattern while it is read.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>

#include "core/ascii.h"
#include "regex/character.h"

class PatternReader {
 public:
  explicit PatternReader(std::string_view pattern) : pattern_(pattern) {}

  bool at_end() const { return pos_ >= pattern_.size(); }
  char peek() const { return pattern_[pos_]; }  // not at the end
  char next() { return pattern_[pos_++]; }

  bool skip(std::string_view token) {
    if (!pattern_.substr(pos_).starts_with(token)) return false;
    pos_ += token.size();
    return true;
  }

  uint32_t character() {
    const auto c = character_at(reinterpret_cast<const uint8_t*>(pattern_.data()),
                                static_cast<uint32_t>(pos_), static_cast<uint32_t>(pattern_.size()));
    pos_ += c.length;
    return c.value;
  }

  // Decimal digits, if any.
  uint32_t number() {
    uint64_t n = 0;
    for (; !at_end() && isDigit(peek()); ++pos_) {
      n = std::min<uint64_t>(n * 10 + static_cast<uint32_t>(peek() - '0'), 0xFFFFFFFF);
    }
    return static_cast<uint32_t>(n);
  }

  // The two characters behind \x; false when there are fewer. What is no digit counts as 0.
  bool hex_character(uint32_t& c) {
    if (pattern_.size() - pos_ < 2) return false;
    c = static_cast<uint32_t>(std::max(hexValue(pattern_[pos_]), 0) * 16 +
                              std::max(hexValue(pattern_[pos_ + 1]), 0));
    pos_ += 2;
    return true;
  }

  // The letter of \b, \n, \r or \t as its byte; false for any other, which stays.
  bool control_escape(uint32_t& c) {
    constexpr std::string_view letters = "bnrt", bytes = "\b\n\r\t";
    const size_t i = at_end() ? letters.npos : letters.find(peek());
    if (i == letters.npos) return false;
    c = static_cast<uint8_t>(bytes[i]);
    ++pos_;
    return true;
  }

  // The letter of a shorthand class, \d, \s, \w or their negations; 0 for any other, which stays.
  char shorthand() {
    const bool found = !at_end() && std::string_view("dDsSwW").find(peek()) != std::string_view::npos;
    return found ? next() : '\0';
  }

 private:
  const std::string_view pattern_;
  size_t pos_ = 0;
};
