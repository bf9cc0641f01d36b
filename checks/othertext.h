// Texts that other mail programs show of a message in place of the main one.
#pragma once

#include "message/tqxmsg.h"

// Whether such a text could make a message spam that isn't: a quick look that spares judging most of them. Of
// files and letters it only asks whether they say more.
bool mayCondemn(const TQXMSG& message, const Evidence& evidence, const ShownTexts& reading);
