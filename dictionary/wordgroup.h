// WordGroup: the sections of a group of words. Their names begin with the group's; they are looked up once,
// when the dictionary is loaded.
#pragma once

#include <vector>

#include "core/str.h"
#include "dictionary/hstuff.h"

struct WordGroup {
  // A text is weighed in blocks, and the worst one counts: what stands before or behind a text hides nothing.
  static constexpr uint32_t blockWords = 300;
  // Anybody can write words that speak for a message: so many points they take off at most.
  static constexpr int32_t mostPraise = 25;

  // A group is looked at twice: for what makes it worth trying, and for what proves it.
  struct Pass {
    struct Section {
      const TQKSECTION* section;  // may be null, as all here
      const char* end;            // of its name, behind the group's
    };
    Section alias, subject, body, rules;
  };

  // With "+" in front of the name all words of a text count, here and in the subgroups. `budget` is how many
  // subgroups may still be made.
  WordGroup(const HSTUFF& index, TBLOCK name, uint32_t& budget);

  STR name;  // without the "+"
  bool allWords;
  Pass first, second;
  const TQKSECTION* claims;          // lists sections of rules, of each of which only the strongest counts
  int32_t claimsAtMost = 0;          // points that they may add
  const TQKSECTION* off;             // rules that switch the group off
  std::vector<WordGroup> subgroups;  // named "group\subgroup"
};
