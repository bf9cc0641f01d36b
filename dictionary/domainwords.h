// DomainWords: lines "pills,meds=buy,cheap" of words that make up names of domains, such as "buy-cheapmeds".
#pragma once

#include <vector>

#include "compiler/kwimage.h"
#include "core/tblockvect.h"

class DomainWords {
 public:
  void add(const TQKLINE& line, TBLOCK text);  // the bytes stay the caller's
  // The first line of whose words a domain's name is made: two or more, one of them from before the "=", and
  // at most one other letter. Null without one.
  const TQKLINE* find(TBLOCK domain) const;

 private:
  struct Line {
    const TQKLINE* line;
    TBLOCKVECT keys, words;  // words: those behind the "=", then the keys
    bool compose(TBLOCK name) const;
  };
  std::vector<Line> lines_;
};
