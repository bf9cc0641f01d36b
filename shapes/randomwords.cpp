/*
 * Judges words and texts by counting their bytes and by scores of their letter sequences.
 * CheckRandomWords cuts a text at separators and asks IsRandomBlock about each piece; the other
 * functions stand alone.
 */
#include "shapes/randomwords.h"

#include <algorithm>
#include <array>

#include "core/asciirun.h"
#include "core/runs.h"
#include "shapes/trigrams.h"

bool IsRussianWord(TBLOCK w) {
  constexpr uint8_t noBreakSpace = 0xA0, ellipsis = 0x85;
  if (w.empty() || w.len < NonLatinWordMinLen || w.len > NonLatinWordMaxLen) return false;
  return std::all_of(w.begin(), w.end(),
                     [](uint8_t c) { return c >= 0x80 && c != noBreakSpace && c != ellipsis; }) &&
         std::any_of(w.begin(), w.end(), [&](uint8_t c) { return c != w.front(); });
}

int CharFreq(TBLOCK b) {
  uint64_t vowels = 0, letters = 0;
  for (const uint8_t c : b) {
    vowels += isAny(c, bitVowel);
    letters += isAny(c, bitAlpha);
  }
  return letters ? static_cast<int>(vowels * 100 / letters) : 50;
}

int HighCharCount(TBLOCK b) {
  if (b.len < 11 || isAscii(b)) return 0;
  std::array<bool, 256> seen{};
  for (const uint8_t c : b) seen[c] = true;
  int low = 0, high = 0;
  // Pairs 0x40 to 0x7F with 0xC0 to 0xFF, each value counted once: abcde with five different high
  // letters gives 5 * 100 / 10 = 50.
  for (size_t c = 0x40; c < 0x80; ++c) {
    low += seen[c];
    high += seen[c + 0x80];
  }
  return low + high ? high * 100 / (low + high) : 0;
}

bool IsRandomBlock(TBLOCK b, int) {
  const auto isAlpha = [](uint8_t c) { return isAny(c, bitAlpha); };
  while (!b.empty() && !isAlpha(b.front())) b.advance(1);
  while (!b.empty() && !isAlpha(b.back())) --b.len;
  return b.len > 5 && DibitWordScore(b) > 7;
}

bool CheckRandomWords(TBLOCK text, int) {
  const auto isSep = [](uint8_t c) { return isAny(c, bitWordSep); };
  while (!text.empty()) {
    if (IsRandomBlock(cutBefore(text, isSep))) return true;
    // cutBefore stops in front of the separator, so it must be skipped here or the loop would
    // never get past it.
    text.advance(1);
  }
  return false;
}
