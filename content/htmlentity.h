// Character references of HTML.
#pragma once

#include <cstdint>

#include "core/tblock.h"

// The code point of the character reference at '&', cursor moved behind it; '&' and one byte when it is none,
// 0 when the cursor is empty. Of two characters the first. In text, some names need no ";", also before
// letters.
uint32_t DecodeEntity(TBLOCK& cursor, bool isAttribute = true);
