#include "content/phones.h"

#include <algorithm>
#include <utility>

#include "content/url.h"
#include "core/ascii.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr uint32_t kShortestNumber = 7;
constexpr uint32_t kLineHead = 1024;  // bytes of a line that tell what it is about

// Also the letters that are taken for digits.
constexpr auto readsAsDigit = [](uint8_t c) {
  return (PhoneBitChars[c] & (PhoneBitDigit | PhoneBitNearDigit)) != 0;
};
constexpr auto isPhoneByte = [](uint8_t c) {
  return (PhoneBitChars[c] & (PhoneBitDigit | PhoneBitNearDigit | PhoneBitUseless)) != 0;
};

// How the digits of a number are grouped.
struct Groups {
  explicit Groups(TBLOCK number) {
    const uint8_t* p = number.begin();
    while (p != number.end()) {
      const uint8_t* const end = std::find_if_not(p, number.end(), readsAsDigit);
      const auto length = static_cast<uint32_t>(end - p);
      if (!digits) {
        first = length;
        after = end != number.end() ? *end : 0;
      }
      digits += length;
      addToShape(length);
      p = std::find_if(end, number.end(), readsAsDigit);
      if (p == number.end() && p != end) addToShape(0);
    }
  }

  uint32_t digits = 0;
  uint32_t first = 0;  // length of the first group
  uint8_t after = 0;   // the byte behind it
  // A character for each group, its length as '1' to '9' and from 'A' for 10 on; '0' for separators at the
  // end: "12222" for 6 12 34 56 78, "122220" for 6.12.34.56.78. with its dot. What no rule asks for is left
  // out.
  std::string shape;

 private:
  void addToShape(uint32_t length) {
    constexpr uint32_t longestShape = 8, longestGroup = 35;
    if (shape.size() >= longestShape) return;
    length = std::min(length, longestGroup);
    shape += static_cast<char>(length < 10 ? '0' + length : 'A' + length - 10);
  }
};

struct Candidate {
  TBLOCK line;
  TBLOCK prefix;  // what stands between it and the candidate before, without blanks at the end
  TBLOCK number;

  uint8_t before() const { return prefix.empty() ? 0 : prefix.back(); }
  TBLOCK lineHead() const { return line.first(kLineHead); }
};

// Without blanks at its end, and words there that only look like digits, as in "06 12 34 56 78 or".
TBLOCK trimmedNumber(TBLOCK number) {
  for (;;) {
    number = number.rightTrimmed();
    const uint8_t* last = number.end();
    while (last != number.begin() && !readsAsDigit(last[-1])) --last;
    const uint8_t* first = last;
    while (first != number.begin() && readsAsDigit(first[-1])) --first;
    if (first == last || std::any_of(first, last, isDigit)) return number;
    number = TBLOCK::between(number.begin(), first);
  }
}

// Whether one of the words before a number tells that it is none to call.
bool isReference(TBLOCK prefix) {
  constexpr uint32_t kNear = 3;  // words
  for (uint32_t i = 0; i < kNear && !prefix.empty(); ++i) {
    while (!prefix.empty() && !isAny(prefix.back(), bitLetter)) --prefix.len;
    const uint8_t* const end = prefix.end();
    while (!prefix.empty() && isAny(prefix.back(), bitLetter)) --prefix.len;
    const TBLOCK word = TBLOCK::between(prefix.end(), end);
    if (isAnyOf(word, {"date", "id", "license", "received"}) ||
        (TBLOCK::IsBlockPrefixedByStr(word, "ref") && !beginsWithAny(word, {"refund", "refus"})))
      return true;
  }
  return false;
}

// Dates, prices, times and addresses of other kinds.
bool isNoPhone(const Candidate& c) {
  if (isReference(c.prefix) || TBLOCK::BlockContainsStr(c.prefix, "Message du")) return true;
  if (BitChars[c.before()] & bitCurrency) return true;
  if (c.before() == '(' || c.before() == '[') {
    TBLOCK address = c.number;
    TBLOCK::BlockRightTrimChars(address, ")]");
    address = IpAddress(address);
    if (!address.empty() && address.find(':') < 0) return true;
  }
  const TBLOCK behind = TBLOCK::between(c.number.end(), c.line.end()).leftTrimmed();
  return beginsWithAny(behind, {"am", "pm", "UTC"});
}

