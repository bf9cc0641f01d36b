// The table of HTML tags.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/tblock.h"

// Index into TagInfos; htUnknown for a name that isn't there.
using THTMLTAG = int32_t;

enum TagInfoFlag : uint32_t {
  tiClosed = 1,       // the element has a closing tag
  tiSpace = 2,        // separates words
  tiLineBreak = 4,    // breaks the line
  tiNewLine = 8,      // starts a new line
  tiEmpty = 16,       // nothing can stand in it
  tiFormat = 32,      // formats text; goes on behind the end of the element that it stands in
  tiTable = 64,       // a part of a table
  tiScope = 128,      // what is open around it can't be closed in it
  tiUnseen = 256,     // what stands in it isn't shown
  tiPlain = 512,      // its layout hinders no close tag
  tiForeign = 1024,   // an element of SVG or MathML
  tiShut = 2048,      // isn't shown without the attribute "open",
  tiHeading = 4096,   // except for such an element in it
  tiDoubtful = 8192,  // some programs show its text, others don't, or elsewhere
};
inline constexpr uint32_t tiLayout = tiSpace | tiLineBreak | tiNewLine;

struct TAGINFO {
  std::string_view name;     // upper case
  uint32_t flags;            // TagInfoFlag
  std::string_view pattern;  // its code in tag patterns
};

inline constexpr uint32_t kTagCount = 119;
extern const TAGINFO TagInfos[kTagCount];

// Tags that the interpreter acts on.
enum : THTMLTAG {
  htFont = 0,
  htBr = 1,
  htP = 2,
  htTd = 3,
  htDiv = 4,
  htSpan = 5,
  htA = 7,
  htTr = 8,
  htImg = 9,
  htTable = 11,
  htPrefixed = 12,  // any name with ':'
  htStrong = 13,
  htBody = 14,
  htHtml = 15,
  htHead = 16,
  htMeta = 17,
  htLi = 18,
  htTbody = 19,
  htTitle = 21,
  htSmall = 23,
  htInput = 24,
  htStyle = 26,
  htOption = 27,
  htHr = 28,
  htH4 = 29,
  htUl = 30,
  htLink = 32,
  htArea = 35,
  htForm = 38,
  htParam = 39,
  htPre = 40,
  htDd = 41,
  htH2 = 42,
  htDt = 43,
  htH1 = 44,
  htScript = 45,
  htH3 = 46,
  htTh = 47,
  htMap = 48,
  htSelect = 49,
  htBase = 50,
  htCol = 51,
  htOl = 52,
  htEmbed = 53,
  htObject = 54,
  htExtension = 56,  // any name that begins with "x-"
  htH5 = 59,
  htNobr = 62,
  htIframe = 63,
  htNoembed = 64,
  htTextarea = 65,
  htH6 = 67,
  htPlaintext = 78,
  htNoframes = 83,
  htXmp = 89,
  htCf = 94,  // any name that begins with "cf"
  htThead = 95,
  htTfoot = 96,
  htBdo = 101,
  htButton = 102,
  htColgroup = 103,
  htOptgroup = 109,
  htText = 116,
  htImage = 117,
  htUnknown = 118
};

// The tag of that name, or htUnknown.
THTMLTAG FindHtmlTag(TBLOCK name);
// Flags of elements that came later than the table, such as ARTICLE: their tag is htUnknown. 0 for a name
// that browsers don't know.
uint32_t NewTagFlags(TBLOCK name);
