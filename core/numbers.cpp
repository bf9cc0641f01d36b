/*
 * One scanner takes white space, a sign and digits and gathers the value in 64 bits that saturate;
 * the public functions then narrow the result, by clamping or by refusing.
 */
#include "core/numbers.h"

#include <algorithm>
#include <limits>

#include "core/ascii.h"

namespace {

struct Decimal {
  bool negative = false;
  uint64_t magnitude = 0;  // stops at the limit of its type
  size_t digits = 0;
  std::string_view rest;

  template <class T>
  T clamped() const {
    using Limits = std::numeric_limits<T>;
    const uint64_t most = Limits::max();
    if (!negative) return static_cast<T>(std::min(magnitude, most));
    // The magnitude of the minimum is one above `most`, so it takes the first branch and still
    // comes out exact.
    return magnitude > most ? Limits::min() : static_cast<T>(-static_cast<T>(magnitude));
  }
};

Decimal decimal(std::string_view text) {
  while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
  Decimal number;
  if (!text.empty() && (text.front() == '-' || text.front() == '+')) {
    number.negative = text.front() == '-';
    text.remove_prefix(1);
  }
  constexpr uint64_t limit = std::numeric_limits<uint64_t>::max();
  for (; number.digits < text.size() && isDigit(text[number.digits]); ++number.digits) {
    const auto digit = static_cast<uint64_t>(text[number.digits] - '0');
    // Tested before multiplying, so nothing wraps: 1844674407370955161 accepts the digit 5, which
    // gives the limit itself, but not 6. Once at the limit it stays there.
    number.magnitude = number.magnitude > (limit - digit) / 10 ? limit : number.magnitude * 10 + digit;
  }
  number.rest = text.substr(number.digits);
  return number;
}

}  // namespace

int32_t toInt32(std::string_view text) {
  return decimal(text).clamped<int32_t>();
}

int64_t toInt64(std::string_view text) {
  return decimal(text).clamped<int64_t>();
}

bool parseUint32(std::string_view text, uint32_t& value) {
  const Decimal number = decimal(text);
  if (!number.digits || !number.rest.empty()) return false;
  constexpr uint32_t limit = std::numeric_limits<uint32_t>::max();
  if (number.magnitude > limit) {
    value = limit;
    return false;
  }
  const auto magnitude = static_cast<uint32_t>(number.magnitude);
  // Unsigned negation wraps: "-1" gives 4294967295.
  value = number.negative ? -magnitude : magnitude;
  return true;
}
