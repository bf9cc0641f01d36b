// Messages whose MIME structure no mail program makes.
#include "checks/checks.h"
#include "core/compare.h"

void checkMsgStructure(const TQXMSG& message, Evidence& evidence) {
  if (message.scan.headerOnly) return;
  const BLOCKMSG& msg = message.msg;
  if (message.body.emptyBody) evidence.add(50, "Empty body");
  if (msg.parts.size() == 1 && !msg.body.empty() && syntax::isSame(msg.mimeType, "multipart/alternative"))
    evidence.add(51, "Only one part");
  // Nobody writes them, and they may hide what stands behind.
  if (msg.flags & pfManyParts) evidence.add(200, "Too many parts");
  if (msg.flags & (pfLongLastPart | pfOddStructure)) evidence.add(30, "Multipart error");
}
