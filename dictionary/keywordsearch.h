// Searches a word list for keyword lines. What is known of its words serves all sections that are looked for.
#pragma once

#include <algorithm>
#include <array>
#include <iterator>
#include <span>
#include <vector>

#include "dictionary/tqxdico.h"

// Whether a line of the section, or of those that it lists, may match from a word on. Costs little and is
// false for most words, so it spares their searches.
bool MayBeginKeywords(const HSTUFF& dico, const TQKSECTION* section, TBLOCK word);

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

class KeywordSearch {
 public:
  // `reference` is the address that the keywords "@" and "?" stand for. With tipsOnly a line's first term
  // must need a tolerance.
  KeywordSearch(TQXDICO& dico, const TBLOCKVECT& words, TBLOCK reference = {}, bool tipsOnly = false);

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
  const TBLOCKVECT& words_;
  const TBLOCK reference_;
  const bool tipsOnly_;
  uint16_t number_;  // of the search for a section

  // What is known of the words, by their places; worked out when first asked for.
  struct Word {
    uint32_t letters = 0;
    WordKeys keys;
  };
  const Word& wordAt(uint32_t place) {
    Word& word = known_[place];
    if (word.keys.empty()) word = {lettersOf(words_[place]), WordKeys(words_[place])};
    return word;
  }
  std::vector<Word> known_;

  // The words where lines may begin, in their order chained by their keys; 0 ends a chain.
  struct Start {
    uint32_t place;
    uint32_t next;  // in starts_
  };
  void noteStarts(uint32_t end);  // of the words before that place
  uint32_t noted_ = 0;
  std::vector<Start> starts_;
  std::array<uint32_t, 256> firstStart_{};  // by key
};
