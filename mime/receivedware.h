// RECEIVEDWARE: writes the shape of Received values: fixed words that rules recognise mail servers by.
#pragma once

#include <array>

#include "core/str.h"
#include "core/tblock.h"
#include "regex/regex.h"

class RECEIVEDWARE {
 public:
  explicit RECEIVEDWARE(const REGEXPOOL* pool);
  // Appends the shape of text to out, and returns out's text; with `single` text is one word.
  TBLOCK getReceivedAdn(TBLOCK text, STR& out, bool single = false) const;

 private:
  const char* commentStyle(TBLOCK comment, bool nested) const;

  std::array<REGEX, 5> styles_;  // comments of known servers
  REGEX date_;
};

// Whether an address leads to a machine in the reader's own house.
bool isPrivateIp(TBLOCK ip);
// Whether an address belongs to a network that relays use among themselves.
bool isReservedIp(TBLOCK ip);
