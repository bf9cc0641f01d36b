// RuleNeeds: literals of which a field must hold one for a rule to hold. Looking once for all that rules need
// in a field tells most of them apart from a message without evaluating them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "core/tblock.h"
#include "dictionary/literalset.h"

class HSTUFF;

class RuleNeeds {
 public:
  struct Source {
    int field;
    TBLOCK header;        // of field 22
    LiteralSet literals;  // their marks are those of all sources
  };
  // The marks that a rule's literals have in a source: one must be found.
  struct Need {
    uint32_t source = 0;
    uint32_t first = 0;
    uint32_t count = 0;  // 0: the rule may hold whatever the message
  };

  explicit RuleNeeds(const HSTUFF& index);  // its lines are compiled

  const Need& of(uint32_t line) const { return needs_[line]; }
  std::span<const uint32_t> marks(const Need& need) const { return {marks_.data() + need.first, need.count}; }
  const std::vector<Source>& sources() const { return sources_; }
  uint32_t markCount() const { return markCount_; }

 private:
  uint32_t sourceOf(int field, TBLOCK header);
  uint32_t addMark(uint32_t source, const std::vector<std::string>& literals);

  std::vector<Need> needs_;
  std::vector<uint32_t> marks_;
  std::vector<Source> sources_;
  uint32_t markCount_ = 0;
};
