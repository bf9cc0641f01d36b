// The parts of the check of Message-IDs.
#pragma once

#include "message/tqxmsg.h"

// Ids whose clock, counter or address isn't the sender's (clockid.cpp).
void checkClockOfId(const TQXMSG& message, Evidence& evidence);
// The recipient's address, hidden in the id (recipientid.cpp).
void checkRecipientInId(const TQXMSG& message, Evidence& evidence);
