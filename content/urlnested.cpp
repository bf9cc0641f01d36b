// URLs inside URLs: in path segments and parameters, plain, escaped or in base64.
#include <algorithm>

#include "content/url.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr uint32_t kShortestUrl = 6;
// The bytes of a value in which its host must end: first few, which most values don't outlast, then as many
// as the longest host takes when all of it is escaped.
constexpr uint32_t kHostBytes[] = {64, 800};

constexpr auto isHostByte = [](uint8_t c) { return (BitChars[c] & bitHost) != 0; };

// Whether a dot may stand at a byte: as it is or escaped, and then perhaps one of another script.
struct MayBeDot {
  const uint8_t* end;

  bool operator()(const uint8_t& c) const {
    if (c != '%') return c == '.' || c == '&';
    const TBLOCK escape = TBLOCK::between(&c, end);
    return syntax::beginsWith(escape, "%2E") || (escape.len > 2 && TBLOCK::AsciiDigits[escape[1]] >= 8);
  }
};

void decodeUrl(STR& url) {
  int32_t obfuscations = 0;
  const TBLOCK decoded = DecodeUrl(writable(url), obfuscations, true);
  url.erase(0, static_cast<size_t>(decoded.ptr - url.block().ptr));
  url.resize(decoded.len);
}

void decodeUrlInto(TBLOCK text, STR& out) {
  out.clear();
  TBLOCK::AppendBlockToStr(text, out);
  decodeUrl(out);
}

// The start of a value, not ending within an escape.
TBLOCK headOf(TBLOCK value, uint32_t length) {
  constexpr uint32_t longestEscape = 12;
  if (value.len <= length) return value;
  for (uint32_t i = length; i-- > length - longestEscape;)
    if (value[i] == '%' || value[i] == '&') return value.first(i);
  return value.first(length);
}

bool hasHostEnd(TBLOCK url) {
  TBLOCKURL::ParseBlockUrlProtocol(url);
  return std::ranges::any_of(url, oneOf<"/\\?#">);
}

// Judges the texts found inside one URL.
class Candidates {
 public:
  explicit Candidates(const HSTUFF* dico) : dico_(dico), tlds_(dico->sectionByName("Tld")) {}

  // Whether a decoded text is a web address.
  bool isUrl(TBLOCK text) {
    url_ = {};
    url_.parseUrl(text, dico_);
    return hasHost() && url_.domain.len > 1 && dico_->matchSection(tlds_, url_.tld);
  }
  // Decodes a value into `out` when it is a web address; of others only as much as tells that.
  bool decode(TBLOCK value, bool mayBeFile, STR& out);

 private:
  // When it has none whatever follows won't mend it.
  bool hasHost() const {
    return url_.protocol <= upHttps && url_.user.empty() && !url_.host.empty() && url_.host.all(bitHost);
  }

  const HSTUFF* dico_;
  const TQKSECTION* tlds_;
  TBLOCKURL url_;  // the last one judged
  NextByte<decltype(isHostByte)> nextHostByte_{isHostByte};
  const uint8_t* tooLongBefore_ = nullptr;  // values that begin before it have no end of their host in reach
};

bool Candidates::decode(TBLOCK value, bool mayBeFile, STR& out) {
  const auto isMark = [](uint8_t c) { return c == '-' || c == '.'; };
  const TBLOCK head = value.first(kHostBytes[0]);
  if (value.ptr < tooLongBefore_ ||
      (head.len == kHostBytes[0] && nextHostByte_(head.ptr, head.end()) >= head.end()))
    return false;
  for (const uint32_t length : kHostBytes) {
    decodeUrlInto(headOf(value, length), out);
    const bool found = isUrl(out.block());
    if (value.len > length && !hasHostEnd(out.block())) {
      // Behind a host only dots may go on.
      if (!hasHost() || (!found && !TBLOCK::between(url_.host.end(), out.block().end()).all(bitDot)))
        return false;
      continue;
    }
    if (!found || isMark(url_.domain.front()) || isMark(url_.domain.back())) return false;
    if (mayBeFile && dico_->matchSection(dico_->sectionByName("FileExt"), url_.tld)) return false;
    if (value.len > length) decodeUrlInto(value, out);
    return true;
  }
  tooLongBefore_ = value.ptr + kHostBytes[1] / 2;
  return false;
}

}  // namespace

