// Outlook builds the index of a new thread from the clock; that of an answer is another's.
#include "checks/checks.h"
#include "core/compare.h"

void checkThreadIndex(const TQXMSG& message, Evidence& evidence) {
  const HeaderFacts& header = message.header;
  const TMIMEOLEID& answered = message.ids.inReplyToId;
  const TBLOCK firstLine = message.body.firstLine.block();
  if (!message.ids.threadIndex.forged || header.hdrMimeOle.empty() ||
      syntax::endsWith(header.hdrMimeOle, "16545") ||
      syntax::beginsWith(header.hdrUserAgent, "Microsoft-Entourage"))
    return;
  const bool isAnswer = firstLine.empty() || syntax::isSame(firstLine, "-----Original Message-----") ||
                        (!answered.value.empty() && !answered.flags);
  if (!isAnswer) evidence.add(20, "Forged thid");
}
