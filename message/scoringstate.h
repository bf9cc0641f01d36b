// ScoringState: what a message has scored, to be given back to it or to another one.
#pragma once

#include "core/str.h"
#include "message/tqxmsg.h"

class ScoringState {
 public:
  explicit ScoringState(const TQXMSG& message);
  void restore(TQXMSG& message) const;

 private:
  int32_t score_, spamState_, subtotalA_, subtotalB_;
  bool subtotalSelect_;
  STR cause_, causeSaved_;
};
