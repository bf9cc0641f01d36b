// Messages that mail programs read in different ways.
#pragma once

#include "core/str.h"

class BLOCKMSG;

// Writes a message so that what only other programs read in it is read by all. False when there is no more.
bool WriteOtherSource(const BLOCKMSG& message, STR& out);
