#include "engine/judge.h"

#include "checks/checks.h"
#include "checks/verdict.h"

void Judge::check(TQXMSG& message, TBLOCK firstList, TBLOCK secondList, const char* mailbox) {
  if (!isCostly_) {
    message.parseHeader();
    isHeaderRead_ = true;
    checkMessage(message, firstList, secondList, mailbox);
    return;
  }
  if (isHeaderRead_)
    message.parseHeader();
  else
    message.settleFacts();
  if (!mailbox || !checkMailboxLists(message, mailbox)) message.evidence.add(kSpamScore, "Costly texts");
}
