// A whole text as one word against the lines of a keyword section.
#include <algorithm>

#include "dictionary/hstuff.h"
#include "dictionary/keywordword.h"

// Returns the flags of the first alternative that fits, or 0. Since the text counts as one word,
// only lines of a single term qualify, and in it only alternatives of a single word.
uint32_t HSTUFF::matchBlockLine(const TQKLINE& line, TBLOCK text) const {
  if (line.flags & KWLINEFLAGSTRING || line.count != 1) return 0;
  const bool letters = std::ranges::any_of(text, [](uint8_t c) { return BitChars[c] & bitLetter; });
  // A text without letters, such as "123", is compared without the line's match options.
  const uint32_t options = letters ? line.flags & KWLINEFLAGMATCH : 0;
  const TQKTERM& term = image_->terms()[line.first];
  for (uint32_t i = term.first; i < term.first + term.count; ++i) {
    const TQKALT& alternative = image_->alternatives()[i];
    if (alternative.count != 1) continue;
    const TBLOCK word = image_->word(image_->words()[alternative.first]);
    if (const uint32_t flags = BlockCompareStarKeyword(text, word, options)) return flags;
  }
  return 0;
}

// The first line that fits wins, in the order of the section.
const TQKLINE* HSTUFF::matchBlock(const SectionName& section, TBLOCK text) const {
  for (const TQKLINE& line : lines(sectionByName(section)))
    if (matchBlockLine(line, text)) return &line;
  return nullptr;
}
