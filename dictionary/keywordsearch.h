// One search of a word list for keyword lines.
#pragma once

#include "dictionary/tqxdico.h"

class KeywordSearch {
 public:
  // `reference` is the address that the keywords "@" and "?" stand for. With tipsOnly a line's first term
  // must need a tolerance.
  KeywordSearch(TQXDICO& dico, const TBLOCKVECT& words, TBLOCK reference = {}, bool tipsOnly = false);

  // Whether the line matches with its first term at word `start`; counts the match.
  bool match(const TQKLINE& line, uint32_t start);
  // The line matches of a keyword section that start at one of the first n words.
  int countMatches(const TQKSECTION* section, uint32_t n);
  // The first line of the section that matches at one of the first n words; counts this match only.
  const TQKLINE* firstMatch(const TQKSECTION* section, uint32_t n);

 private:
  enum Fit { no, plain, tolerant };
  Fit fits(const TQKLINE& line, uint32_t start);
  bool fitsTerm(const TQKTERM& term, uint32_t end, uint32_t options, uint32_t& place, bool& tips);
  bool fitsAlternative(const TQKALT& alternative, uint32_t options, uint32_t& place, bool& tips) const;
  uint32_t compare(TBLOCK keyword, uint32_t options, uint32_t& place) const;
  void count(const TQKLINE& line, Fit fit);
  uint32_t lettersAt(uint32_t place);

  TQXDICO& dico_;
  const TQKFILE& image_;
  const std::span<const NeededLetters> termLetters_;
  const TBLOCKVECT& words_;
  const TBLOCK reference_;
  const bool tipsOnly_;
  const uint16_t number_;  // of this search

  // Letters of the words around the last one that was asked for.
  struct Letters {
    uint32_t place = UINT32_MAX, letters = 0;
  } letters_[32];
};
