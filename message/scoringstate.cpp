/*
 * Copies a message's score, state, subtotals and cause texts, and later writes them over whatever
 * the target message has gathered by then.
 */
#include "message/scoringstate.h"

ScoringState::ScoringState(const TQXMSG& message)
    : score_(message.score),
      spamState_(message.spamState),
      subtotalA_(message.subtotalA),
      subtotalB_(message.subtotalB),
      subtotalSelect_(message.subtotalSelect),
      cause_(message.cause.block()),
      causeSaved_(message.causeSaved.block()) {}

void ScoringState::restore(TQXMSG& message) const {
  message.score = score_;
  message.spamState = spamState_;
  message.subtotalA = subtotalA_;
  message.subtotalB = subtotalB_;
  message.subtotalSelect = subtotalSelect_;
  // Emptied first because add appends: the restored cause would otherwise follow the present one.
  message.cause.empty();
  message.cause.add(cause_.block());
  message.causeSaved.empty();
  message.causeSaved.add(causeSaved_.block());
}
