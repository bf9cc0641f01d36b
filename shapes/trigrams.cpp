/*
 * Grades each run of three letters by a table of two-bit classes. Bytes are first folded to
 * letters 1 to 26, so case and accents don't matter, and three letters make a number in base 26
 * that finds the class. forEachTrigram does this walk for the functions that sum, count or
 * collect. EdgeCount needs no trigrams and looks only at the kinds of neighbouring letters and
 * digits.
 */
#include "shapes/trigrams.h"

#include <array>

namespace {

constexpr uint32_t kLetters = 26, kTrigrams = kLetters * kLetters * kLetters;
constexpr uint32_t kUnknown = 3;  // the class of what no ordinary word has

// 1 to 26 for a letter, 0 for any other byte.
constexpr CharTable<uint8_t> TrigramLetterIndex =
    chartab::folds(chartab::shifted(chartab::shifted({}, 'A', 'Z', 1 - 'A'), 'a', 'z', 1 - 'a'),
                   {{{{0xC0, 0xC5}, {0xE0, 0xE5}}, 1},
                    {{0xC7, 0xE7}, 3},
                    {{{0xC8, 0xCB}, {0xE8, 0xEB}}, 5},
                    {{{0xCC, 0xCF}, {0xEC, 0xEF}}, 9},
                    {{0xF1}, 14},
                    {{{0xD2, 0xD6}, {0xF2, 0xF6}}, 15},
                    {{{0xD9, 0xDC}, {0xF9, 0xFC}}, 21},
                    {{0xDD, 0xFD, 0xFF}, 25}});

constexpr char kClasses[] =
#include "shapes/trigram_tables.inc"
    ;
// One digit for each trigram and the zero byte that ends the literal.
static_assert(sizeof(kClasses) == kTrigrams + 1);

// The classes, four a byte.
constexpr auto TrigramDibits = [] {
  std::array<uint8_t, kTrigrams / 4> dibits{};
  for (uint32_t t = 0; t < kTrigrams; ++t)
    dibits[t / 4] = static_cast<uint8_t>(dibits[t / 4] | (kClasses[t] - '0') << 2 * (t % 4));
  return dibits;
}();

// Calls use(first byte, class) for each trigram.
template <class Use>
void forEachTrigram(TBLOCK b, Use use) {
  uint32_t trigram = 0, letters = 0;
  for (const uint8_t& c : b) {
    const uint32_t letter = TrigramLetterIndex[c];
    if (!letter) {
      letters = 0;
      continue;
    }
    // The remainder drops the oldest of three letters: "abc" is 0 * 676 + 1 * 26 + 2 = 28, the
    // lowest two bits of byte 7. What is left from before a gap is pushed out by the time three
    // new letters are in.
    trigram = trigram % (kLetters * kLetters) * kLetters + letter - 1;
    if (++letters >= 3) use(&c - 2, TrigramDibits[trigram / 4] >> 2 * (trigram % 4) & 3u);
  }
}

}  // namespace

int BadSeqCount(TBLOCK b) {
  int count = 0;
  forEachTrigram(b, [&](const uint8_t*, uint32_t rarity) { count += rarity == kUnknown; });
  // Different bytes are counted as written, before folding, so "zxzxz" with its two gives 0.
  return count && TBLOCK::BlockCountChars(b) >= 3 ? count : 0;
}

void CountUnknownTrigramsInto(TBLOCK b, HASHCOUNT& counts) {
  forEachTrigram(b, [&](const uint8_t* p, uint32_t rarity) {
    if (rarity == kUnknown) counts.incBlockCount({3, p});
  });
}

int DibitWordScore(TBLOCK w) {
  int score = 0;
  forEachTrigram(w, [&](const uint8_t*, uint32_t rarity) { score += static_cast<int>(rarity); });
  return score;
}

void EdgeCount(TBLOCK b, uint16_t& digits, uint16_t& caseEdges, uint16_t& digitEdges) {
  digits = caseEdges = digitEdges = 0;
  uint32_t last = 0;  // class of the last letter or digit
  for (const uint8_t c : b) {
    const uint32_t kind = BitChars[c] & (bitAlpha | bitDigit);
    // Leaves `last` as it is, so "ab-CD" still has a change of case.
    if (!kind) continue;
    if (kind == bitDigit)
      ++digits;
    else if (last == bitDigit)
      ++digitEdges;
    else if (last && last != kind)
      ++caseEdges;
    last = kind;
  }
}
