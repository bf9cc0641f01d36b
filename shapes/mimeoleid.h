// Values that some mailers build from a clock or an address: IPv4 addresses, Message-ID and Content-ID of the
// MIME-OLE form, its boundaries, and Thread-Index. Their time stamps tell forgeries.
#pragma once

#include <cstdint>

#include "core/str.h"
#include "core/tblock.h"
#include "mime/maildate.h"
#include "mime/wintime.h"
#include "regex/regexpool.h"

// An IPv4 address, split by its class.
struct TIP {
  void clear() { *this = TIP{}; }
  void setValue(uint32_t address);
  void setBlock(TBLOCK dotted);  // missing and unreadable parts are 0
  uint32_t getValue() const { return network + host; }
  static const char* _getStr(STR& out, uint32_t address);  // replaces `out` by the dotted form

  bool unusable = false;    // 0, a broadcast address, class D or E
  bool unassigned = false;  // of a network that nobody had in the days of these mailers
  bool isPrivate = false;
  char classLetter = 0;  // 'A' to 'E'; 0 for the address 0
  uint32_t network = 0, host = 0;
  STR text, hexText;  // 10.0.0.1, 0A000001
};

// A message or content id "counter and high word$low word$address@host".
struct TMIMEOLEID {
  enum Anomaly : uint32_t { malformed = 1, farFromDate = 2, badAddress = 4, notHexadecimal = 8 };

  explicit TMIMEOLEID(const REGEXPOOL* patterns = nullptr) : pool(patterns) {}
  void clear() { *this = TMIMEOLEID(pool); }
  void parse(TBLOCK id, const BLOCKDATE& date);  // date: the header's

  bool isMimeOle = false;
  uint32_t flags = 0;     // of Anomaly
  TBLOCK value;           // without its angle brackets
  uint32_t prefix = -1u;  // the counter; -1 none
  mailtime_t stamp = 0;   // of fileTime, -1 when it doesn't fit
  _FILETIME fileTime;
  TIP address;
  const REGEXPOOL* pool;
};

// A boundary "..._NextPart_000_counter_high word.low word".
struct TMIMEOLEBOUND {
  explicit TMIMEOLEBOUND(const REGEXPOOL* patterns = nullptr) : pool(patterns) {}
  void clear() { *this = TMIMEOLEBOUND(pool); }
  void parse(TBLOCK boundary, const BLOCKDATE& date, int32_t zoneOffset);  // offset in seconds

  bool found = false;
  bool forged = false;  // malformed, or far from the date
  TBLOCK value;
  mailtime_t time = 0;  // the stamp, less the zone offset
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

  bool present = false;
  bool forged = false;  // malformed, or no time near the date
  TBLOCK value;
  mailtime_t time = 0;
  _FILETIME stamp;
};
