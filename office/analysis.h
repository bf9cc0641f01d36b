// What the steps of one analysis share.
#pragma once

#include <memory>
#include <utility>

#include "core/purse.h"
#include "office/config.h"

struct Analysis {
  std::shared_ptr<const office_config_s> config = office_config();
  bool isCostly = false;  // a step used up what it might cost, so there may be more than was found

  // Each step has half of what is left, so that none hides what the next ones find. Once there is nothing
  // left, they are passed over.
  template <class Step>
  void spendOn(Step&& step) {
    try {
      if (Purse::room() && Purse::payHalfFor(std::forward<Step>(step))) return;
    } catch (const Purse::Empty&) {
    }
    isCostly = true;
  }
};
