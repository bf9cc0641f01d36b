// Colours of HTML: 0xRRGGBB, -1 for none and -2 for a background image. Above the red stands how transparent
// they are, in hundredths.
#pragma once

#include <cstdint>

#include "core/tblock.h"

inline constexpr int32_t kSameColor = -3;  // as around the element
inline constexpr int32_t kImageColor = -2;
inline constexpr int32_t kClearColor = 100 << 24;

// The colour of an attribute like "#FF0000" or "red". Browsers make some colour of nearly any text; -1 for
// none.
int32_t ParseHtmlColor(TBLOCK text);
// The colour of a style text, "rgb(255,0,0)" as well; -1 for none.
int32_t ParseCssColor(TBLOCK text);
// What is seen of a colour before another one.
int32_t MixColors(int32_t color, int32_t behind);
// Whether text of that colour is hard to see on that background.
bool ColorCompare(int32_t color, int32_t background);
// Whether it may be hard to see there: many a reader passes over it.
bool IsNearColor(int32_t color, int32_t background);
