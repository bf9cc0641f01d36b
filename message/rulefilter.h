// RuleFilter: tells by the literals that rules need which of them can't hold for a message. Each field is
// looked at once, when the first rule asks.
#pragma once

#include <cstdint>
#include <vector>

#include "compiler/kwimage.h"
#include "core/tblockvect.h"
#include "dictionary/ruleneeds.h"

struct TQXMSG;

class RuleFilter {
 public:
  // While the facts of a message change every rule may hold. Once they are settled they must stay.
  void open() { needs_ = nullptr; }
  void settle(const RuleNeeds* needs);
  bool mayHold(const TQXMSG& message, const TQKLINE& line) {
    return !needs_ || !needs_->of(line.id).count || holdsNeeded(message, needs_->of(line.id));
  }

 private:
  bool holdsNeeded(const TQXMSG& message, const RuleNeeds::Need& need);

  const RuleNeeds* needs_ = nullptr;
  std::vector<bool> looked_;    // by source
  std::vector<uint8_t> found_;  // by mark
  TBLOCKVECT values_;
};
