// Evidence: what speaks for and against a message. Every piece moves the score and is told in the cause.
//
// To try something, keep what was scored before and take the rest back:
//   const Scoring before = evidence;
//   evidence.restore(before);
#pragma once

#include <cstdint>
#include <string_view>

#include "core/str.h"
#include "core/strvect.h"
#include "ostrel.h"

inline constexpr int32_t kSpamScore = 100;  // the lowest score of spam

struct Scoring {
  int32_t score = 0;
  int32_t spamState = QX_CLEAN;
  STR cause;                             // "SpamCause": entries joined by ';'
  bool subtotalSelect = false;           // set while white checks run
  int32_t subtotalA = 0, subtotalB = 0;  // points scored while it is set, and the others
};

class Evidence : public Scoring {
 public:
  // Scores points, so many times, under a label, which ends at a NUL. Heavy evidence counts four times at
  // most, no points are no evidence. The change of the score.
  int32_t add(int32_t points, std::string_view label, uint16_t count = 1);
  void restore(const Scoring& before) { static_cast<Scoring&>(*this) = before; }
  void clear() { restore({}); }          // what groups of words found stays
  void takeOver(const Evidence& inner);  // of a message inside this one, as the verdict

  // The fields "SpamState" and "Score", until they are asked for again.
  TBLOCK spamStateText() const;
  TBLOCK scoreText() const;

  STRVECT wordGroup;  // what groups of words found, "WordGroup"
  // For people who ask: what groups found that lacked some points, and what counted for those that fired but
  // isn't told in the cause any more.
  STR groupNotes;

 private:
  mutable char spamStateText_[12] = {}, scoreText_[36] = {};
};
