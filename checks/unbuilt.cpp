// Checks that don't exist yet: each answers as if it had found nothing. Whoever builds one deletes it here.
#include "checks/checks.h"

bool checkMailboxLists(const TQXMSG&, const char*) {
  return false;
}

void checkVirus(const TQXMSG&, Evidence&) {}
void checkNotification(const TQXMSG&, Evidence&) {}
bool checkTransactional(const TQXMSG&, Evidence&) {
  return false;
}
bool checkCommunity(const TQXMSG&, Evidence&) {
  return false;
}
bool checkCommercial(const TQXMSG&, Evidence&) {
  return false;
}
void checkSuspect(const TQXMSG&, Evidence&) {}
void checkSpamType(const TQXMSG&, Evidence&) {}

void checkWhiteRecip(const TQXMSG&, Evidence&) {}
void checkEmails(const TQXMSG&, Evidence&, bool) {}
void checkHtmlMeta(const TQXMSG&, Evidence&, const SectionName&, bool) {}
void checkAttach(const TQXMSG&, Evidence&) {}
void checkResit(const TQXMSG&, Evidence&) {}
bool checkMailingList(const TQXMSG&) {
  return false;
}
