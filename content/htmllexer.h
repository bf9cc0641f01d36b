// The HTML lexer: cuts a body into text runs, tags, comments and swallowed elements, and decodes them.
//
//   HtmlCursor cursor(body);
//   for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item)) ...
#pragma once

#include <cstdint>

#include "content/htmlentity.h"
#include "core/block.h"
#include "core/charset.h"
#include "core/tblock.h"

// Index into TagInfos; htUnknown for a name that isn't there.
using THTMLTAG = int32_t;

enum TagInfoFlag : uint32_t {
  tiClosed = 1,     // the element has a closing tag
  tiSpace = 2,      // separates words
  tiLineBreak = 4,  // breaks the line
  tiNewLine = 8,    // starts a new line
};

struct TAGINFO {
  const char* name;     // upper case
  uint32_t flags;       // TagInfoFlag
  const char* pattern;  // its code in tag patterns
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
  htStrong = 13,
  htBody = 14,
  htHtml = 15,
  htHead = 16,
  htMeta = 17,
  htLi = 18,
  htTbody = 19,
  htTitle = 21,
  htInput = 24,
  htStyle = 26,
  htOption = 27,
  htHr = 28,
  htLink = 32,
  htArea = 35,
  htForm = 38,
  htParam = 39,
  htPre = 40,
  htScript = 45,
  htTh = 47,
  htMap = 48,
  htSelect = 49,
  htBase = 50,
  htEmbed = 53,
  htObject = 54,
  htIframe = 63,
  htNoscript = 66,
  htComment = 68,
  htXml = 77,
  htText = 116,
  htImage = 117,
  htUnknown = 118
};

enum HtmlItemKind : uint32_t {
  hikText = 0,
  hikOpen = 1,
  hikClose = 2,
  hikComment = 3,  // also a declaration or a whole COMMENT element
  hikTitle = 4,    // 4 to 8: whole elements, from the open tag through the close tag
  hikScript = 5,
  hikStyle = 6,
  hikXml = 7,
  hikNoscript = 8,
  hikEnd = 11,
};

inline constexpr uint32_t hifAllowLeadingSpace = 1;  // the text before ended on a visible character
inline constexpr uint32_t hifNewLine = 2;
inline constexpr uint32_t hifWhite = 4;  // decoded text of blanks only
inline constexpr uint32_t hifWhiteSpace = 8;

struct THITEM {
  TBLOCK text;
  int32_t offset = -1;  // of the text in the decode buffer, -1 while it lies in the source
  uint32_t flags = 0;
  uint32_t kind = hikEnd;
  THTMLTAG tag = htUnknown;
};

// The unread rest of a body. It remembers what it has looked for in vain, so that a hostile body isn't
// searched again at every tag.
struct HtmlCursor : TBLOCK {
  explicit HtmlCursor(TBLOCK text) : TBLOCK(text) {}

  bool noCommentEnd = false;           // there is no "-->" ahead
  uint32_t noCloseTag = 0;             // nor a close tag of these elements
  const uint8_t* lastClose = nullptr;  // the last "</", once it is known
  const uint8_t* nameStop = nullptr;   // the next byte that ends a tag name, or ':'
};

void ClearHtmlItem(THITEM& item, uint32_t flags);
// False (kind hikEnd) at the end of the text.
bool GetFirstHtmlItem(HtmlCursor& cursor, THITEM& item);
bool GetNextHtmlItem(HtmlCursor& cursor, THITEM& item);
// Reads a tag, comment or whole element at '<'; leaves kind hikEnd, cursor unchanged, when there is none. To
// learn only which tag begins there, give it the first 64 bytes.
void ParseTagItem(HtmlCursor& cursor, THITEM& item);
uint32_t HtmlItemCount(TBLOCK text, const THITEM& pattern);

// Decode an item in place, or into `decoded` where the result is longer.
void DecodeText(THITEM& item, TCharset& charset, bool keepLines, BLOCK& decoded);
void DecodeTag(THITEM& item, TCharset& charset, bool keepLines, BLOCK& decoded);
// Decodes references, collapses blanks and drops control bytes in place; the shortened view.
TBLOCK DecodeBlockEntities(TBLOCK text);
