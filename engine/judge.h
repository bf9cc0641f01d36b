// Judge: takes a message to its verdict within what one may cost. What costs more is spam by that alone: it
// may hide what wasn't reached.
#pragma once

#include <algorithm>
#include <optional>

#include "core/purse.h"
#include "message/tqxmsg.h"

class Judge {
 public:
  static constexpr uint64_t kForByte = 160;  // that is looked at, besides what each message has

  // load(message) makes the object ready and takes the message in; tell(message, judge) asks the judge and
  // tells the verdict. When that costs too much, both are done once more. False when the message can't be told
  // of even so. `most`: a lower limit, for tests.
  template <class Load, class Tell>
  static bool run(TQXMSG& message, uint64_t most, Load load, Tell tell) {
    Judge judge;
    const auto isEnough = [&] {
      load(message);
      const uint64_t room = Purse::kForText + kForByte * message.input.analysed.len;
      return Purse::forText(std::min(room, most)).spendOn([&] { tell(message, judge); });
    };
    if (isEnough()) return true;
    judge.isCostly_ = true;
    return isEnough();
  }

  // As checkMessage.
  void check(TQXMSG& message, TBLOCK firstList, TBLOCK secondList, const char* mailbox = nullptr);
  bool isCostly() const { return isCostly_; }

 private:
  bool isCostly_ = false;
  bool isHeaderRead_ = false;     // the first time: then it can be afforded again
  std::optional<Scoring> virus_;  // found before telling of it cost too much
};
