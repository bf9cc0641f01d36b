// Values that some mailers build from a clock or an address: IPv4 addresses, Message-ID and Content-ID of the
// MIME-OLE form, its boundaries, and Thread-Index. Their time stamps tell forgeries.
#pragma once

#include <cstdint>

#include "core/str.h"
#include "core/tblock.h"
#include "mime/maildate.h"
#include "mime/wintime.h"
#include "regex/regexpool.h"

struct TIP {
  void clear() { *this = TIP{}; }
  void setValue(uint32_t address);
  void setBlock(TBLOCK dotted);
  uint32_t getValue() const { return network + host; }

  bool unusable = false, unassigned = false, isPrivate = false;
  char classLetter = 0;
  uint32_t network = 0, host = 0;
  STR text, networkText;
};

struct TMIMEOLEID {
  explicit TMIMEOLEID(const REGEXPOOL* patterns = nullptr) : pool(patterns) {}
  void clear();
  void parse(TBLOCK id, const BLOCKDATE& date);

  bool isMimeOle = false;
  uint32_t flags = 0;
  TBLOCK value;
  uint32_t prefix = -1u;
  mailtime_t stamp = 0;
  _FILETIME fileTime;
  TIP address;
  const REGEXPOOL* pool;
};

struct TMIMEOLEBOUND {
  explicit TMIMEOLEBOUND(const REGEXPOOL* patterns = nullptr) : pool(patterns) {}
  void clear();
  void parse(TBLOCK boundary, const BLOCKDATE& date, int32_t zoneOffset);

  bool found = false, forged = false;
  TBLOCK value;
  mailtime_t time = 0;
  _FILETIME stamp;
  uint32_t counter = -1u;
  _FILETIME shiftedStamp;  // less the zone offset
  int32_t zoneSeconds = 0;
  mailtime_t stampSeconds = 0;
  const REGEXPOOL* pool;
};

struct TTHREADINDEX {
  void clear() { *this = TTHREADINDEX{}; }
  void parse(TBLOCK value, const BLOCKDATE& date);

  bool present = false, forged = false;
  TBLOCK value;
  mailtime_t time = 0;
  _FILETIME stamp;
};
