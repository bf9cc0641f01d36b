/*
 * Finds the random tokens that mass mailers append to their texts. IsBlockSpamSignature looks at
 * the words of a block and returns the kind of evidence, IsBlockRandomSignature judges one token
 * as a whole, and RandomStringCount applies the latter to each token between spaces. Both judges
 * first refuse paths, links and accented text, then share the same helpers.
 */
#include "shapes/signaturetokens.h"

#include <algorithm>
#include <string>

#include "core/compare.h"
#include "core/runs.h"
#include "shapes/trigrams.h"

namespace {

bool isWordSep(uint8_t c) {
  return isAny(c, bitWordSep);
}

auto count(TBLOCK b, char c) {
  return std::count(b.begin(), b.end(), c);
}

// Whether the token ends in 'l' or '-' and the number of its bytes before that, dashes aside.
bool HasTrailingLengthTag(TBLOCK b) {
  if (b.len < 4) return false;
  // Tries a tag of two digits, then of one. In ab-cd-4 the marker is the second dash, and the four
  // letters before it, without the first dash, make the tag -4.
  for (const uint32_t digits : {2u, 1u}) {
    const TBLOCK before = b.first(b.len - digits - 1);
    const char marker = static_cast<char>(b[before.len]);
    if (marker != 'l' && marker != '-') continue;
    const std::string tag = marker + std::to_string(before.len - count(before, '-'));
    if (tag.size() <= b.len && syntax::equal(b.from(b.len - tag.size()), toBlock(tag))) return true;
  }
  return false;
}

bool isLongNumber(TBLOCK word) {
  return word.len > 15 && word.all(bitDigit);
}

bool mixesDigits(TBLOCK word) {
  if (word.len < 10) return false;
  uint16_t digits, caseEdges, digitEdges;
  EdgeCount(word, digits, caseEdges, digitEdges);
  return digitEdges > 2;
}

}  // namespace

int IsBlockSpamSignature(TBLOCK b, int strict) {
  if (b.empty() || syntax::containsAny(b, {"mailto:", "www.", "\\\\", "//"}) || syntax::beginsWith(b, "--") ||
      count(b, '\\') > 3 || count(b, '/') > 3 || b.any(bitAccent))
    return 0;
  // Goes from the last word to the first, and the first hit decides. Results 1 and 2 don't depend
  // on strict; 3 to 5 need it.
  for (const uint8_t* end = b.end(); end != b.begin();) {
    if (isWordSep(end[-1])) {
      --end;
      continue;
    }
    const uint8_t* start = end;
    while (start != b.begin() && !isWordSep(start[-1])) --start;
    const TBLOCK word = TBLOCK::between(start, end);
    // Moved before the tests, so that continue goes on with the word in front.
    end = start;
    if (syntax::contains(word, "RzneX")) return 1;
    if (HasTrailingLengthTag(word)) return 2;
    if (!strict) continue;
    if (BadSeqCount(word) > 2) return 3;
    if (isLongNumber(word)) return 4;
    if (mixesDigits(word)) return 5;
  }
  return 0;
}

bool IsBlockRandomSignature(TBLOCK token) {
  if (token.empty() || token.len < 4 ||
      syntax::containsAny(token, {"mailto:", "www.", "smtp", "\\\\", "/"}) ||
      syntax::beginsWith(token, "--") || count(token, '\\') > 3 || token.any(bitAccent) ||
      (token.find('@') >= 0 && token.find('.') >= 0))
    return false;

  const auto trims = [](uint8_t c) { return isAny(c, bitQuote | bitWordSep); };
  while (!token.empty() && trims(token.front())) token.advance(1);
  while (!token.empty() && trims(token.back())) --token.len;
  if (const int64_t dot = token.find('.'); dot >= 0) {
    const TBLOCK extension = token.from(static_cast<uint32_t>(dot) + 1);
    // What follows the first dot looks like a file extension, as in photo.jpeg; report.v2.doc
    // isn't spared, since v2.doc is no run of 3 or 4 letters.
    if ((extension.len == 3 || extension.len == 4) && extension.all(bitAlpha)) return false;
  }
  return BadSeqCount(token) > 2 || HasTrailingLengthTag(token) || isLongNumber(token) || mixesDigits(token) ||
         syntax::containsAny(token, {"RzneX", "JK9^"});
}

int RandomStringCount(const HSTUFF* dico, TBLOCK text, int& chars) {
  int found = 0;
  chars = 0;
  if (!dico) return 0;
  while (!text.empty()) {
    cutBefore(text, [](uint8_t c) { return c != ' '; });
    const TBLOCK token = cutBefore(text, [](uint8_t c) { return c == ' '; });
    // The token is passed by value, so chars counts its quotes and separators too. The empty token
    // left by trailing spaces is refused there.
    if (!IsBlockRandomSignature(token)) continue;
    ++found;
    chars += static_cast<int>(token.len);
  }
  return found;
}
