// The filters: checks with names. A rule section "No-" + name undoes what a filter scored when it holds for
// the message, a section "Only-" + name when it exists and doesn't hold.
#pragma once

#include "message/tqxmsg.h"

// Each ends as soon as the score does.
void checkHeaderFilters(const TQXMSG& message, Evidence& evidence);  // those that need the header only
void checkBlack(const TQXMSG& message, Evidence& evidence);          // those of spam
void checkWhite(const TQXMSG& message, Evidence& evidence);
// The lists of the configuration, as a filter.
void checkClientLists(const TQXMSG& message, Evidence& evidence);
