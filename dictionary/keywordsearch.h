// Searches a list of words for keyword lines. What is known of the words serves all searches in them.
#pragma once

#include <algorithm>
#include <array>
#include <iterator>
#include <span>
#include <vector>

#include "dictionary/tqxdico.h"

// The keys under which lines are looked up that may begin with a word: 0, the word's own (if any) and, for a
// longer word, what its first character may stand for.
class WordKeys {
 public:
  static constexpr uint32_t most = 4;
  WordKeys() = default;
  explicit WordKeys(TBLOCK word);
  const uint8_t* begin() const { return keys_; }
  const uint8_t* end() const { return keys_ + count_; }
  bool empty() const { return !count_; }
  // Without disguises.
  std::span<const uint8_t> plain() const { return {keys_, std::min<size_t>(count_, 2)}; }

 private:
  uint8_t count_ = 0, keys_[most] = {};
};

// What tells most words apart from those that keywords need.
struct WordMarks {
  WordMarks() = default;
  explicit WordMarks(TBLOCK word) : letters(lettersOf(word)), hash(hashOfLetters(word)), keys(word) {}
  uint32_t letters = 0;
  uint32_t hash = 0;
  WordKeys keys;
};

// Whether a line of the section, or of those that it lists, may match from a word on. Costs little and is
// false for most words, so it spares their searches.
bool MayBeginKeywords(const HSTUFF& dico, const TQKSECTION* section, const WordMarks& word);

// A list of words and what searches learn of them, each thing when first asked for. The words must stay as
// they are.
class SearchedWords {
 public:
  SearchedWords(const TBLOCKVECT& words) : words_(&words), known_(words.count()) {}

  const TBLOCKVECT& words() const { return *words_; }
  const WordMarks& at(uint32_t place) const {
    WordMarks& word = known_[place];
    if (word.keys.empty()) word = WordMarks((*words_)[place]);
    return word;
  }

  // The words where lines may begin, in their order chained by their keys; 0 ends a chain. Words without a
  // hash have chains of their own, too.
  struct Start {
    uint32_t place;
    uint32_t next;
  };
  void noteStarts(uint32_t end) const;  // of the words before that place, at least
  const Start* firstStart(uint8_t key) const { return start(firstStart_[0][key]); }
  const Start* firstWithoutHash(uint8_t key) const { return start(firstStart_[1][key]); }
  const Start* nextStart(const Start* last) const { return start(last->next); }

 private:
  const Start* start(uint32_t i) const { return i ? &starts_[i] : nullptr; }

  const TBLOCKVECT* words_;
  mutable std::vector<WordMarks> known_;  // by place
  mutable uint32_t noted_ = 0;
  mutable std::vector<Start> starts_;
  mutable std::array<std::array<uint32_t, 256>, 2> firstStart_{};  // by key; of all, of those without a hash
};

class KeywordSearch {
 public:
  // `reference` is the address that the keywords "@" and "?" stand for. With tipsOnly a line's first term
  // must need a tolerance.
  KeywordSearch(TQXDICO& dico, const SearchedWords& words, TBLOCK reference = {}, bool tipsOnly = false);
  KeywordSearch(TQXDICO&, SearchedWords&&, TBLOCK = {}, bool = false) = delete;  // they must outlive it

  // Whether the line matches with its first term at word `start`; counts the match.
  bool match(const TQKLINE& line, uint32_t start);
  // Counts the line matches of a keyword section, or of those that it lists, that start at one of the first n
  // words (0: all); earlier counts of its lines are forgotten.
  int find(const TQKSECTION* section, uint32_t n = 0);
  // The first line of the section that matches at one of the first n words; counts this match only.
  const TQKLINE* firstMatch(const TQKSECTION* section, uint32_t n);

 private:
  enum Fit { no, plain, tolerant };
  Fit fits(const TQKLINE& line, uint32_t start);
  bool fitsTerm(const TQKTERM& term, uint32_t end, uint32_t options, uint32_t& place, bool& tips);
  bool fitsAlternative(const TQKALT& alternative, uint32_t options, uint32_t& place, bool& tips) const;
  uint32_t compare(TBLOCK keyword, uint32_t options, uint32_t& place) const;
  void count(const TQKLINE& line, Fit fit);

  TQXDICO& dico_;
  const TQKFILE& image_;
  const std::span<const NeededLetters> termLetters_;
  const SearchedWords& known_;
  const TBLOCKVECT& words_;
  const TBLOCK reference_;
  const bool tipsOnly_;
  uint16_t number_;  // of the search for a section
};
