// RuleNeeds: literals of which a field must hold one for a rule to hold. Looking once for all that rules need
// in a field tells most of them apart from a message without evaluating them.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "core/tblock.h"
#include "dictionary/literalset.h"

class TQEXPR;

class RuleNeeds {
 public:
  struct Source {
    int field;
    TBLOCK header;  // of field 22
    LiteralSet literals;
    uint32_t first = 0;  // the number of its first literal among those of all sources
  };
  // The literals of a rule: some of its source's, numbered among all.
  struct Need {
    uint32_t source = 0;
    uint32_t first = 0;
    uint32_t count = 0;  // 0: the rule may hold whatever the message
  };

  explicit RuleNeeds(uint32_t lineCount) : needs_(lineCount) {}
  void add(uint32_t line, const TQEXPR& rule);
  void build();  // after the last one

  const Need& of(uint32_t line) const { return needs_[line]; }
  const std::deque<Source>& sources() const { return sources_; }
  uint32_t literalCount() const;

 private:
  std::vector<Need> needs_;
  std::deque<Source> sources_;
};
