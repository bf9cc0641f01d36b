// Texts against sections of any kind that counts its lines.
#include "core/words.h"
#include "dictionary/keywordsearch.h"

// The loop over start words is the outer one, so a line that matches from an earlier word wins
// over a line that stands earlier in the section; section order decides between lines matching
// from the same word.
const TQKLINE* TQXDICO::comparePattern(const TQKSECTION* section, TBLOCK text, bool reset) {
  if (!section || section->kind != kwKeywords || text.empty()) return nullptr;
  TBLOCKVECT words;
  BlockToWords(text, words, 0);
  ParseDashWords(words, 0);
  if (reset) clearMatchCount(section);
  const SearchedWords searched(words);
  KeywordSearch search(*this, searched);
  for (uint32_t start = 0; start < words.count(); ++start)
    for (const TQKLINE& line : index().lines(section))
      if (search.match(line, start)) return &line;
  return nullptr;
}

// An unknown name, an empty text and a section of any other kind, such as digests or rules, all
// give null.
const TQKLINE* TQXDICO::scanBlock(const SectionName& name, TBLOCK text, bool reset) {
  const TQKSECTION* section = index().sectionByName(name);
  if (!section || text.empty()) return nullptr;
  switch (section->kind) {
    case kwStrings:
      return compareString(section, text, reset);
    case kwKeywords:
      return comparePattern(section, text, reset);
    case kwRegexes:
      return compareRegex(section, text, reset);
    default:
      return nullptr;
  }
}
