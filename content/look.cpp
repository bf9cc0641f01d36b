#include "content/look.h"

#include <algorithm>

namespace {

constexpr int kSmallestFont = 2;  // that can be seen
constexpr int kLargestFont = 72;
constexpr uint8_t kMostTurns = 60;

}  // namespace

bool Look::isSeen() const {
  return hasBox() && fontSize >= kSmallestFont && !ColorCompare(color, bgColor);
}

Look LookChange::in(const Look& outer) const {
  Look look = outer;
  if (color != kSameColor) look.color = color;
  if (bgColor != kSameColor) look.bgColor = MixColors(bgColor, outer.bgColor);
  look.fontSize = fontSize;
  if (fontSize < 0)
    look.fontSize = static_cast<int16_t>(std::min((outer.fontSize * -fontSize + 50) / 100, kLargestFont));
  look.isGone |= isGone;
  look.isCutOff |= isCutOff;
  if (isInvisible >= 0) look.isInvisible = isInvisible;
  if (isRightToLeft >= 0) look.isRightToLeft = isRightToLeft;
  // Letters run from left to right but where an element overrides that for the text in it; in a block the
  // text begins anew.
  if (isBlock) look.turns = 0;
  if (overridesDirection && look.isRightToLeft != (look.turns & 1) && look.turns < kMostTurns) ++look.turns;
  return look;
}
