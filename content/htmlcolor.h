// Colours of HTML: 0xRRGGBB, -1 for none and -2 for a background image.
#pragma once

#include <cstdint>

#include "core/tblock.h"

// The colour that is written like "#FF0000", "rgb(255,0,0)" or "red", or -1.
int32_t ParseHtmlColor(TBLOCK text);
// Whether text of that colour is hard to see on that background.
bool ColorCompare(int32_t color, int32_t background);
