// The rules of STYLE elements: colours and font sizes by tag, class and id.
#pragma once

#include <vector>

#include "content/htmllexer.h"
#include "core/tblock.h"

inline constexpr uint32_t ssfMulti = 1;   // the selector had a combinator
inline constexpr uint32_t ssfPseudo = 2;  // or a pseudo-class

// One rule for one selector. Colours and sizes: -1 not set; bgColor -2 a background image.
struct TSTYLEITEM {
  explicit TSTYLEITEM(TBLOCK selector);
  void setSelector(TBLOCK part);

  THTMLTAG tag = htUnknown;  // htUnknown: any
  TBLOCK className, id;
  int32_t color = -1, bgColor = -1;
  int16_t fontSize = -1;
  uint32_t flags = 0;
};

using TSTYLEITEMVECT = std::vector<TSTYLEITEM>;
