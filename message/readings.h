// What mail programs show of a message besides its main text.
#pragma once

#include "message/tqxmsg.h"

// Whether a reading has words that the main text lacks. Alternatives of honest mail say the same.
bool saysMore(const TQXMSG& message, const ShownTexts& reading);
