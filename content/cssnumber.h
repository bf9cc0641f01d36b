// Numbers of style texts.
#pragma once

#include <algorithm>
#include <optional>

#include "core/compare.h"
#include "core/numbers.h"
#include "core/runs.h"

struct CssNumber {
  int32_t thousandths;  // at most a thousand million
  TBLOCK unit;          // the letters or '%' behind it

  bool hasUnit(std::string_view name) const { return syntax::equal(unit, toBlock(name)); }
  // A share of 1 or 100%, in thousandths.
  int32_t share() const { return hasUnit("%") ? thousandths / 100 : thousandths; }
};

// Cuts a number off the start of a text.
inline std::optional<CssNumber> cutCssNumber(TBLOCK& text) {
  constexpr int64_t limit = 1'000'000'000;
  TBLOCK rest = text.leftTrimmed();
  const bool negative = !rest.empty() && rest.front() == '-';
  if (!rest.empty() && BitChars[rest.front()] & bitSign) rest.advance(1);
  int64_t value = 0;
  int32_t unit = 1000;  // of the next digit, once a dot was read
  bool hasDigits = false, hasDot = false;
  for (; !rest.empty(); rest.advance(1)) {
    const uint8_t c = rest.front();
    if (c == '.' && !hasDot && rest.len > 1 && BitChars[rest[1]] & bitDigit) {
      hasDot = true;
    } else if (BitChars[c] & bitDigit) {
      hasDigits = true;
      if (hasDot) unit /= 10;
      value = std::min(hasDot ? value + (c - '0') * unit : value * 10 + (c - '0') * 1000, limit);
    } else {
      break;
    }
  }
  if (!hasDigits) return std::nullopt;
  if (rest.len > 1 && (rest[0] | 0x20) == 'e' && BitChars[rest[1]] & (bitDigit | bitSign)) {
    TBLOCK power = rest.from(1);
    const bool isSmall = power.front() == '-';
    if (BitChars[power.front()] & bitSign) power.advance(1);
    const TBLOCK digits = cutBefore(power, [](uint8_t c) { return !(BitChars[c] & bitDigit); });
    if (!digits.empty()) rest = power;
    for (int32_t n = std::min(toInt32(digits.view()), 12); n > 0; --n)
      value = isSmall ? value / 10 : std::min(value * 10, limit);
  }
  TBLOCK behind = rest;
  const TBLOCK name = cutBefore(behind, [](uint8_t c) { return !(BitChars[c] & bitAlpha) && c != '%'; });
  text = behind;
  return CssNumber{static_cast<int32_t>(negative ? -value : value), name};
}
