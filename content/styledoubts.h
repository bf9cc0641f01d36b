// What declarations may do to text that Style doesn't read.
#pragma once

#include <cstdint>

#include "core/tblock.h"

// Of LookDoubt: none for what can't hide text, however it is combined, and for names that no browser knows.
uint8_t DoubtsOfStyle(TBLOCK name, TBLOCK value);
// "transform" for "-webkit-transform".
TBLOCK WithoutVendor(TBLOCK name);
