// Checks that don't exist yet: each answers as if it had found nothing. Whoever builds one deletes it here.
#include "checks/checks.h"

void checkVirus(const TQXMSG&, Evidence&) {}

void checkAttach(const TQXMSG&, Evidence&) {}
