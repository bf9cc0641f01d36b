#include "content/htmllexer.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "content/htmlentity.h"
#include "content/tagplaces.h"
#include "core/byteset.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

// Elements whose content is no text, and what they become.
struct Swallowed {
  THTMLTAG tag;
  HtmlItemKind kind;
};
constexpr Swallowed kSwallowed[] = {{htTitle, hikTitle},       {htStyle, hikStyle},     {htScript, hikScript},
                                    {htNoscript, hikNoscript}, {htComment, hikComment}, {htXml, hikXml}};

const Swallowed* findSwallowed(THTMLTAG tag) {
  const auto* const found = std::ranges::find(kSwallowed, tag, &Swallowed::tag);
  return found == std::end(kSwallowed) ? nullptr : found;
}

constexpr uint32_t nameStops = extBitColon | extBitGreater | extBitSlash | extBitWhiteSpace;

// The first byte that ends the tag name at p, or the ':' in it.
const uint8_t* findNameStop(const uint8_t* p, const uint8_t* end) {
  return std::find_if(p, end, [](uint8_t c) { return ExtBitChars[c] & nameStops; });
}

// The tag whose name runs up to stop.
THTMLTAG identify(const uint8_t* name, const uint8_t* stop, const uint8_t* end) {
  if (stop != end && *stop == ':') return htPrefixed;
  const TBLOCK text = TBLOCK::between(name, stop);
  if (text.len >= 2) {
    const uint8_t first = TBLOCK::LowerConvTable[text[0]], second = TBLOCK::LowerConvTable[text[1]];
    if (first == 'x' && second == '-') return htExtension;
    if (first == 'c' && second == 'f') return htCf;
  }
  return FindHtmlTag(text);
}

bool isCloseTag(const uint8_t* p, const uint8_t* end) {
  return end - p > 1 && p[1] == '/';
}

void noteLineBreak(THITEM& item, THTMLTAG tag) {
  if (TagInfos[tag].flags & (tiLineBreak | tiNewLine))
    item.flags = (item.flags | hifNewLine) & ~hifAllowLeadingSpace;
}

void IdentifyTagItem(THITEM& item, TBLOCK text) {
  text = text.rightTrimmed();
  const bool close = isCloseTag(text.begin(), text.end());
  const uint8_t* const name = text.begin() + (close ? 2 : 1);
  item.text = text;
  item.kind = close ? hikClose : hikOpen;
  item.tag = identify(name, findNameStop(name, text.end()), text.end());
  if (!close) noteLineBreak(item, item.tag);
}

// The tag that begins at a '<' inside another tag and may end it.
THTMLTAG identifyInner(HtmlCursor& cursor, const uint8_t* p, THITEM& item) {
  const uint8_t* const end = cursor.lastEnd;
  const bool close = isCloseTag(p, end);
  const uint8_t* const name = p + (close ? 2 : 1);
  if (name == end) return htUnknown;
  if (!cursor.nameStop || cursor.nameStop < name) cursor.nameStop = findNameStop(name, end);
  const THTMLTAG tag = identify(name, cursor.nameStop, end);
  if (findSwallowed(tag)) return htUnknown;  // or it would hide what follows
  if (!close) noteLineBreak(item, tag);
  return tag;
}

// The quote that closes the value in which p stands; null when the next one seems to open another value, as
// when a quote was forgotten.
const uint8_t* findCloseQuote(const uint8_t* p, const uint8_t* end, uint8_t quote) {
  const auto* const next = static_cast<const uint8_t*>(std::memchr(p, quote, static_cast<size_t>(end - p)));
  return next && next[-1] != '=' ? next : nullptr;
}

// The end of the tag at the cursor: behind its '>', or before a known tag that begins inside it.
const uint8_t* findTagEnd(HtmlCursor& cursor, THITEM& item) {
  const uint8_t* const end = cursor.end();
  const uint8_t* p = cursor.begin() + 2;
  // Without a name it has no values either.
  const bool hasValues = BitChars[cursor[1] == '/' ? *p : cursor[1]] & bitAlpha;
  constexpr uint32_t marks = extBitLess | extBitGreater | extBitQuote | extBitDoubleQuote;
  TagPlaces places(cursor.begin());
  bool hasQuotes = false;
  for (; p < end; ++p) {
    const uint8_t c = *p;
    if (!(ExtBitChars[c] & marks)) continue;
    if (c == '"' || c == '\'') {
      hasQuotes = true;
      continue;
    }
    const THTMLTAG inner = c == '<' ? identifyInner(cursor, p, item) : htUnknown;
    if (c == '<' && inner == htUnknown) continue;
    const bool quoted = hasQuotes && hasValues && places(p) == TagPlace::quotedValue;
    if (c == '>') {
      if (!quoted) return p + 1;
    } else if (!quoted) {
      return p;
    } else if (inner != htBr) {
      const uint8_t* const close = findCloseQuote(p, end, places.quote());
      if (!close) return p;
      p = close;
    }
  }
  return end;
}

