// Searches a list of words for keyword lines. What is known of the words serves all searches in them.
#pragma once

#include <span>
#include <unordered_map>
#include <vector>

#include "dictionary/tqxdico.h"

// Whether a line of the section, or of those that it lists, may match from a word on. Costs little and is
// false for most words, so it spares their searches.
bool MayBeginKeywords(const HSTUFF& dico, const TQKSECTION* section, const WordMarks& word);

// A list of words and what searches learn of them, from the first to the last that was asked for. The words
// must stay as they are.
class SearchedWords {
 public:
  SearchedWords(const TBLOCKVECT& words) : words_(&words) {}

  const TBLOCKVECT& words() const { return *words_; }
  const WordMarks& at(uint32_t place) const {
    if (place >= count_) learn(place);
    return known_[place];
  }
  struct Known : WordMarks {
    explicit Known(TBLOCK word) : WordMarks(word) {}
    WordSections sections;
  };
  // The first words with their sections, which are always those of one dictionary.
  std::span<const Known> first(uint32_t count, const SectionMarks& marks) const {
    if (count > marked_) mark(count, marks);
    return {known_.data(), count};
  }

 private:
  void learn(uint32_t place) const;
  void mark(uint32_t count, const SectionMarks& marks) const;

  const TBLOCKVECT* words_;
  mutable std::vector<Known> known_;         // by place
  mutable uint32_t count_ = 0, marked_ = 0;  // of them, and of those with sections
};

// Places in a list of words, from the first up to `end`.
struct WordRange {
  uint32_t first = 0, end = -1u;
};

class KeywordSearch {
 public:
  // `reference` is the address that the keywords "@" and "?" stand for. With tipsOnly a line's first term
  // must need a tolerance.
  KeywordSearch(TQXDICO& dico, const SearchedWords& words, TBLOCK reference = {}, bool tipsOnly = false);
  KeywordSearch(TQXDICO&, SearchedWords&&, TBLOCK = {}, bool = false) = delete;  // they must outlive it

  // Whether the line matches with its first term at word `start`; counts the match.
  bool match(const TQKLINE& line, uint32_t start);
  // Counts the line matches of a keyword section, or of those that it lists, that start at one of the given
  // words; earlier counts of its lines are forgotten.
  int find(const TQKSECTION* section, WordRange starts = {});
  // Adds to these counts, once each, the lines with points above 0 that haven't matched.
  int findMore(const TQKSECTION* section, WordRange starts = {});
  // The first line of the section that matches at one of the first n words; counts this match only.
  const TQKLINE* firstMatch(const TQKSECTION* section, uint32_t n);

 private:
  enum Fit { no, plain, tolerant };
  Fit fits(const TQKLINE& line, uint32_t start);
  bool fitsTerm(const TQKTERM& term, uint32_t options, uint32_t& place, bool& tips);
  bool fitsNext(const TQKTERM& term, uint32_t end, uint32_t options, uint32_t& place, bool& tips);
  bool fitsAlternative(const TQKALT& alternative, uint32_t options, uint32_t& place, bool& tips);
  uint32_t compare(TBLOCK keyword, uint64_t spelling, uint32_t options, uint32_t& place) const;
  void payFor(uint32_t work);  // in batches
  void count(const TQKLINE& line, Fit fit);
  template <class Matches>
  int sum(const KeyIndex& lines, WordRange starts, const Matches& matches);

  TQXDICO& dico_;
  const TQKFILE& image_;
  const std::span<const NeededLetters> termLetters_;
  const std::span<const uint64_t> spellings_;
  const SearchedWords& known_;
  const TBLOCKVECT& words_;
  const TBLOCK reference_;
  const bool tipsOnly_;
  uint16_t number_;  // of the search for a section

  // What is known of a term that needn't stand at once: it fits nowhere from `from` up to `at`.
  struct NextFit {
    uint32_t from, at;
    bool fits = false, tips = false;  // at `at`
    uint32_t behind = 0;              // the place behind its words there
  };
  std::unordered_map<uint32_t, NextFit> next_;  // by index in the image's term table
  uint32_t work_ = 0;                           // that isn't paid for yet
};