int32_t TBLOCKURL::GetSubUrl(TBLOCK& url, STR& out, const HSTUFF* dico) {
  // A NUL ends a piece too.
  constexpr auto endsHost = oneOf<"?=/&:%#\0">;
  const auto cutPiece = [&](bool inQuery) {
    return inQuery ? cutBefore(url, oneOf<"=&#\0">) : cutBefore(url, oneOf<"?=/&%#\0">);
  };
  const auto findValueEnd = [&](bool inQuery) {
    TBLOCK rest = url;
    return (inQuery ? cutBefore(rest, oneOf<"&#\0">) : cutBefore(rest, oneOf<"?/#\0">)).end();
  };

  const uint8_t* const start = url.ptr;
  cutBefore(url, endsHost);
  while (url.view().starts_with("://")) {
    url.advance(3);
    cutBefore(url, endsHost);
  }
  Candidates candidates(dico);
  bool inQuery = false;
  const uint8_t* valueEnd = start;
  for (NextByte dot(MayBeDot{url.end()}); dot(url.ptr, url.end()) < url.end(); cutPiece(inQuery)) {
    inQuery |= url.front() == '?';
    if (syntax::beginsWith(url, "%40")) {  // the sign of a mail address
      url.advance(1);
      continue;
    }
    url.advance(syntax::beginsWithAny(url, {"%2F", "%3D", "%3A"}) ? 3 : 1);
    if (url.ptr > valueEnd) valueEnd = findValueEnd(inQuery);
    const TBLOCK value = TBLOCK::between(url.ptr, valueEnd), rest = url.from(value.len);
    if (value.len < kShortestUrl || dot(value.ptr, valueEnd) >= valueEnd) {
      url = rest;
      continue;
    }
    const bool mayBeFile = rest.len < 2 || rest.front() == '?';
    if (candidates.decode(value, mayBeFile, out)) {
      url = rest;
      return static_cast<int32_t>(value.ptr - start);
    }
  }
  return -1;
}

int32_t TBLOCKURL::GetSubBase64Url(TBLOCK& url, STR& out, const HSTUFF* dico) {
  constexpr auto isBase64 = oneOf<"+-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz">;
  const uint8_t* const start = url.ptr;
  while (!url.empty()) {
    // One byte in so many tells where there is no run that is long enough.
    while (url.len >= kShortestBase64 && !isBase64(url[kShortestBase64 - 1])) url.advance(kShortestBase64);
    const uint8_t* first = url.first(kShortestBase64 - 1).end();
    while (first != url.begin() && isBase64(first[-1])) --first;
    const TBLOCK run = TBLOCK::between(first, std::find_if_not(first, url.end(), isBase64));
    url = TBLOCK::between(run.end(), url.end());
    constexpr uint8_t asciiFirst = 32;  // values below it begin an ASCII byte
    uint8_t head[6];
    if (run.len < kShortestBase64 || TBLOCK::Base64DecodeTable[run.front()] >= asciiFirst ||
        !TBLOCK::BlockUnbase64Bytes(run, head, sizeof head) || !TBLOCK{sizeof head, head}.all(bitUrl))
      continue;

    out.assign(run.view());
    WBLOCK decoded = writable(out);
    TBLOCK::BlockUnbase64(run, decoded, true);
    if (!TBLOCK(decoded).all(bitUrl) || std::ranges::none_of(decoded, MayBeDot{decoded.end()})) continue;
    out.resize(decoded.len);
    decodeUrl(out);
    if (Candidates(dico).isUrl(out.block())) return static_cast<int32_t>(run.ptr - start);
  }
  return -1;
}
