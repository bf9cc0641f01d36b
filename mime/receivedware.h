// RECEIVEDWARE: writes the shape of Received values: fixed tokens that rules recognise mail servers by.
#pragma once

#include <array>

#include "core/str.h"
#include "core/tblock.h"
#include "regex/regex.h"

class RECEIVEDWARE {
 public:
  explicit RECEIVEDWARE(const REGEXPOOL* pool);
  // Appends the shape of text; with `single` text is one word.
  void getReceivedAdn(TBLOCK text, STR& out, bool single = false) const;

 private:
  std::array<REGEX, 5> styles_;  // comments of known servers
  REGEX date_, address_;
};

// Whether an address belongs to a network that relays use among themselves.
bool isReservedIp(TBLOCK ip);
