#include "content/htmlentity.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace {

struct Entity {
  std::string_view name;  // with its ";", or without where that may be missing
  uint32_t codePoint;
};

#include "content/htmlentity_table.inc"

constexpr uint32_t kLongestName = 32;
constexpr uint32_t kLongestOpenName = 6;  // of those that need no ";"

// Digests of names, which differ in the bits above a code point.
constexpr uint64_t kCodePoint = 0x1FFFFF;
constexpr uint64_t kEmpty = 0xCBF29CE484222325;
constexpr uint64_t withByte(uint64_t digest, char c) {
  return (digest ^ static_cast<uint8_t>(c)) * 0x100000001B3;
}

// The digest and the code point of each name in one number, sorted.
using Entities = std::array<uint64_t, std::size(kHtmlEntities)>;
consteval Entities digested() {
  Entities table = {};
  std::ranges::transform(kHtmlEntities, table.begin(), [](const Entity& entity) {
    uint64_t digest = kEmpty;
    for (const char c : entity.name) digest = withByte(digest, c);
    return (digest & ~kCodePoint) | entity.codePoint;
  });
  std::ranges::sort(table);
  return table;
}
constexpr Entities kEntities = digested();
static_assert(std::ranges::adjacent_find(kEntities, {}, [](uint64_t e) { return e & ~kCodePoint; }) ==
              kEntities.end());

// The code point of a name; 0 when it is none.
uint32_t findEntity(uint64_t digest) {
  const auto entity = std::ranges::lower_bound(kEntities, digest & ~kCodePoint);
  return entity == kEntities.end() || (*entity ^ digest) & ~kCodePoint ? 0 : *entity & kCodePoint;
}

// The code point of a number; 0 when it is none that a character can have.
uint32_t decodeNumber(TBLOCK& digits) {
  const bool hex = (digits.front() | 0x20) == 'x';
  if (hex) digits.advance(1);
  const uint32_t base = hex ? 16 : 10;
  uint32_t value = 0;
  for (; !digits.empty() && TBLOCK::AsciiDigits[digits.front()] < base; digits.advance(1))
    value = value * base + TBLOCK::AsciiDigits[digits.front()];
  if (!digits.empty() && digits.front() == ';') digits.advance(1);
  return static_cast<int32_t>(value) < 1 ? 0 : value;
}

uint32_t decodeName(TBLOCK& text, bool isAttribute) {
  uint64_t digests[kLongestOpenName + 1] = {kEmpty};  // of the first letters
  uint64_t digest = kEmpty;
  uint32_t length = 0;
  const TBLOCK head = text.first(kLongestName);
  for (; length < head.len && BitChars[head[length]] & (bitAlpha | bitDigit); ++length) {
    digest = withByte(digest, static_cast<char>(text[length]));
    if (length < kLongestOpenName) digests[length + 1] = digest;
  }
  const uint8_t next = length < text.len ? text[length] : 0;
  if (next == ';') {
    if (const uint32_t codePoint = findEntity(withByte(digest, ';'))) {
      text.advance(length + 1);
      return codePoint;
    }
  }
  // In attributes "&copy=1" and "&copying" are parts of an address.
  if (isAttribute && (next == '=' || length > kLongestOpenName)) return 0;
  const uint32_t shortest = isAttribute ? length : 2;
  for (uint32_t n = std::min(length, kLongestOpenName); n >= std::max(shortest, 2u); --n)
    if (const uint32_t codePoint = findEntity(digests[n])) {
      text.advance(n);
      return codePoint;
    }
  return 0;
}

}  // namespace

uint32_t DecodeEntity(TBLOCK& cursor, bool isAttribute) {
  if (cursor.empty()) return 0;
  cursor.advance(1);
  if (cursor.len < 2 || !(ExtBitChars[cursor.front()] & extBitEntity)) return '&';
  TBLOCK rest = cursor;
  uint32_t codePoint;
  if (rest.front() == '#') {
    rest.advance(1);
    codePoint = decodeNumber(rest);
  } else {
    codePoint = decodeName(rest, isAttribute);
  }
  if (!codePoint) return '&';
  cursor = rest;
  return codePoint;
}
