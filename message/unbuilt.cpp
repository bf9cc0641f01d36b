// Checks that don't exist yet: each answers as if it had found nothing. Whoever builds one deletes it here.
#include "message/tqxmsg.h"

bool TQXMSG::checkMailboxLists(const char*) {
  return false;
}
bool TQXMSG::checkVirus(const QXGLOBALSETUP&, const QXUSERSETUP&) {
  return false;
}
bool TQXMSG::checkNotification(const QXGLOBALSETUP&, const QXUSERSETUP&) {
  return false;
}
bool TQXMSG::checkTransactional(const QXGLOBALSETUP&, const QXUSERSETUP&) {
  return false;
}
bool TQXMSG::checkCommunity(const QXGLOBALSETUP&, const QXUSERSETUP&) {
  return false;
}
int32_t TQXMSG::checkCommercial(const QXGLOBALSETUP&, const QXUSERSETUP&) {
  return 0;
}
int32_t TQXMSG::checkSuspect(const QXGLOBALSETUP&, const QXUSERSETUP&) {
  return 0;
}
int32_t TQXMSG::checkSpamType(const QXGLOBALSETUP&, const QXUSERSETUP&) {
  return 0;
}
bool TQXMSG::checkWhiteRecip() {
  return false;
}
void TQXMSG::checkEmails(bool) {}
bool TQXMSG::checkMailingList() {
  return false;
}
void TQXMSG::checkHtmlMeta(const SectionName&, bool) {}
bool TQXMSG::checkAttach() {
  return false;
}
int32_t TQXMSG::checkResit() {
  return 0;
}
