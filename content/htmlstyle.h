// Style texts ("color:red;font-size:12px") and the colours and font sizes that they and tags give.
//
// A font size is in points, 0 when the text isn't displayed. Functions that have nothing to say leave what
// they were given.
#pragma once

#include <cstdint>
#include <optional>

#include "content/htmlcolor.h"
#include "core/tblock.h"

// The unread declarations of a style text. It remembers that no comment ends ahead, so that none is looked
// for twice.
struct StyleCursor : TBLOCK {
  explicit StyleCursor(TBLOCK style) : TBLOCK(style) {}
  bool noCommentEnd = false;
};

// Reads a declaration; false when it has no name. The text is read when the cursor is empty.
bool GetFirstStyleProp(StyleCursor& style, TBLOCK& name, TBLOCK& value);
bool GetNextStyleProp(StyleCursor& style, TBLOCK& name, TBLOCK& value);
// The value of the first declaration of that name; false, value empty, without one.
bool GetStyleProp(TBLOCK style, const char* name, TBLOCK& value);
bool GetInlineStyleProp(TBLOCK tag, const char* name, TBLOCK& value);

// The declarations that decide whether text can be seen. Whoever asks for several values of one style text
// reads it once by making this first.
struct StyleProps {
  StyleProps(TBLOCK style);
  std::optional<TBLOCK> color, background, backgroundColor, backgroundImage, display, fontSize;
};
bool GetStyleColor(const StyleProps& style, int32_t& color);
void GetStyleBackgroundColor(const StyleProps& style, int32_t& color, TBLOCK& url);
void GetStyleFontSize(const StyleProps& style, int16_t& size);

// The same from the attributes of a tag.
void GetTagColor(TBLOCK tag, int32_t& color);
void GetTagBackgroundColor(TBLOCK tag, int32_t& color, TBLOCK& url);
void GetTagFontSize(TBLOCK tag, const char* attribute, int16_t& size);

void ParseHtmlFontSize(TBLOCK text, int16_t& size);
