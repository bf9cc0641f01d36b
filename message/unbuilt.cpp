// Facts that nothing works out yet. Whoever builds one deletes it here.
#include "message/tqxmsg.h"

bool TQXMSG::bodyAntiBayes() const {
  return false;
}
bool TQXMSG::subjectAntiBayes() const {
  return false;
}
