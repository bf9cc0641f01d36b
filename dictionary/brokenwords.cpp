// Words of string sections, found in texts where they are written broken or without their vowels.
#include <algorithm>

#include "core/runs.h"
#include "dictionary/tqxdico.h"

namespace {

constexpr const CharTable<uint8_t>& lowered = TBLOCK::LowerConvTable;

bool isBreak(uint8_t c) {
  return BitChars[c] & (bitWordBreak | bitWhiteSpace | bitNonBreaking | bitUseless);
}

bool isConsonant(uint8_t c) {
  return BitChars[c] & bitConsonant;
}

void skipBreaks(TBLOCK& text) {
  cutBefore(text, [](uint8_t c) { return !isBreak(c); });
}

bool atWordEnd(TBLOCK text) {
  return text.empty() || isBreak(text.front());
}

// What a comparison has met so far.
struct TGUILTYSTATE {
  bool broken = false;         // something was skipped inside the word
  uint32_t letters = 0;        // of the keyword
  uint32_t substitutions = 0;  // look-alikes and repeated letters
  uint32_t digits = 0;         // skipped
};

// Skips an "s" that ends the word, also one that stands apart.
void skipPlural(TBLOCK& text) {
  const auto isS = [](TBLOCK b) { return !b.empty() && (b.front() == 's' || b.front() == 'S'); };
  TBLOCK apart = text;
  skipBreaks(apart);
  if (isS(apart) && atWordEnd(apart.from(1))) text = apart;
  if (isS(text)) text.advance(1);
}

// The length of the start of `origin` that spells the keyword; 0 when it doesn't. The keyword ends in no
// break.
uint32_t WordBrokenSearch(const TBLOCK origin, TBLOCK keyword, bool plural, TGUILTYSTATE& state) {
  TBLOCK text = origin;
  const auto length = [&] { return static_cast<uint32_t>(text.ptr - origin.ptr); };
  while (!keyword.empty()) {
    if (isBreak(keyword.front())) {
      skipBreaks(keyword);
      skipBreaks(text);
    }
    if (text.empty()) return 0;

    if (isBreak(text.front())) {
      // One that stands for the first of the letters left, as in "v*agra". The repair spares the last letter.
      const uint32_t n = keyword.len;
      if (n > 2 && n <= text.len && length() + n > 4 && !(BitChars[text.front()] & bitWhiteSpace) &&
          TBLOCK::EqualFolded(text.first(n).from(1), keyword.from(1)) && atWordEnd(text.from(n))) {
        state.broken = true;
        return length() + n - 1;
      }
      const uint8_t k = lowered[keyword.front()];
      if (text.len >= 4 && text.front() == '!' && (k == 'i' || k == 'l')) {
        ++state.substitutions;
        keyword.advance(1);
      } else {
        state.broken = true;
      }
      text.advance(1);
      continue;
    }

    const uint8_t k = keyword.front();
    if (BitChars[text.front()] & bitDigit && state.digits < state.letters &&
        !TBLOCK::IsNear(k, text.front())) {
      ++state.digits;
      state.broken = true;
      text.advance(1);
      if (text.empty()) return 0;
    }
    const uint8_t t = text.front();
    if (lowered[t] == lowered[k]) {
      ++state.letters;
      keyword.advance(1);
    } else if (state.substitutions < state.letters && TBLOCK::IsNear(k, t)) {
      keyword.advance(1);
    } else if (text.len > 1 && length() > 2 && isBreak(text.ptr[-1]) && BitChars[origin.front()] & bitUpper &&
               t == text.ptr[-2]) {
      ++state.substitutions;  // a letter repeated behind a break
    } else {
      return 0;
    }
    text.advance(1);
  }
  if (plural) skipPlural(text);
  return atWordEnd(text) ? length() : 0;
}

// Whether a word has the consonants of a skeleton, which may end in a star.
bool fitsSkeleton(TBLOCK word, TBLOCK skeleton) {
  for (; !skeleton.empty() && !word.empty(); skeleton.advance(1), word.advance(1)) {
    if (skeleton.front() == '*') return true;
    if (isConsonant(skeleton.front())) cutBefore(word, isConsonant);
    if (word.empty() || word.front() != skeleton.front()) return false;
  }
  return std::ranges::none_of(word, isConsonant) && (skeleton.empty() || skeleton.front() == '*');
}

}  // namespace

bool TQXDICO::brokenSearch(TBLOCK text, const SectionName& name, uint32_t maxWords) {
  const HSTUFF::Lines lines = index().lines(index().sectionByName(name));
  // Looks for a word of the section at the start of the text and repairs it there.
  const auto repair = [&](TBLOCK at) {
    for (const TQKLINE& line : lines) {
      TBLOCK keyword = index().lineText(line).rightTrimmed();
      const bool plural = !keyword.empty() && keyword.back() == '&';
      while (!keyword.empty() && isBreak(keyword.back())) --keyword.len;
      TGUILTYSTATE state;
      const uint32_t length = keyword.empty() ? 0 : WordBrokenSearch(at, keyword, plural, state);
      if (!length) continue;
      if (state.broken) {
        ++counters(line).match;
        for (uint32_t i = 0; i < length; ++i)
          writable(at.ptr)[i] = i < keyword.len && keyword[i] != '&' ? keyword[i] : ' ';
      }
      return true;
    }
    return false;
  };

  bool found = false;
  uint32_t words = 0;
  while (!text.empty()) {
    TBLOCK line = TBLOCK::BlockNextLine(text);
    skipBreaks(line);
    while (!line.empty()) {
      if (maxWords && ++words > maxWords) return found;
      found |= repair(line);
      do {
        cutBefore(line, isBreak);
        skipBreaks(line);
      } while (TBLOCK::IsBlockPrefixedByStr(line, "re:") || TBLOCK::IsBlockPrefixedByStr(line, "tr:"));
    }
  }
  return found;
}

const TQKLINE* TQXDICO::checkConsonantSection(const SectionName& name, const TBLOCKVECT& words) const {
  for (const TQKLINE& line : index().lines(index().sectionByName(name))) {
    const TBLOCK skeleton = index().lineText(line);
    if (skeleton.empty()) continue;
    for (const TBLOCK word : words)
      if (fitsSkeleton(word, skeleton)) return &line;
  }
  return nullptr;
}
