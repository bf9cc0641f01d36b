// Whether a message is written in a script, in its text or its Subject. What belongs to a letter in Latin
// doesn't count.
#pragma once

#include "message/tqxmsg.h"

bool hasZone(const TQXMSG& message, CharZone zone);
