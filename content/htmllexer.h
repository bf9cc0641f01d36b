// The HTML lexer: cuts a body into text runs, tags, comments and swallowed elements, and decodes them.
//
//   HtmlCursor cursor(body);
//   for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item)) ...
#pragma once

#include <cstdint>

#include "content/htmltags.h"
#include "core/charset.h"
#include "core/tblock.h"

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
inline constexpr uint32_t hifHidden = 16;  // text of a selection list

struct THITEM {
  TBLOCK text;
  uint32_t flags = 0;
  uint32_t kind = hikEnd;
  THTMLTAG tag = htUnknown;
  uint32_t nameEnds = ~0u;  // letters by which attribute names may end (NoteTagParams)
};

// The unread rest of a body. It remembers what it has looked for in vain, so that a hostile body isn't
// searched again at every tag.
struct HtmlCursor : TBLOCK {
  explicit HtmlCursor(TBLOCK text) : TBLOCK(text), lastEnd(text.rightTrimmed().end()) {}

  const uint8_t* lastEnd;              // of the text without the blanks behind it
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

// Decode an item in place, which never makes it longer. A tag's values are decoded where they stand in
// quotes.
void DecodeText(THITEM& item, TCharset& charset, bool keepLines);
void DecodeTag(THITEM& item, TCharset& charset, bool keepLines);
// Decodes references, collapses blanks and drops control bytes in place; the shortened view.
TBLOCK DecodeBlockEntities(TBLOCK text);
