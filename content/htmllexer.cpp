#include "content/htmllexer.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <optional>
#include <string_view>

#include "content/htmlentity.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/direction.h"
#include "core/runs.h"

namespace {

// What means something in a tag.
enum : uint8_t { tbBlank = 1, tbSlash = 2, tbEquals = 4, tbEnd = 8 };
constexpr auto tagBytes = chartab::classes<uint8_t>(
    {{tbBlank, {'\t', '\n', '\f', '\r', ' '}}, {tbSlash, {'/'}}, {tbEquals, {'='}}, {tbEnd, {'>'}}});

const uint8_t* findTagByte(const uint8_t* p, const uint8_t* end, uint8_t wanted) {
  return std::find_if(p, end, [=](uint8_t c) { return (tagBytes[c] & wanted) != 0; });
}

const uint8_t* passTagBytes(const uint8_t* p, const uint8_t* end, uint8_t passed) {
  return std::find_if(p, end, [=](uint8_t c) { return !(tagBytes[c] & passed); });
}

THTMLTAG identify(TBLOCK name) {
  if (const THTMLTAG tag = FindHtmlTag(name); tag != htUnknown) return tag;
  if (name.find(':') >= 0) return htPrefixed;
  if (syntax::beginsWith(name, "x-")) return htExtension;
  return syntax::beginsWith(name, "cf") ? htCf : htUnknown;
}

// Elements whose content browsers don't read as HTML.
struct RawElement {
  THTMLTAG tag;
  HtmlItemKind kind;     // of the item; hikOpen: it is the open tag alone
  bool isShown = false;  // the content, as it is written
};
constexpr RawElement kRawElements[] = {
    {htTitle, hikTitle},         {htStyle, hikStyle},    {htScript, hikScript},
    {htIframe, hikOpen},         {htNoembed, hikOpen},   {htNoframes, hikOpen},
    {htTextarea, hikOpen, true}, {htXmp, hikOpen, true}, {htPlaintext, hikOpen, true}};

// Whether a text begins with a tag, open or closed.
bool beginsWithTag(TBLOCK text, std::string_view mark, THTMLTAG tag) {
  const TBLOCK name = toBlock(TagInfos[tag].name);
  if (!text.view().starts_with(mark)) return false;
  text.advance(static_cast<uint32_t>(mark.size()));
  return text.len > name.len && tagBytes[text[name.len]] & (tbBlank | tbSlash | tbEnd) &&
         syntax::equal(text.first(name.len), name);
}

// The close tag of a script, or the end of the text. In a comment a script may hold another one.
const uint8_t* findScriptEnd(TBLOCK rest) {
  enum { inScript, inComment, inInnerScript } place = inScript;
  for (;; rest.advance(1)) {
    cutBefore(rest, [](uint8_t c) { return c == '<' || c == '-'; });
    if (rest.empty()) return rest.end();
    if (rest.view().starts_with("-->"))
      place = inScript;
    else if (place == inScript && rest.view().starts_with("<!--"))
      place = inComment;
    else if (place == inComment && beginsWithTag(rest, "<", htScript))
      place = inInnerScript;
    else if (beginsWithTag(rest, "</", htScript)) {
      if (place != inInnerScript) return rest.ptr;
      place = inComment;
    }
  }
}

// The close tag of such an element, or the end of the text.
const uint8_t* findCloseTag(TBLOCK rest, THTMLTAG tag) {
  if (tag == htPlaintext) return rest.end();
  if (tag == htScript) return findScriptEnd(rest);
  for (size_t at; (at = rest.view().find("</")) != std::string_view::npos; rest.advance(2)) {
    rest.advance(static_cast<uint32_t>(at));
    if (beginsWithTag(rest, "</", tag)) return rest.ptr;
  }
  return rest.end();
}

// These tags end SVG and MathML when nothing has closed it, and so does FONT with an attribute of its own.
constexpr std::string_view kEndsForeign[] = {
    "B",     "BIG",   "BLOCKQUOTE", "BODY",   "BR",   "CENTER", "CODE",  "DD", "DIV",  "DL",   "DT",
    "EM",    "EMBED", "H1",         "H2",     "H3",   "H4",     "H5",    "H6", "HEAD", "HR",   "I",
    "IMG",   "LI",    "LISTING",    "MENU",   "META", "NOBR",   "OL",    "P",  "PRE",  "RUBY", "S",
    "SMALL", "SPAN",  "STRIKE",     "STRONG", "SUB",  "SUP",    "TABLE", "TT", "U",    "UL",   "VAR"};

bool isForeign(const HtmlCursor& cursor) {
  return cursor.svgs || cursor.maths;
}

bool endsForeign(const THITEM& item, TBLOCK name) {
  if (item.kind == hikClose) return item.tag == htP || item.tag == htBr;
  if (item.tag == htFont)
    return std::ranges::any_of(item.params, [](auto& p) {
      return syntax::isAnyOf(p.name, {"color", "face", "size"});
    });
  return std::ranges::any_of(kEndsForeign, [=](auto end) { return syntax::equal(name, toBlock(end)); });
}

// Whether a tag ends in "/>", and the slash belongs to no value.
bool closesItself(const THITEM& item, const uint8_t* end) {
  return end[-1] == '>' && end[-2] == '/' &&
         (item.params.empty() || item.params.back().value.end() < end - 1);
}

void noteForeign(HtmlCursor& cursor, THITEM& item, TBLOCK name, const uint8_t* end) {
  const bool isSvg = item.tag == htUnknown && syntax::isSame(name, "svg");
  const bool begins = isSvg || (item.tag == htUnknown && syntax::isSame(name, "math"));
  if (!begins && !isForeign(cursor)) return;
  uint32_t& open = isSvg ? cursor.svgs : cursor.maths;
  if (!begins && endsForeign(item, name)) {
    cursor.svgs = cursor.maths = 0;
  } else if (item.kind == hikOpen) {
    const bool isClosed = closesItself(item, end);
    item.flags |= isClosed ? hifForeign | hifClosed : hifForeign;
    open += begins && !isClosed;
  } else if (begins && open) {
    --open;
  }
}

void readRawElement(HtmlCursor& cursor, THITEM& item) {
  const auto* const element = std::ranges::find(kRawElements, item.tag, &RawElement::tag);
  if (element == std::end(kRawElements)) return;
  if (isForeign(cursor)) {
    const uint8_t* const next = std::find(cursor.begin(), cursor.end(), '<');
    const TBLOCK rest = TBLOCK::between(next, cursor.end());
    if (!beginsWithTag(rest, "</", item.tag)) {
      cursor.advance(static_cast<uint32_t>(next - cursor.ptr));
      return;
    }
  }
  const uint8_t* end = findCloseTag(cursor, item.tag);
  if (element->isShown) {
    cursor.rawEnd = end;
    return;
  }
  if (element->kind != hikOpen) {
    item.kind = element->kind;
    TagParamReader close(TBLOCK::between(end, cursor.end()));
    for (TagParam param; close.next(param);) {
    }
    end = close.place();
    item.text = TBLOCK::between(item.text.ptr, end);
  }
  cursor.advance(static_cast<uint32_t>(end - cursor.ptr));
}

// Behind the comment that begins a text.
const uint8_t* findCommentEnd(TBLOCK comment) {
  constexpr size_t opening = 4;
  const std::string_view text = comment.view();
  for (size_t at = 2; (at = text.find("--", at)) != std::string_view::npos; ++at) {
    const std::string_view behind = text.substr(at + 2, 2);
    if (behind.starts_with('>')) return comment.ptr + at + 3;
    if (at >= opening && behind == "!>") return comment.ptr + at + 4;
  }
  return comment.end();
}

// Reads a tag, comment or whole element at '<'; there may be none.
void ParseTagItem(HtmlCursor& cursor, THITEM& item) {
  if (cursor.len < 3) return;
  const uint8_t second = cursor[1];
  const bool isClose = second == '/', isTag = isAny(cursor[1 + isClose], bitAlpha);
  if (!isTag && !isClose && second != '!' && second != '?') return;
  item.kind = isClose ? hikClose : second == '!' ? hikComment : hikOpen;
  const uint8_t* end;
  if (isTag) {
    TagParamReader reader(cursor);
    item.tag = identify(reader.name);
    const size_t first = cursor.params.size();
    for (TagParam param; reader.next(param);)
      if (!isClose) cursor.params.push_back(param);
    item.setParams(std::span(cursor.params).subspan(first));
    end = reader.place();
    noteForeign(cursor, item, reader.name, end);
  } else if (cursor.view().starts_with("<!--")) {
    end = findCommentEnd(cursor);
  } else {
    const bool isData = isForeign(cursor) && cursor.view().starts_with("<![CDATA[");
    const std::string_view mark = isData ? "]]>" : ">";
    const size_t at = cursor.view().find(mark);
    end = at == std::string_view::npos ? cursor.end() : cursor.ptr + at + mark.size();
  }
  item.text = TBLOCK::between(cursor.ptr, end);
  cursor.advance(item.text.len);
  if (item.kind != hikOpen) return;
  if (TagInfos[item.tag].flags & (tiLineBreak | tiNewLine))
    item.flags = (item.flags | hifNewLine) & ~hifAllowLeadingSpace;
  readRawElement(cursor, item);
}

void ReadTextItem(HtmlCursor& cursor, THITEM& item) {
  const uint8_t* end = cursor.rawEnd;
  if (end <= cursor.ptr) {
    const int64_t tag = cursor.find('<', 1);
    end = tag < 0 ? cursor.end() : cursor.ptr + tag;
  }
  item.kind = hikText;
  item.text = TBLOCK::between(cursor.ptr, end);
  while (end != cursor.ptr && !end[-1]) --end;  // nobody sees a NUL
  if (end != cursor.ptr)
    item.flags = end[-1] > ' ' ? item.flags | hifAllowLeadingSpace : item.flags & ~hifAllowLeadingSpace;
  cursor.advance(item.text.len);
}

// What decoding may change: blanks, control bytes, references and soft hyphens.
constexpr auto changedBytes = chartab::classes<bool>({{true, {{0, ' '}, '&', 0x7F, 0xA0, 0xAD}}});

enum class RunKind {
  text,
  address,  // goes on behind line ends and TABs, so they stay
  name,     // is compared and not read: what nobody sees makes another one
};

RunKind kindOfValue(TBLOCK param) {
  if (syntax::isAnyOf(param, {"class", "id", "style"})) return RunKind::name;
  const bool isAddress =
      syntax::isAnyOf(param, {"action", "background", "data", "formaction", "href", "src", "srcset"});
  return isAddress ? RunKind::address : RunKind::text;
}

bool hasLongLine(TBLOCK text) {
  while (text.len > kLongestLine) {
    const int64_t end = text.find('\n');
    if (end < 0 || end > kLongestLine) return true;
    text.advance(static_cast<uint32_t>(end) + 1);
  }
  return false;
}

// What readers see of a character behind another one: itself, a blank or nothing.
std::optional<uint32_t> shownAs(uint32_t c, uint32_t last, RunKind kind, bool keepLines,
                                bool continuesLetter) {
  const bool isLineEnd = c == '\r' || c == '\n';
  if (kind == RunKind::address ? isLineEnd || c == '\t' : isLineEnd && keepLines) return c;
  if (c == '\t' || c == '\f' || isLineEnd || (c == 0xA0 && !continuesLetter)) c = ' ';
  if (c == ' ' && last == ' ' && !keepLines) return {};
  if ((c < ' ' || c == 0x7F) && (c || kind != RunKind::name)) return {};
  return c;
}

// Decodes a run in place: references, blanks and the charset. A reference to `quote` stays as it is written,
// but in names.
TBLOCK DecodeHtmlRun(WBLOCK run, TCharset& charset, bool keepLines, RunKind kind = RunKind::text,
                     uint8_t quote = 0, bool hasMarks = false) {
  uint8_t* out = run.ptr;
  const uint8_t* pending = run.ptr;  // read, but not yet converted and written
  const auto flush = [&](const uint8_t* end) {
    WBLOCK converted = run.at(TBLOCK::between(pending, end));
    if (charset.family != csUnknown) charset.decode(converted, converted);
    if (out != converted.ptr) std::memmove(out, converted.ptr, converted.len);
    out += converted.len;
  };

  uint32_t last = 0;  // the last character written
  for (TBLOCK rest = run;;) {
    const TBLOCK plainRun = cutBefore(rest, [](uint8_t b) { return changedBytes[b]; });
    if (!plainRun.empty()) last = plainRun.back();
    if (rest.empty()) break;
    const uint8_t byte = rest.front();
    if (byte == ' ' && last != ' ') {  // as most are: it stays
      last = ' ';
      rest.advance(1);
      continue;
    }
    TBLOCK next = rest;
    uint32_t c = byte;
    if (byte == '&') {
      c = DecodeEntity(next, quote);
      if (quote && c == quote && kind != RunKind::name) {
        c = '&';
        next = rest.from(1);
      }
    } else {
      next.advance(1);
    }
    const bool plain = next.ptr == rest.ptr + 1;
    const uint8_t mark = plain ? (hasMarks && isDirectionMark(byte) ? byte : 0) : directionMark(c);
    const bool turns = mark && kind == RunKind::text && !quote;
    charset.hasDirectionMarks |= turns;
    const bool continuesLetter = plain && c > 0x7F && last > 0x7F;  // in a charset of several bytes
    const std::optional<uint32_t> shown = turns ? mark : shownAs(c, last, kind, keepLines, continuesLetter);

    const bool isSoftHyphen = c == 0xAD && !continuesLetter;
    bool isWritten = true;
    if (!plain || shown != byte || isSoftHyphen) {
      flush(rest.ptr);
      if (shown.value_or(last) == ' ' && !keepLines && kind != RunKind::address)
        cutBefore(next, std::not_fn(oneOf<" \t\f\r\n">));  // more of them aren't shown
      pending = next.ptr;
      const uint8_t* const end = out;
      if (shown) out = AppendCharacter(*shown, run.ptr, out);
      if (shown && out == end && kind == RunKind::name) *out++ = 0;
      isWritten = out != end;
    }
    if (isWritten) last = *shown;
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
  if (!item.flags) cutBefore(cursor, [](uint8_t c) { return c > ' ' || isDirectionMark(c); });
  if (cursor.empty()) return false;
  if (cursor.front() == '<' && cursor.ptr >= cursor.rawEnd) ParseTagItem(cursor, item);
  if (item.kind == hikEnd) ReadTextItem(cursor, item);
  return true;
}

THTMLTAG HtmlTagAt(TBLOCK text) {
  const TBLOCK name = TagParamReader(text).name;
  return !name.empty() && isAny(name.front(), bitAlpha) ? identify(name) : htUnknown;
}

TagParamReader::TagParamReader(TBLOCK tag) : end_(tag.end()) {
  const uint8_t* const first = tag.from(tag.len > 1 && tag[1] == '/' ? 2 : 1).begin();
  at_ = findTagByte(first, end_, tbBlank | tbSlash | tbEnd);
  name = TBLOCK::between(first, at_);
}

bool TagParamReader::next(TagParam& param) {
  at_ = passTagBytes(at_, end_, tbBlank | tbSlash);
  if (at_ == end_) return false;
  if (*at_ == '>') {
    ++at_;
    return false;
  }
  const uint8_t* const name = at_;
  at_ = findTagByte(at_ + 1, end_, tbBlank | tbSlash | tbEquals | tbEnd);  // even "=" may begin a name
  param.name = TBLOCK::between(name, at_);
  param.value = {0, at_};
  const uint8_t* const sign = passTagBytes(at_, end_, tbBlank);
  if (sign == end_ || *sign != '=') return true;
  const uint8_t* value = passTagBytes(sign + 1, end_, tbBlank);
  if (value != end_ && (*value == '"' || *value == '\'')) {
    const uint8_t quote = *value++;
    const auto* const close =
        static_cast<const uint8_t*>(std::memchr(value, quote, static_cast<size_t>(end_ - value)));
    param.value = TBLOCK::between(value, close ? close : end_);
    at_ = close ? close + 1 : end_;
  } else {
    at_ = findTagByte(value, end_, tbBlank | tbEnd);
    param.value = TBLOCK::between(value, at_);
  }
  return true;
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

void DecodeText(WBLOCK body, THITEM& item, TCharset& charset, bool keepLines, bool hasMarks) {
  if (hasLongLine(item.text)) item.flags |= hifLongLine;
  item.text = DecodeHtmlRun(body.at(item.text), charset, keepLines, RunKind::text, 0, hasMarks);
  item.flags &= ~(hifWhite | hifWhiteSpace | hifTurned);
  if (!item.text.empty() && item.text.all(bitWhite)) item.flags |= hifWhite | hifWhiteSpace;
  if (charset.hasDirectionMarks && std::ranges::any_of(item.text, isDirectionMark)) item.flags |= hifTurned;
}

void DecodeTag(WBLOCK body, THITEM& item, TCharset& charset, bool keepLines) {
  const uint8_t* read = item.text.ptr;
  uint8_t* out = body.at(read);
  const auto keepUntil = [&](const uint8_t* end) {
    const auto length = static_cast<size_t>(end - read);
    if (out != read) std::memmove(out, read, length);
    out += length;
    read = end;
  };
  for (auto& [name, value] : item.params) {
    name.ptr -= read - out;
    keepUntil(value.ptr);
    const uint8_t quote = value.ptr[-1];
    const bool isQuoted = !value.empty() && (quote == '"' || quote == '\'');
    const TBLOCK decoded =
        isQuoted ? DecodeHtmlRun(body.at(value), charset, keepLines, kindOfValue(name), quote) : value;
    read = value.end();
    if (out != decoded.ptr) std::memmove(out, decoded.ptr, decoded.len);
    value = {decoded.len, out};
    out += decoded.len;
  }
  keepUntil(item.text.end());
  item.text = TBLOCK::between(item.text.ptr, out);
}

WBLOCK DecodeBlockEntities(WBLOCK text) {
  uint8_t* out = text.ptr;
  for (const uint8_t* p = text.begin(); p != text.end();) {
    const uint8_t c = *p;
    if (c > ' ' && c != '&' && c != 0xA0) {
      *out++ = c;
      ++p;
    } else if (c == '&') {
      TBLOCK rest = TBLOCK::between(p, text.end());
      out = AppendCharacter(DecodeEntity(rest), text.ptr, out);
      p = rest.ptr;
    } else {
      ++p;
      if (ExtBitChars[c] & extBitWhiteSpace && out != text.ptr && out[-1] != ' ') *out++ = ' ';
    }
  }
  std::fill(out, text.end(), ' ');
  return WBLOCK::between(text.ptr, out);
}
