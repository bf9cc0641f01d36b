// PatternList: a list of patterns with stars, made to be asked about thousands of texts, however long it is.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "core/compare.h"
#include "core/tblockvect.h"

class PatternList {
 public:
  using Match = bool (*)(TBLOCK text, TBLOCK pattern);  // may ignore case and accents, no more

  explicit PatternList(Match matches = syntax::matchBuf) : matches_(matches) {}

  void append(TBLOCK pattern);  // the bytes stay the caller's
  void empty();                 // clears it
  uint32_t count() const { return patterns_.count(); }
  TBLOCK operator[](uint32_t i) const { return patterns_[i]; }
  // The first pattern that fits; empty without one.
  TBLOCK find(TBLOCK text) const {
    const std::optional<uint32_t> found = findIndex(text);
    return found ? patterns_[*found] : TBLOCK{};
  }
  std::optional<uint32_t> findIndex(TBLOCK text) const;

 private:
  // Each pattern stands in one row, by its number from 1 on. Row 0 is compared with all texts: it has the
  // first patterns and short ones. The others stand in the row of four of their letters, and only a text that
  // has these is compared with them.
  struct Row {
    uint32_t last = 0, size = 0;
  };

  Match matches_;
  TBLOCKVECT patterns_;
  std::vector<uint64_t> pairs_;   // of each pattern's letters
  std::vector<uint32_t> before_;  // the number that stands before each in its row; 0: none
  std::vector<Row> rows_;
};
