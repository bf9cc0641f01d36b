// Style texts ("color:red;font-size:12px"), and what they and tags say about how text is shown.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "content/htmlcolor.h"
#include "content/htmltags.h"
#include "content/look.h"
#include "core/wblock.h"

// The unread declarations of a style text. It remembers that no comment ends ahead, so that none is looked
// for twice.
struct StyleCursor : TBLOCK {
  explicit StyleCursor(TBLOCK style) : TBLOCK(style) {}
  bool noCommentEnd = false;
};

// Reads a declaration; false when it has no name. The text is read when the cursor is empty.
bool GetFirstStyleProp(StyleCursor& style, TBLOCK& name, TBLOCK& value);
bool GetNextStyleProp(StyleCursor& style, TBLOCK& name, TBLOCK& value);

// Whether browsers know a declaration, as far as it says how text is shown.
bool IsStyleValue(TBLOCK name, TBLOCK value);

// Cuts off what stands before one of some bytes; none counts in quotes, in brackets or behind a backslash.
TBLOCK CutStyleText(TBLOCK& text, std::string_view stops);

// Writes escaped letters and digits of names as themselves, in place: "d\69splay".
WBLOCK WithoutEscapes(WBLOCK style);

// Overwrites the comments of a style text with blanks.
void BlankComments(WBLOCK style);

// What decides whether text can be seen, and where words end: kProperties (htmlstyle.cpp) tells which
// property of a style says it, SetLook (taglook.cpp) what follows for the text. Of a property that only may
// hide text the name is enough, in styledoubts.cpp.
enum StyleProp : uint8_t {
  spColor,
  spBackground,
  spImage,     // 1: an image or something unknown lies before the background colour
  spFontSize,  // in points; below 0: hundredths of the size around it
  spDisplay,   // of StyleDisplay
  spInvisible,
  spOpacity,  // in thousandths
  spHeight,   // this and what follows in points
  spMaxHeight,
  spMinHeight,
  spWidth,
  spMaxWidth,
  spMinWidth,
  spPaddingLeft,
  spPaddingRight,
  spPaddingBottom,
  spLeft,
  spTop,
  spRight,
  spBottom,
  spMarginLeft,
  spMarginRight,
  spMarginTop,
  spMarginBottom,
  spIndent,
  spMovedOff,     // by a transformation
  spClipped,      // up to nothing
  spCuts,         // what is larger than the box isn't shown
  spPosition,     // 0 where the text has it, 1 moved, 2 out of it
  spFloat,        // at a side of the text
  spRightToLeft,  // of the text around
  spOverride,     // of the letters, too
  spLetterGap,    // 1 when letters can't be read for it; so the next two, for words and lines
  spWordGap,
  spLineGap,
  spNoWrap,    // lines don't end where a window does
  spOwnLines,  // but where they do in the source
  spCount
};
enum StyleDisplay : int32_t { sdNone, sdInline, sdInlineBlock, sdInlineTable, sdCell, sdBlock, sdTable };

// Ranks of declarations: the highest one counts, the last of equals.
inline constexpr uint32_t kImportantStyle = 1u << 31;
inline constexpr uint32_t kInlineStyle = 1u << 30;

// The value of a declaration that leaves a property as it is without one, and of one that may do anything.
inline constexpr int32_t kNoValue = INT32_MIN, kAnyValue = INT32_MIN + 1;

// A box up to this size, in points, hardly shows anything. One of unknown size may be such a box.
inline constexpr int32_t kSmallBox = 8;
// So far, in points, text may be moved and is still seen.
inline constexpr int32_t kNearby = 20;
// What lies behind such a gap may lie off the page.
inline constexpr int32_t kFarAway = 500;

class Style {
 public:
  void set(StyleProp prop, int32_t value, uint32_t rank);
  void add(const Style& other, uint32_t rank = 0);  // which its own ones have to be added to
  // Reads a style text, which is rewritten. Old pages may leave out units and the sign before a colour.
  void read(WBLOCK declarations, uint32_t rank, bool isOldPage = false);

  // Keeps only what the declarations may do, if they hold at all.
  void makeDoubtful();

  bool empty() const { return !set_ && !doubts; }
  bool has(StyleProp prop) const { return set_ >> prop & 1 && values_[prop] != kNoValue; }
  int32_t get(StyleProp prop, int32_t otherwise) const { return has(prop) ? values_[prop] : otherwise; }
  TBLOCK imageUrl;     // of the background
  TBLOCK content;      // that is shown before or behind the element
  uint8_t doubts = 0;  // of LookDoubt: what declarations may do that aren't understood

 private:
  void declare(TBLOCK name, TBLOCK value, uint32_t rank, bool isOldPage);
  void declareOther(TBLOCK name, TBLOCK value);
  void declareBackground(TBLOCK value, uint32_t rank, bool isWhole);  // or the image alone

  uint64_t set_ = 0;  // a bit for each property
  std::array<int32_t, spCount> values_;
  std::array<uint32_t, spCount> ranks_;
};

// The style attributes of a body that were read last, since many elements share theirs.
class KnownStyles {
 public:
  const Style& get(WBLOCK text, bool isOldPage);  // the text must last

 private:
  struct Entry {
    TBLOCK text;
    Style style;
    bool isOldPage = false;
  };
  std::array<Entry, 128> entries_;
};

// Points of the sizes 1 to 7, or of "+1" and the like; `size` stays when the text is none.
void ParseHtmlFontSize(TBLOCK text, int16_t& size);
