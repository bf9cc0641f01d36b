// The road from a loaded message to its verdict.
#pragma once

#include "message/tqxmsg.h"

// Judges a message as message.scan asks; its evidence is the verdict. The lists are those that the host gives
// with it, `mailbox` (or null) the recipient whose own lists count.
void checkMessage(TQXMSG& message, TBLOCK firstList = {}, TBLOCK secondList = {},
                  const char* mailbox = nullptr);
// The part of it that looks for spam in a parsed message.
void checkSpam(const TQXMSG& message, Evidence& evidence);
