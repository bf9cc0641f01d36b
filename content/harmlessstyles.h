// Declarations of style texts that can't hide text, however they are combined.
#pragma once

#include "core/tblock.h"

// Of a name that Style doesn't read. What isn't listed here may do anything.
bool IsHarmlessStyle(TBLOCK name, TBLOCK value);
