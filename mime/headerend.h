// Where the header of a part ends, and which of its lines are fields.
#pragma once

#include "core/tblock.h"

bool IsHeaderField(TBLOCK line);

// The header that a part begins with, through its empty line. Without one it ends with its last field.
// `bodyLines`: lines of it that look like a multipart's body.
TBLOCK HeaderOf(TBLOCK part, int& bodyLines);
