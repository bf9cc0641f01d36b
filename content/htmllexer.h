// The HTML lexer: cuts a body into text runs, tags, comments and swallowed elements, and decodes them.
//
//   HtmlCursor cursor(body);
//   for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item)) ...
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "content/htmltags.h"
#include "core/charset.h"
#include "core/tblock.h"

enum HtmlItemKind : uint32_t {
  hikText = 0,
  hikOpen = 1,
  hikClose = 2,
  hikComment = 3,  // also a declaration
  hikTitle = 4,    // 4 to 6: whole elements, from the open tag through the close tag
  hikScript = 5,
  hikStyle = 6,
  hikEnd = 11,
};

inline constexpr uint32_t hifAllowLeadingSpace = 1;  // the text before ended on a visible character
inline constexpr uint32_t hifNewLine = 2;
inline constexpr uint32_t hifWhite = 4;  // decoded text of blanks only
inline constexpr uint32_t hifWhiteSpace = 8;
inline constexpr uint32_t hifHidden = 16;      // text of a selection list
inline constexpr uint32_t hifTurned = 32;      // decoded text with marks of direction
inline constexpr uint32_t hifForeign = 64;     // a tag of SVG or MathML
inline constexpr uint32_t hifClosed = 128;     // such a tag that closes itself
inline constexpr uint32_t hifLongLine = 256;   // text with a line, as it was written, longer than this:
inline constexpr uint32_t kLongestLine = 250;  // letters that a window shows side by side

// An attribute of a tag; views into its text. The value stands without its quotes.
struct TagParam {
  TBLOCK name, value;
};

struct THITEM {
  TBLOCK text;
  uint32_t flags = 0;
  uint32_t kind = hikEnd;
  THTMLTAG tag = htUnknown;
  uint32_t paramMarks = 0;     // of the names of `params`
  std::span<TagParam> params;  // of an open tag; they last until the cursor reads the next item

  // A bit for the first letter and the length of a name: it tells that most names asked for aren't there.
  static constexpr uint32_t markOf(uint8_t first, size_t length) {
    return uint32_t{1} << (((first | 0x20u) + 5 * length) & 31);
  }
  void setParams(std::span<TagParam> all) {
    params = all;
    paramMarks = 0;
    for (const TagParam& param : all)
      if (!param.name.empty()) paramMarks |= markOf(param.name.front(), param.name.len);
  }
};

// Reads the attributes of a tag one by one, as browsers do.
class TagParamReader {
 public:
  explicit TagParamReader(TBLOCK tag);          // from its '<' on
  bool next(TagParam& param);                   // false behind the last one
  const uint8_t* place() const { return at_; }  // then: behind the tag's '>', or the end of the text

  TBLOCK name;  // of the tag

 private:
  const uint8_t *at_, *end_;
};

// The unread rest of a body.
struct HtmlCursor : TBLOCK {
  explicit HtmlCursor(TBLOCK text) : TBLOCK(text), rawEnd(text.begin()) {}

  std::vector<TagParam> params;  // of all tags read, in their order
  const uint8_t* rawEnd;         // up to here there is only text, whatever it looks like
  // Open elements of these kinds, in which tags begin anywhere.
  uint32_t svgs = 0, maths = 0;
};

void ClearHtmlItem(THITEM& item, uint32_t flags);
// False (kind hikEnd) at the end of the text.
bool GetFirstHtmlItem(HtmlCursor& cursor, THITEM& item);
bool GetNextHtmlItem(HtmlCursor& cursor, THITEM& item);
// The tag that begins at the '<' of a text, open or closed; htUnknown when there is none.
THTMLTAG HtmlTagAt(TBLOCK text);
uint32_t HtmlItemCount(TBLOCK text, const THITEM& pattern);  // for other programs

// Decode an item of a body in place, which never makes it longer. A tag's values are decoded where they stand
// in quotes. hasMarks: marks of direction were converted with the body.
void DecodeText(WBLOCK body, THITEM& item, TCharset& charset, bool keepLines, bool hasMarks = false);
void DecodeTag(WBLOCK body, THITEM& item, TCharset& charset, bool keepLines);
// Decodes references, collapses blanks and drops control bytes in place; the shortened view.
WBLOCK DecodeBlockEntities(WBLOCK text);
