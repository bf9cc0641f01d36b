#include "content/tagparams.h"

#include <algorithm>

#include "content/htmlentity.h"
#include "content/tagplaces.h"
#include "core/charset.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

constexpr uint32_t beforeName = bitWhiteSpace | bitSemicolon | bitQuote;
constexpr uint32_t alphaNum = bitAlpha | bitDigit;

// Whether text ends with name, in which '~' fits any byte.
bool endsWithName(TBLOCK text, TBLOCK name) {
  if (text.len < name.len) return false;
  const uint8_t* const tail = text.end() - name.len;
  for (uint32_t i = name.len; i-- > 0;)
    if (name[i] != '~' && TBLOCK::LowerConvTable[name[i]] != TBLOCK::LowerConvTable[tail[i]]) return false;
  return true;
}

// The value of an attribute behind its '='; one without quotes ends at bareEnd.
TBLOCK cutValue(TBLOCK& cursor, const ByteSet& bareEnd) {
  cursor = cursor.leftTrimmed();
  if (cursor.empty() || !(BitChars[cursor.front()] & bitQuote))
    return BlockCutAtChars(cursor, bareEnd).trimmed();
  const char quote = static_cast<char>(cursor.front());
  cursor.advance(1);
  return TBLOCK::BlockBeforeChar(cursor, quote).trimmed();
}

void skipTagName(TBLOCK& cursor) {
  cursor = cursor.leftTrimmed();
  cutBefore(cursor, [](uint8_t c) { return (BitChars[c] & bitWhiteSpace) != 0; });
  cursor.advance(1);
}

// The byte that an escape like "%41" stands for; 0 when it is none.
uint8_t escapedByte(TBLOCK text) {
  if (text.len < 3) return 0;
  const uint8_t high = TBLOCK::AsciiDigits[text[1]], low = TBLOCK::AsciiDigits[text[2]];
  return high < 16 && low < 16 ? static_cast<uint8_t>(high << 4 | low) : 0;
}

}  // namespace

bool GetTagParamValue(TBLOCK text, std::string_view name, TBLOCK& value) {
  constexpr ByteSet valueEnd("\t\n\r \"'>"sv);
  value = {};
  const TBLOCK wanted = toBlock(name);
  if (wanted.empty()) return false;
  TagPlaces places(text.begin());
  for (int64_t at = text.find('='); at >= 0; at = text.find('=', static_cast<uint32_t>(at) + 1)) {
    const TBLOCK before = text.first(static_cast<uint32_t>(at)).rightTrimmed();
    if (!endsWithName(before, wanted)) continue;
    if (endsWithName(text.first(wanted.len), wanted))
      return false;  // text that begins with the name is no tag
    const uint8_t* const start = before.end() - wanted.len;
    if (start[-1] != '/' && !(BitChars[start[-1]] & beforeName)) continue;
    const TagPlace place = places(start);
    if (place == TagPlace::quotedValue || (place == TagPlace::bareValue && start[-1] == '/')) continue;
    TBLOCK rest = text.from(static_cast<uint32_t>(at) + 1);
    value = cutValue(rest, valueEnd);
    if (!value.empty()) return true;
  }
  value = {};
  return false;
}

void NoteTagParams(THITEM& tag) {
  const TBLOCK text = tag.text;
  tag.nameEnds = ~0u;
  // Decoding its URLs in place may bring forth other names.
  if (text.find('%') >= 0 || text.view().find("&#") != std::string_view::npos) return;
  uint32_t ends = 0;
  for (int64_t at = text.find('='); at >= 0; at = text.find('=', static_cast<uint32_t>(at) + 1)) {
    const uint8_t last = text[static_cast<uint32_t>(at) - 1];
    if (last == ';' || BitChars[last] & bitWhiteSpace) return;
    ends |= letterBit(static_cast<char>(last));
  }
  tag.nameEnds = ends;
}

bool GetFirstTagParam(TBLOCK& cursor, TBLOCK& name, TBLOCK& value) {
  skipTagName(cursor);
  return GetNextTagParam(cursor, name, value, false);
}

bool GetNextTagParam(TBLOCK& cursor, TBLOCK& name, TBLOCK& value, bool allowNoValue) {
  constexpr ByteSet valueEnd("\t\n\r >"sv);
  name = value = {};
  const TBLOCK found = nextWord(cursor, bitHtmlParam);
  cursor = cursor.leftTrimmed();
  const bool hasValue = !cursor.empty() && cursor.front() == '=';
  if (hasValue || allowNoValue) name = found;
  if (!hasValue) return !name.empty();
  cursor.advance(1);
  cursor = cursor.leftTrimmed();
  if (cursor.empty()) return false;
  value = cutValue(cursor, valueEnd);
  return !name.empty();
}

TBLOCK BlockCutAtChars(TBLOCK& cursor, const ByteSet& stops) {
  const TBLOCK before = cutBefore(cursor, stops);
  cursor.advance(1);
  return before;
}

TBLOCK DecodeUrl(TBLOCK url, int32_t& obfuscations, bool decodeReserved) {
  constexpr ByteSet special("%&\\\t\n\r"sv), reserved("&/@=?:"sv);
  const bool isFile = TBLOCK::IsBlockPrefixedByStr(url, "file:");
  TBLOCK rest = url.trimmed();
  uint8_t* const start = writable(rest.ptr);
  uint8_t* out = start;
  uint32_t disguised = 0;
  while (!rest.empty()) {
    const TBLOCK plain = cutBefore(rest, special);
    if (out != plain.ptr) std::memmove(out, plain.ptr, plain.len);
    out += plain.len;
    if (rest.empty()) break;
    uint8_t c = rest.front();
    if (c == '%') {
      const uint8_t escaped = escapedByte(rest);
      const bool decode = escaped && (decodeReserved || !reserved.has(escaped));
      if (decode) {
        c = escaped;
        disguised += (BitChars[c] & alphaNum) != 0;
      }
      rest.advance(decode ? 3 : 1);
    } else if (c == '&') {
      c = UcToCp1252(DecodeEntity(rest));
      disguised += (BitChars[c] & alphaNum) != 0;
    } else {
      rest.advance(1);
      if (c != '\\') continue;
      if ((out != start && out[-1] == '/') || (!rest.empty() && rest.front() == '/')) {
        c = '/';
        disguised += !isFile;
      }
    }
    *out++ = c;
  }
  const TBLOCK decoded{static_cast<uint32_t>(out - start), start};
  std::fill(out, writable(url.end()), ' ');
  // Senders that write their own links in such a way.
  if (disguised && decoded.find('@') < 0 && !containsAny(decoded, {"ingdirect", "ticketmaster"}))
    ++obfuscations;
  return decoded;
}

TMICRODATA ReadMicroData(const THITEM& tag) {
  TMICRODATA data;
  TBLOCK cursor = tag.text, name, value;
  skipTagName(cursor);
  while (GetNextTagParam(cursor, name, value, true)) {
    if (TBLOCK::BlockCompareStr(name, "itemtype")) {
      const size_t slash = value.view().rfind('/');
      TBLOCK::AppendBlockToStr(value.from(static_cast<uint32_t>(slash + 1)), data.itemType);
    } else if (TBLOCK::BlockCompareStr(name, "itemprop")) {
      TBLOCK::AppendBlockToStr(value, data.itemProp);
    } else if (isAnyOf(name, {"content", "href", "src"})) {
      TBLOCK::AppendBlockToStr(value, data.content);
    }
  }
  return data;
}
