#include "content/look.h"

#include <algorithm>

namespace {

constexpr int kSmallestFont = 2;      // that can be seen
constexpr int kIllegibleFont = 4;     // up to this size few read it
constexpr int16_t kTransparent = 50;  // an opacity, in thousandths
constexpr int16_t kFaint = 400;       // likewise: perhaps nobody reads it
constexpr uint8_t kMostTurns = 60;
constexpr uint8_t kMostDoubtful = 255;

}  // namespace

bool Look::isSeen() const {
  return hasBox() && fontSize >= kSmallestFont && opacity >= kTransparent && !ColorCompare(color, bgColor);
}

bool Look::isSure(uint32_t textEnd) const {
  if (!isSeen()) return !(doubts & ldShows);
  return !(doubts & ldHides) && !(strains & (lsLetters | lsWords | lsLines)) && fontSize > kIllegibleFont &&
         opacity >= kFaint && textEnd <= room && !IsNearColor(color, plainColor);
}

Look LookChange::in(const Look& outer) const {
  Look look = outer;
  if (color != kSameColor) look.color = color;
  if (bgColor != kSameColor) look.plainColor = MixColors(bgColor, outer.plainColor);
  if (hasImage)
    look.bgColor = kImageColor;
  else if (bgColor != kSameColor)
    look.bgColor = MixColors(bgColor, outer.bgColor);
  look.fontSize = fontSize;
  if (fontSize < 0)
    look.fontSize = static_cast<int16_t>(std::min((outer.fontSize * -fontSize + 50) / 100, kLargestFont));
  look.opacity = static_cast<int16_t>(outer.opacity * opacity / 1000);
  look.room = std::min(outer.room, room);
  look.strains = static_cast<uint8_t>((outer.strains & ~setStrains) | strains);
  if (isBlock && look.strains & lsInnerLines) look.strains |= lsLines;
  look.isGone |= isGone;
  look.isCutOff |= isCutOff;
  // In a box that is surely not there nothing is seen, whatever else is said.
  const bool isSurelyGone = (outer.isGone && !(outer.doubts & ldShows)) || (isGone && !(doubts & ldDisplay));
  look.doubts = isSurelyGone ? 0 : outer.doubts | doubts;
  if (doubts && look.doubtful < kMostDoubtful) ++look.doubtful;
  if (isInvisible >= 0) look.isInvisible = isInvisible;
  if (isRightToLeft >= 0) look.isRightToLeft = isRightToLeft;
  // Letters run from left to right but where an element overrides that for the text in it; in a block the
  // text begins anew.
  if (isBlock) look.turns = 0;
  if (overridesDirection && look.isRightToLeft != (look.turns & 1) && look.turns < kMostTurns) ++look.turns;
  return look;
}
