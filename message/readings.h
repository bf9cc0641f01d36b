// What mail programs show of a message besides its main text.
#pragma once

#include "message/tqxmsg.h"

// Whether a reading says more than the main text, which honest alternatives repeat in nearly the same words.
bool saysMore(const TQXMSG& message, const ShownTexts& reading);