// The end of an element, behind the '>' of its close tag; null without one.
const uint8_t* findElementEnd(TBLOCK rest, TBLOCK name) {
  constexpr ByteSet nameEnd("> \t\r\n\f/"sv);
  for (size_t at; (at = rest.view().find("</")) != std::string_view::npos;) {
    rest.advance(static_cast<uint32_t>(at) + 2);
    const TBLOCK behind = rest.from(name.len);
    if (behind.empty() || !TBLOCK::EqualFolded(rest.first(name.len), name)) continue;
    if (!nameEnd.has(behind.front())) continue;
    const int64_t end = behind.find('>');
    return end < 0 ? nullptr : behind.ptr + end + 1;
  }
  return nullptr;
}

// Lets the open tag of an element without text grow up to its close tag. When there is none, its content is
// read like any other, unless no tag at all is closed ahead.
void swallowElement(HtmlCursor& cursor, THITEM& item) {
  const Swallowed* const element = findSwallowed(item.tag);
  if (!element) return;
  item.kind = element->kind;
  const uint32_t bit = 1u << (element - kSwallowed);
  const uint8_t* end = nullptr;
  if (!(cursor.noCloseTag & bit)) {
    end = findElementEnd(cursor, toBlock(TagInfos[item.tag].name));
    if (!end) {
      cursor.noCloseTag |= bit;
      const size_t last = cursor.view().rfind("</");
      cursor.lastClose = last == std::string_view::npos ? nullptr : cursor.ptr + last;
    }
  }
  if (!end && (!cursor.lastClose || cursor.lastClose < cursor.ptr)) end = cursor.end();
  if (!end) return;
  item.text = TBLOCK::between(item.text.ptr, end);
  cursor.advance(static_cast<uint32_t>(end - cursor.ptr));
}

// Behind the "-->" or "--!>" of the comment that begins a text; npos without one.
size_t findCommentEnd(std::string_view text) {
  constexpr size_t opening = 4;
  for (size_t at = 2; (at = text.find("--", at)) != std::string_view::npos; ++at) {
    const std::string_view behind = text.substr(at + 2, 2);
    if (behind.starts_with('>')) return at + 3;
    if (at >= opening && behind == "!>") return at + 4;
  }
  return std::string_view::npos;
}

// A comment, or a declaration up to its '>'.
TBLOCK cutComment(HtmlCursor& cursor) {
  size_t end = std::string_view::npos;
  if (cursor.len >= 5 && cursor.view().starts_with("<!--") && !cursor.noCommentEnd) {
    end = findCommentEnd(cursor.view());
    cursor.noCommentEnd = end == std::string_view::npos;
  }
  if (end == std::string_view::npos) end = static_cast<size_t>(cursor.find('>') + 1);
  const TBLOCK comment = end ? cursor.first(static_cast<uint32_t>(end)) : cursor;
  cursor.advance(comment.len);
  return comment;
}

void ReadTextItem(HtmlCursor& cursor, THITEM& item) {
  const int64_t end = cursor.find('<', 1);
  item.kind = hikText;
  item.text = end < 0 ? cursor : cursor.first(static_cast<uint32_t>(end));
  if (item.text.back() > ' ')
    item.flags |= hifAllowLeadingSpace;
  else
    item.flags &= ~hifAllowLeadingSpace;
  cursor.advance(item.text.len);
}

// Decodes a run in place: references, blanks and the charset. A reference to `quote` stays as it is written.
// Line ends and TABs stay in addresses, which go on behind them.
TBLOCK DecodeHtmlRun(TBLOCK run, TCharset& charset, bool keepLines, uint8_t quote = 0,
                     bool isAddress = false) {
  uint8_t* out = writable(run.ptr);
  const uint8_t* pending = run.ptr;  // read, but not yet converted and written
  const auto flush = [&](const uint8_t* end) {
    TBLOCK converted = TBLOCK::between(pending, end);
    if (charset.family != csUnknown) charset.decode(converted, converted);
    if (out != converted.ptr) std::memmove(out, converted.ptr, converted.len);
    out += converted.len;
  };

  uint32_t last = 0;  // the last character written
  for (TBLOCK rest = run;;) {
    const TBLOCK plainRun =
        cutBefore(rest, [](uint8_t b) { return b <= ' ' || b == '&' || b == 0xA0 || b == 0xAD; });
    if (!plainRun.empty()) last = plainRun.back();
    if (rest.empty()) break;
    const uint8_t byte = rest.front();
    TBLOCK next = rest;
    uint32_t c = byte;
    if (byte == '&') {
      c = DecodeEntity(next);
      if (quote && c == quote) {
        c = '&';
        next = rest.from(1);
      }
    } else {
      next.advance(1);
    }
    const bool plain = next.ptr == rest.ptr + 1;
    const bool isLineEnd = c == '\r' || c == '\n';
    const bool isKept = isAddress ? isLineEnd || c == '\t' : isLineEnd && keepLines;
    const bool continuesLetter = plain && c > 0x7F && last > 0x7F;  // in a charset of several bytes
    if (!isKept && (c == '\t' || (c == 0xA0 && !continuesLetter) || isLineEnd)) c = ' ';
    const bool dropped = (c == ' ' && last == ' ' && !keepLines) || (c && c < ' ' && !isKept) ||
                         (isNeverSeen(c) && !continuesLetter);
    if (dropped || !plain || c != byte) {
      flush(rest.ptr);
      pending = next.ptr;
      if (!dropped) *out++ = UcToCp1252(c);
    }
    if (!dropped) last = c;
    rest = next;
  }
  flush(run.end());
  return TBLOCK::between(run.ptr, out);
}

}  // namespace

