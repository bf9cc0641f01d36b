// TQXDICO: the dictionary as one message sees it: a shared index and this message's own counters of the lines
// that matched. One thread at a time.
//
// Who matches what:
// - HSTUFF, the index that all scans share, answers what needs no counters: whether a text fits a section
//   (sectionmatch.cpp, hstuff.cpp for hashed ones and long lists), a name or pattern for a text, one word
//   against keyword lines (matchblock.cpp).
// - TQXDICO asks it and counts the lines that fitted, so that the sum of a section can be told afterwards:
//   texts (tqxdico_match.cpp), a text in any kind of section (scanblock.cpp), words written broken
//   (brokenwords.cpp).
// - KeywordSearch finds keyword lines in the words of a text and counts them there; SearchedWords keeps what
//   it learns of the words for the next search.
// - Two words are compared in keywordword.cpp.
// Rules are parsed by TQEXPR, but only a message can evaluate them.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "dictionary/hstuff.h"

class SearchedWords;  // made of a list of words (keywordsearch.h)

struct KwCounters {
  uint16_t match = 0;  // times the line matched; for a rule, its remembered result
  uint16_t use = 0;
  uint16_t tip = 0;           // matches that needed a tolerance
  uint16_t failedSearch = 0;  // the last search of a word list in which the line can't match any more
};

// Points of words against a message, and for it, below 0. They wrap like the score of a message.
struct WordPoints {
  uint32_t against = 0, praise = 0;
  void add(uint32_t points) { (static_cast<int32_t>(points) < 0 ? praise : against) += points; }
  int32_t sum() const { return static_cast<int32_t>(against + praise); }
};

class TQXDICO {
 public:
  explicit TQXDICO(std::shared_ptr<const HSTUFF> index = nullptr, const REGEXPOOL* pool = nullptr);

  // Adopts another index (null: an empty dictionary) and clears the counters.
  void Init(std::shared_ptr<const HSTUFF> index, const REGEXPOOL* pool);
  bool empty() const { return !index_; }
  // The index; that of an empty dictionary when there is none, so it may always be asked.
  const HSTUFF& index() const;
  const HSTUFF* operator->() const { return &index(); }
  const std::shared_ptr<const HSTUFF>& shared() const { return index_; }

  KwCounters& counters(const TQKLINE& line) {
    LineCounters& counts = counters_[line.id];
    if (counts.message != message_) counts = {{}, message_};
    return counts;
  }
  // Raises the count of a keyword or text that matched.
  void addMatch(const TQKLINE& line, uint16_t times = 1);
  void clearcounts();
  uint16_t nextSearch();                            // a number that no line's failedSearch has
  void clearUseCount(const TQKSECTION* section);    // null: all sections
  void clearTipCount(const TQKSECTION* section);    // for other programs
  void clearMatchCount(const TQKSECTION* section);  // and tips; through lists of sections

  // The compiled form of a line: the index's, or one made here on first use when it isn't precompiled.
  const CompiledLine& compiled(const TQKSECTION& section, const TQKLINE& line);

  // Keyword sections against the words of a text. `reference` is the address that "@" and "?" stand for.
  // For other programs: a line matches when its first term does at word `start`; raises its counters.
  bool matchLine(const TQKLINE& line, const SearchedWords& words, uint32_t start, TBLOCK reference,
                 bool tipsOnly = false);
  // The number of line matches over the first n words (0: all).
  int findKeywords(const TQKSECTION* section, const SearchedWords& words, TBLOCK reference = {},
                   uint32_t n = 0, bool tipsOnly = false);
  const TQKLINE* findFirstKeyword(const SectionName& section, const SearchedWords& words);
  const TQKLINE* beginByKeywords(const SectionName& section, const SearchedWords& words);

  // Texts against sections, raising the match counter; a line that matched before counts again only with the
  // multi mark, unless `reset` clears the section first.
  bool scanString(const SectionName& section, TBLOCK text, bool reset);
  const TQKLINE* compareString(const TQKSECTION* section, TBLOCK text, bool reset);
  const TQKLINE* compareRegex(const TQKSECTION* section, TBLOCK text, bool reset);
  const TQKLINE* comparePattern(const TQKSECTION* section, TBLOCK text, bool reset);  // keywords
  const TQKLINE* scanBlock(const SectionName& section, TBLOCK text, bool reset);

  // Words written broken; repairs them in the text.
  bool brokenSearch(WBLOCK text, const SectionName& section, uint32_t maxWords);
  // For other programs.
  const TQKLINE* checkConsonantSection(const SectionName& section, const TBLOCKVECT& words) const;

  // Points of the lines that matched: plainly, and with a factor for tolerant matches, and a line each in
  // `report`, if that isn't null.
  int32_t sectionScore(const SectionName& section);  // for other programs
  WordPoints getSectionScore(const TQKSECTION* section, uint32_t tipFactor, STR* report = nullptr,
                             STR* label = nullptr, const char* tag = nullptr);

 private:
  std::shared_ptr<const HSTUFF> index_;
  const REGEXPOOL* pool_ = nullptr;
  struct LineCounters : KwCounters {
    uint16_t message = 0;  // that they are of
  };
  std::vector<uint32_t> matched(const TQKSECTION& section);  // its lines that matched, in their order
  std::vector<LineCounters> counters_;
  std::vector<uint32_t> matched_;  // the lines of all sections but rules whose match isn't 0
  uint16_t message_ = 0;           // counts messages: its change clears all counters
  uint16_t searches_ = 0;
  std::unordered_map<uint32_t, CompiledLine> compiledHere_;
};
