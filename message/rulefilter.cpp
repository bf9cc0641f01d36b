/*
 * Rules out a rule when none of its needed literals occurs in the message; settle clears the
 * findings, and holdsNeeded fills them one source at a time, so later changes to a field already
 * searched go unnoticed.
 */
#include "message/rulefilter.h"

#include <algorithm>

#include "message/tqxmsg.h"

void RuleFilter::settle(const RuleNeeds* needs) {
  needs_ = needs;
  if (!needs) return;
  looked_.assign(needs->sources().size(), false);
  found_.assign(needs->markCount(), 0);
}

bool RuleFilter::holdsNeeded(const TQXMSG& message, const RuleNeeds::Need& need) {
  if (!looked_[need.source]) {
    looked_[need.source] = true;
    const RuleNeeds::Source& source = needs_->sources()[need.source];
    values_.empty();
    message.setRegexFields(source.field, source.header, values_);
    // Unsure values are searched too, because a rule can be met by them alone.
    message.addUnsureValues(source.field, values_);
    for (const TBLOCK value : values_) source.literals.find(value, found_.data());
  }
  return std::ranges::any_of(needs_->marks(need), [this](uint32_t mark) { return found_[mark] != 0; });
}