// The part of a number that is dialled within its country, or all of it; empty when it is no phone number.
TBLOCK nationalNumber(const Candidate& c, const Groups& groups) {
  const TBLOCK number = c.number;
  const std::string& shape = groups.shape;
  const bool plus = c.before() == '+', zeros = number.view().starts_with("00");
  switch (groups.digits) {
    case 9:
      // A letter O for the first 0: O612 34 56 78. and O6 12 34 56 78.
      if ((c.before() != 'o' && c.before() != 'O') || (shape != "32220" && shape != "122220")) return {};
      return TBLOCK::between(c.prefix.end() - 1, number.end());
    case 10: {
      const TBLOCK head = c.lineHead();
      // Numbers of orders: 123456-7890
      const bool other = shape == "640" || shape == "64" || TBLOCK::IsBlockPrefixedByStr(head, "Received") ||
                         TBLOCK::BlockContainsStr(head, "dsbl");
      return other ? TBLOCK{} : number;
    }
    case 11: {
      const TBLOCK head = c.lineHead();
      if ((groups.first <= 4 && c.before() != '[' && head.back() != '%' &&
           !beginsWithAny(head, {"X-M", "Copyright", "Received", "Company", "<META", "by ", "MAWB: "}) &&
           !containsAny(head, {"I.P. Address", "IP address", "dsbl", "Antivirus"})) ||
          number.front() == '0' || number.front() == '1')
        return number.from(1);
      return shape == "2333" ? number : TBLOCK{};  // 61 412 345 678
    }
    case 12:
      if ((groups.first == 2 || groups.first == 3) && (plus || (c.before() == '(' && groups.after == ')')))
        return number.from(groups.first);
      if (zeros) return number.from(2);
      // 44 207 123 45 67, and with their sign +44 207 1234567 and +44207 123 45 67
      return shape.starts_with("23") || (plus && (shape == "237" || shape == "5322")) ? number : TBLOCK{};
    case 13:
      if (zeros) return number.from(2);
      // +54 91112345678 and +54 9 112 34 56789.
      return plus && (shape == "2B" || shape == "213250") ? number : TBLOCK{};
    case 14:
      if (!zeros) return {};
      if (groups.first == 4) return number.from(4);  // 0049 1512345678
      // 00 420 6 12 34 56 78 and 00 420 6 12345678
      return shape == "2312222" || shape == "2318" ? number.from(6) : TBLOCK{};
    default:
      return {};
  }
}

void addNumber(const Candidate& c, PHONELIST& phones) {
  const Groups groups(c.number);
  if (groups.digits > 13) {
    // Several numbers, perhaps.
    for (const char* separator : {", ", "/ "}) {
      const size_t first = c.number.view().find(separator);
      if (first == std::string_view::npos || first <= kShortestNumber) continue;
      TBLOCK rest = c.number;
      while (!rest.empty()) {
        const size_t end = std::min<size_t>(rest.view().find(separator), rest.len);
        BlockParsePhones(rest.first(static_cast<uint32_t>(end)), phones);
        rest.advance(static_cast<uint32_t>(end) + 2);
      }
      return;
    }
  }
  TBLOCK number;
  if (c.before() == '+' && c.number.len == groups.first && groups.first >= 10 && groups.first <= 13)
    number = c.number;
  else if (groups.digits >= 9 && groups.digits <= 13 &&
           containsAny(c.prefix, {" cel", "phone", " tel", "whatsapp", "viber", "contact"}))
    number = c.number;
  else
    number = nationalNumber(c, groups);
  if (!number.empty()) AddPhone(number, phones);
}

void parseLine(TBLOCK line, PHONELIST& phones) {
  RunStart urlStart(line.begin(), [](uint8_t c) { return (BitChars[c] & bitUrl) != 0; });
  for (TBLOCK last{0, line.ptr}; last.end() != line.end();) {
    const uint8_t* const start = std::find_if(last.end(), line.end(), isDigit);
    const uint8_t* const end = std::find_if_not(start, line.end(), isPhoneByte);
    const TBLOCK before = std::exchange(last, TBLOCK::between(start, end));
    if (last.len < kShortestNumber) continue;  // as most are
    const TBLOCK prefix = TBLOCK::between(trimmedNumber(before).end(), start);
    Candidate c{line, prefix.rightTrimmed(), trimmedNumber(last)};
    if (c.number.len < kShortestNumber) continue;
    if (TBLOCK::IsBlockPrefixedByStr(prefix, "<!-- ")) return;
    const uint8_t* const token = urlStart(start);
    if (beginsWithAny(TBLOCK::between(token, start), {"http:", "https:"}) || isNoPhone(c)) continue;
    if (const int64_t bracket = c.number.find('('); bracket >= 10 && c.number.find(')') < 0)
      c.number.len = static_cast<uint32_t>(bracket);
    addNumber(c, phones);
  }
}

}  // namespace

void BlockParsePhones(TBLOCK text, PHONELIST& phones) {
  while (!text.empty()) parseLine(TBLOCK::BlockNextLine(text).trimmed(), phones);
}

void AddPhone(TBLOCK text, PHONELIST& phones) {
  BLOCKPHONE phone{text, {}, false};
  TBLOCK number = text;
  if (TBLOCK::IsBlockPrefixedByStr(number, "tel:")) number.advance(4);
  for (uint8_t c : number) {
    if (!readsAsDigit(c)) continue;
    phone.confusable |= !isDigit(c);
    phone.digits += isDigit(c) ? static_cast<char>(c) : c == 'O' || c == 'o' ? '0' : '1';
  }
  if (phones.known.contains(phone.digits)) return;
  phones.numbers.push_front(std::move(phone));
  phones.known.insert(phones.numbers.front().digits);
}
