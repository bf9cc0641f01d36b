// PatternList: a list of patterns with stars (see TBLOCK::BlockMatchBuf), made to be asked about thousands of
// texts: their letter pairs tell most patterns apart from a text at a glance.
#pragma once

#include <cstdint>
#include <vector>

#include "core/tblockvect.h"

class PatternList {
 public:
  void append(TBLOCK pattern);  // the bytes stay the caller's
  void empty();
  uint32_t count() const { return patterns_.count(); }
  TBLOCK operator[](uint32_t i) const { return patterns_[i]; }
  // The first pattern that fits; empty without one.
  TBLOCK find(TBLOCK text) const;

 private:
  TBLOCKVECT patterns_;
  std::vector<uint64_t> pairs_;  // of each pattern
};