void ClearHtmlItem(THITEM& item, uint32_t flags) {
  item = {};
  item.flags = flags;
}

bool GetFirstHtmlItem(HtmlCursor& cursor, THITEM& item) {
  ClearHtmlItem(item, 0);
  return GetNextHtmlItem(cursor, item);
}

bool GetNextHtmlItem(HtmlCursor& cursor, THITEM& item) {
  ClearHtmlItem(item, item.flags & hifAllowLeadingSpace);
  if (!item.flags)
    while (!cursor.empty() && cursor.front() <= ' ') cursor.advance(1);
  if (cursor.empty()) return false;
  if (cursor.front() == '<') ParseTagItem(cursor, item);
  if (item.kind == hikEnd) ReadTextItem(cursor, item);
  return true;
}

void ParseTagItem(HtmlCursor& cursor, THITEM& item) {
  if (cursor.len < 3) return;
  const uint8_t second = cursor[1];
  if (second == '!') {
    item.kind = hikComment;
    item.text = cutComment(cursor);
    return;
  }
  if (!(BitChars[second] & bitAlpha) && second != '/' && second != '?') return;
  const TBLOCK taken = TBLOCK::between(cursor.ptr, findTagEnd(cursor, item));
  IdentifyTagItem(item, taken);
  cursor.advance(taken.len);
  if (item.kind == hikOpen) swallowElement(cursor, item);
}

uint32_t HtmlItemCount(TBLOCK text, const THITEM& pattern) {
  const bool isTag = pattern.kind == hikOpen || pattern.kind == hikClose;
  HtmlCursor cursor(text);
  THITEM item;
  uint32_t count = 0;
  for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item))
    count += pattern.kind == hikEnd ||
             (pattern.kind == item.kind && (!isTag || pattern.tag == htUnknown || pattern.tag == item.tag));
  return count;
}

void DecodeText(THITEM& item, TCharset& charset, bool keepLines) {
  item.text = DecodeHtmlRun(item.text, charset, keepLines);
  item.flags &= ~(hifWhite | hifWhiteSpace);
  if (!item.text.empty() && item.text.all(bitWhite)) item.flags |= hifWhite | hifWhiteSpace;
}

void DecodeTag(THITEM& item, TCharset& charset, bool keepLines) {
  const auto isQuote = [](uint8_t c) { return BitChars[c] & bitQuote; };
  const uint8_t* const end = item.text.end();
  const uint8_t* value = std::find_if(item.text.begin(), end, isQuote);
  const bool hasAddress = item.tag == htA || item.tag == htImg || item.tag == htImage;
  uint8_t* out = writable(value);
  while (value != end) {
    const uint8_t quote = *value;
    *out++ = *value++;
    const uint8_t* stop = value;
    while (stop != end && (*stop != quote || stop[-1] == '\\')) ++stop;
    const TBLOCK decoded = DecodeHtmlRun(TBLOCK::between(value, stop), charset, keepLines, quote, hasAddress);
    std::memmove(out, decoded.ptr, decoded.len);
    out += decoded.len;
    // The close quote and what follows, up to the next value.
    value = stop == end ? end : std::find_if(stop + 1, end, isQuote);
    std::memmove(out, stop, static_cast<size_t>(value - stop));
    out += value - stop;
  }
  item.text = TBLOCK::between(item.text.ptr, out);
}

TBLOCK DecodeBlockEntities(TBLOCK text) {
  uint8_t* out = writable(text.ptr);
  for (TBLOCK rest = text; !rest.empty();) {
    uint8_t c = rest.front();
    if (c == '&') {
      *out++ = UcToCp1252(DecodeEntity(rest));
      continue;
    }
    rest.advance(1);
    if (ExtBitChars[c] & extBitWhiteSpace) {
      if (out == text.ptr || out[-1] == ' ') continue;
      c = ' ';
    }
    if (c >= ' ') *out++ = c;
  }
  std::fill(out, writable(text.end()), ' ');
  return TBLOCK::between(text.ptr, out);
}
