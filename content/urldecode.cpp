// URLs as a browser reads them: without escapes, references and what it drops.
#include <algorithm>
#include <cstring>

#include "content/htmlentity.h"
#include "content/url.h"
#include "core/byteset.h"
#include "core/charset.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr uint32_t alphaNum = bitAlpha | bitDigit;

// The byte that an escape like "%41" stands for; 0 when it is none.
uint8_t escapedByte(TBLOCK text) {
  if (text.len < 3) return 0;
  const uint8_t high = TBLOCK::AsciiDigits[text[1]], low = TBLOCK::AsciiDigits[text[2]];
  return high < 16 && low < 16 ? static_cast<uint8_t>(high << 4 | low) : 0;
}

// Converts the host of a URL that was escaped in UTF-8; the new end.
uint8_t* decodeHost(uint8_t* url, uint8_t* end) {
  TBLOCK host = TBLOCK::between(url, end);
  TBLOCKURL::ParseBlockUrlProtocol(host);
  if (host.ptr == url) return end;  // it has none
  const TBLOCK rest = host.from(static_cast<uint32_t>(host.view().find_first_of("/\\?#")));
  host.len -= rest.len;
  TCharset charset;
  charset.setName(toBlock("utf-8"));
  WBLOCK decoded = WBLOCK::between(url, end).at(host);
  charset.decode(decoded, decoded);
  return std::copy(rest.begin(), rest.end(), decoded.end());
}

}  // namespace

WBLOCK DecodeUrl(WBLOCK url, int32_t& obfuscations, bool decodeReserved) {
  constexpr auto isSpecial = oneOf<"\0%&\\\t\n\r">;
  constexpr auto isReserved = oneOf<"&/@=?:#\\">;
  constexpr auto isDropped = oneOf<"\t\n\r">;
  const TBLOCK given = TBLOCK(url).trimmed();
  TBLOCK rest = given;
  uint8_t* const start = url.at(given.ptr);
  uint8_t* out = start + cutBefore(rest, isSpecial).len;
  if (rest.empty()) {  // as most are
    std::fill(out, url.end(), ' ');
    return url.at(given);
  }
  const bool isFile = syntax::beginsWith(url, "file:");
  uint32_t disguised = 0;
  bool hasEncodedLetters = false;
  // Before this place reserved characters stay as they are: in the name of a user they would end the host
  // before it begins.
  const uint8_t* reservedUntil = given.end();
  if (decodeReserved) {
    TBLOCK host = given;
    TBLOCKURL::ParseBlockUrlProtocol(host);
    reservedUntil = host.ptr == given.ptr ? given.ptr : UrlUser(given).end();
  }
  while (!rest.empty()) {
    const TBLOCK plain = cutBefore(rest, isSpecial);
    if (out != plain.ptr) std::memmove(out, plain.ptr, plain.len);
    out += plain.len;
    if (rest.empty()) break;
    uint8_t c = rest.front();
    if (c == '%') {
      const uint8_t escaped = escapedByte(rest);
      const bool decode = escaped && (rest.ptr >= reservedUntil || !isReserved(escaped));
      if (decode) {
        c = escaped;
        hasEncodedLetters |= c >= 0x80;
        disguised += (BitChars[c] & alphaNum) != 0;
      }
      rest.advance(decode ? 3 : 1);
    } else if (c == '&') {
      c = UcToCp1252(DecodeEntity(rest));
      if (!c || isDropped(c)) continue;  // nobody sees it, browsers drop it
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
  if (hasEncodedLetters) out = decodeHost(start, out);
  const TBLOCK decoded = TBLOCK::between(start, out).trimmed();
  std::fill(out, url.end(), ' ');
  // Senders that write their own links in such a way.
  if (disguised && decoded.find('@') < 0 && !syntax::containsAny(decoded, {"ingdirect", "ticketmaster"}))
    ++obfuscations;
  return url.at(decoded);
}
