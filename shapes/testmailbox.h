// For tests: a mailbox that views its parts.
#pragma once

#include <string_view>

#include "mime/mailbox.h"

inline TMAILBOX mailbox(std::string_view name, std::string_view address) {
  TMAILBOX box;
  box.name = toBlock(name);
  box.address = toBlock(address);
  return box;
}
