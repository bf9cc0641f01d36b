// The colours and font sizes that tags give the text in them, and the nesting of tables.
#include "content/htmlcontext.h"
#include "content/htmlstyle.h"
#include "content/tagparams.h"

namespace {

constexpr size_t kMaxTableTags = 2048;

int16_t headingSize(THTMLTAG tag) {
  switch (tag) {
    case htH1:
      return 36;
    case htH2:
      return 24;
    case htH3:
      return 18;
    case htH4:
      return 16;
    case htH5:
      return 12;
    case htH6:
      return 10;
  }
  return -1;
}

int tableTagLevel(THTMLTAG tag) {
  switch (tag) {
    case htTable:
      return 0;
    case htTbody:
      return 1;
    case htTr:
      return 2;
    case htTd:
    case htTh:
      return 3;
  }
  return -1;
}

}  // namespace

void THTMLCONTEXT::pushTag(const THITEM& tag, uint32_t attributes) {
  TAGSTATE state{tag.tag, -1, -1, headingSize(tag.tag)};
  if (tag.tag == htA) state.color = linkColor;
  if (tag.tag == htBody || tag.tag == htTd) state.color = textColor;
  if (state.fontSize == -1) state.fontSize = fontSize;

  // What comes later wins.
  TBLOCK imageUrl, inlineStyle;
  if (attributes & tlBackground) GetTagBackgroundColor(tag.text, state.bgColor, imageUrl);
  getStyleValues(tag, state.color, state.bgColor, state.fontSize);
  if (attributes & tlColor) GetTagColor(tag.text, state.color);
  if (GetTagParamValue(tag, "style", inlineStyle)) {
    const StyleProps style(inlineStyle);
    GetStyleColor(style, state.color);
    GetStyleBackgroundColor(style, state.bgColor, imageUrl);
    GetStyleFontSize(style, state.fontSize);
  }
  if (attributes & tlSize) GetTagFontSize(tag.text, "size", state.fontSize);

  if (state.bgColor == -2 && IsAbsoluteUrl(imageUrl)) {
    TBLOCK alt;
    if (GetTagParamValue(tag, "alt", alt)) titles.append(alt);
    images.add(imageUrl, {}, alt);
    ++imageCount;
  }
  tagStack.push(state);
  if (state.color != -1) color = state.color;
  if (state.bgColor != -1) bgColor = state.bgColor;
  if (state.fontSize != -1) fontSize = state.fontSize;
  setFlag(hcfInvisibleChars, ColorCompare(color, bgColor) || fontSize == 0);
}

void THTMLCONTEXT::popTag(THTMLTAG tag) {
  if (const auto closed = tagStack.pop(tag)) {
    if (closed->color != -1) color = tagStack.color();
    if (closed->bgColor != -1) bgColor = tagStack.bgColor();
    fontSize = tagStack.fontSize();
  }
  setFlag(hcfInvisibleChars, ColorCompare(color, bgColor));
}

void THTMLCONTEXT::pushTableItem(const THITEM& tag) {
  const int level = tableTagLevel(tag.tag);
  if (tableTags.empty() ? level != 0 : level < 0) return;
  const bool isNested = level == 0 && !tableTags.empty() && tableTagLevel(tableTags.back()) == 3;
  if (!isNested) popTableUntil(level);
  if (tableTags.size() >= kMaxTableTags) return;
  tableTags.push_back(tag.tag);
  pushTag(tag, tlBackground);
  tableDepth += tag.tag == htTable;
}

void THTMLCONTEXT::popTableItem(const THITEM& tag) {
  popTableUntil(tableTagLevel(tag.tag));
}

// Closes what is open inside the newest element of a level, and that element.
void THTMLCONTEXT::popTableUntil(int level) {
  while (level >= 0 && !tableTags.empty()) {
    const int newest = tableTagLevel(tableTags.back());
    if (newest < level) return;
    popTableTag();
    if (newest == level) return;
  }
}

void THTMLCONTEXT::popTableTag() {
  const THTMLTAG tag = tableTags.back();
  tableTags.pop_back();
  popTag(tag);
  tableDepth -= tag == htTable;
}
