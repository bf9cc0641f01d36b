// A message may bring along what an earlier scan found in it. Forgers copy that from other messages.
#include <algorithm>

#include "checks/checks.h"

namespace {

// Of a header's shape: a letter each for content type, encoding, Message-ID, boundary, mailer, user agent.
TBLOCK programCodes(const STR& shape) {
  TBLOCK codes = shape.block();
  TBLOCK::BlockBeforeChar(codes, '@');
  return codes.first(6);
}

}  // namespace

void checkSpamCause(const TQXMSG& message, Evidence& evidence) {
  constexpr uint32_t encoding = 1;  // relays change it
  if (!message.header.headerSpamCause.count()) return;
  if (!message.relays.receivedCount) {
    evidence.add(150, "$Forged spamcause");
    return;
  }
  const TBLOCK then = programCodes(message.hdr()), now = programCodes(message.shapes.rawHdr);
  int32_t points = 0;
  for (uint32_t i = 0; i < std::min(then.len, now.len); ++i)
    if (i != encoding && then[i] != now[i]) points += 40;
  evidence.add(points, "$Low forged spamcause");
}
