// The coder of the spam cause: two letters for each byte, without a key. A byte is 17 * q + r; q and r are
// letters of two alphabets, in an order that alternates from byte to byte.
#pragma once

#include <array>

#include "core/block.h"
#include "core/str.h"

// `out` is emptied first, so the text must not lie in it. Decoding a damaged code gives nothing.
class CRP2 {
 public:
  // Readers of the coded cause share these.
  static constexpr char kQuotient0 = 'h';   // 16 letters from here
  static constexpr char kRemainder0 = 'c';  // 17 letters from here

  static char* ClearToCode(const char* text, uint32_t n, STR& out);
  static char* ClearToCode(const char* text, STR& out);
  static uint8_t* ClearToCode(const char* text, uint32_t n, BLOCK& out);
  static char* CodeToClear(const char* code, uint32_t n, STR& out);
  static char* CodeToClear(const char* code, STR& out);
  static uint8_t* CodeToClear(const char* code, uint32_t n, BLOCK& out);

  // The two letters of a byte at an even or odd position.
  static constexpr std::array<char, 2> letters(uint8_t byte, bool odd) {
    const char q = static_cast<char>(kQuotient0 + byte / 17), r = static_cast<char>(kRemainder0 + byte % 17);
    return odd ? std::array{q, r} : std::array{r, q};
  }
  // The code of a literal, for constants.
  template <size_t N>
  static constexpr std::array<char, 2 * (N - 1)> coded(const char (&text)[N]) {
    std::array<char, 2 * (N - 1)> code{};
    for (size_t i = 0; i + 1 < N; ++i) {
      const auto pair = letters(static_cast<uint8_t>(text[i]), i % 2);
      code[2 * i] = pair[0], code[2 * i + 1] = pair[1];
    }
    return code;
  }
};

class QMSpamCause {
 public:
  static void Crypt(TBLOCK text, STR& out);
  static void Uncrypt(TBLOCK code, STR& out);
  static void Uncrypt(const char* code, STR& out);
};
