/*
 * Gives a message its verdict in up to two passes: the first runs the full check, and when that or
 * the telling of it costs too much, the second asks only the lists and otherwise calls the message
 * spam.
 */
#include "engine/judge.h"

#include "checks/checks.h"
#include "checks/filters.h"
#include "checks/verdict.h"

void Judge::check(TQXMSG& message, TBLOCK firstList, TBLOCK secondList, const char* mailbox) {
  if (!isCostly_) {
    message.parseHeader();
    isHeaderRead_ = true;
    checkMessage(message, firstList, secondList, mailbox);
    if (message.evidence.spamState == QX_VIRUS) virus_ = message.evidence;
    return;
  }
  if (isHeaderRead_)
    message.parseHeader();
  else
    message.settleFacts();
  Evidence& evidence = message.evidence;
  if (virus_) return evidence.restore(*virus_);
  // Lists decide in their usual order: nobody on a black one passes by the name of a recipient's friend.
  checkClientLists(message, evidence);
  if (!evidence.score) {
    if (mailbox && checkMailboxLists(message, mailbox)) return;
    checkCallerList(message, evidence, firstList);
    checkCallerList(message, evidence, secondList);
  }
  // A score that the lists left below 0 skips this and ends clean, since it stays under
  // kSpamScore.
  if (evidence.score >= 0) evidence.add(kSpamScore, "Costly texts");
  evidence.spamState = evidence.score >= kSpamScore ? QX_SPAM : QX_CLEAN;
}
