// URLs in running text, also hosts without a scheme and hosts written in pieces.
#include <algorithm>
#include <array>

#include "content/url.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr int32_t kLongestHost = 2048;  // with its user and port
constexpr uint32_t kLongestBracketed = 65536;
constexpr uint32_t kLongestTld = 9;
constexpr uint32_t kMaxTldPieces = 16;
constexpr uint32_t kMaxDecodings = 8;
constexpr uint32_t kLongestJoin = 64;  // of a host written in pieces

constexpr uint32_t kDomainClasses = bitDomain | bitAccent;

// Where a URL may begin or a host have its last dot: a byte and the next one share a bit.
constexpr auto kMarks = chartab::classes<uint8_t>({{1, {'<', '.'}}, {2, {'h', 'H'}}, {4, {'w', 'W'}}});
constexpr auto kBehindMarks = chartab::classes<uint8_t>({{1, {{0, 0xFF}}}, {2, {'t', 'T'}}, {4, {'w', 'W'}}});
constexpr auto isMark = [](const uint8_t& c) { return (kMarks[c] & kBehindMarks[(&c)[1]]) != 0; };

constexpr auto isUrlByte = [](uint8_t c) { return (BitChars[c] & bitUrl) != 0; };
constexpr auto isDomainByte = [](uint8_t c) { return (BitChars[c] & kDomainClasses) != 0; };
constexpr auto isAlphaNum = [](uint8_t c) { return (BitChars[c] & (bitAlpha | bitDigit)) != 0; };
constexpr auto isAccent = [](uint8_t c) { return (BitChars[c] & bitAccent) != 0; };
constexpr auto endsHost = [](uint8_t c) { return c == '/' || c == '?' || c == '#' || !isUrlByte(c); };

// Whether a text begins with "http" or "www.".
bool beginsWithScheme(TBLOCK text) {
  if (text.len < 4) return false;
  const auto at = [&](uint32_t i) { return syntax::fold[text[i]]; };
  return at(0) == 'h' ? at(1) == 't' && at(2) == 't' && at(3) == 'p'
                      : at(0) == 'w' && at(1) == 'w' && at(2) == 'w' && text[3] == '.';
}

TBLOCK withoutPunctuation(TBLOCK url) {
  while (!url.empty() && BitChars[url.back()] & (bitComma | bitDot | bitColon | bitSemicolon)) --url.len;
  return url;
}

// Whether a URL ends before a byte of the text: it can't be part of one, or begins the mark of an image.
struct EndsUrl {
  const uint8_t* textEnd;

  bool operator()(const uint8_t& c) const {
    return !isUrlByte(c) || (c == '!' && syntax::beginsWithAny(TBLOCK::between(&c, textEnd),
                                                               {"!%IMG%!", "!%CID%!", "!%DATA%!"}));
  }
};

TBLOCK lastLabel(TBLOCK host) {
  const size_t dot = host.view().rfind('.');
  return dot == std::string_view::npos ? host : host.from(static_cast<uint32_t>(dot + 1));
}

// Moves the bytes of some classes together and blanks the room that is left; returns those bytes.
TBLOCK keepOnly(WBLOCK text, uint32_t classes) {
  uint8_t* const end =
      std::remove_if(text.begin(), text.end(), [&](uint8_t c) { return !(BitChars[c] & classes); });
  std::fill(end, text.end(), ' ');
  return TBLOCK::between(text.ptr, end);
}

// Whether the text before a top-level domain can be a host, but no number or dash.
bool isHostName(TBLOCK text) {
  const TBLOCK label = lastLabel(text), before = text.first(text.len - label.len);
  const auto isMark = [](uint8_t c) { return c == '-' || c == '.'; };
  return label.len >= 2 && !isMark(label.front()) && !isMark(label.back()) &&
         (before.empty() || before.any(bitLetter));
}

// Whether what stands before a text is the user of a mail address that goes on in it.
bool endsUser(TBLOCK text) {
  const int64_t sign = text.find('@');
  return sign >= 0 && text.first(static_cast<uint32_t>(sign)).all(bitUrl);
}

// Joins the pieces of a URL where they stand: "www . shop . com /a" becomes "www.shop.com/a".
TBLOCK joinUrl(WBLOCK url, const uint8_t* hostEnd) {
  TBLOCK host = keepOnly(url.at(TBLOCK::between(url.ptr, hostEnd)), bitEmail | bitUrl | bitAccent);
  TBLOCKURL::ParseBlockUrlProtocol(host);
  if (const int64_t sign = host.find('@'); sign >= 0) {
    const auto length = static_cast<uint32_t>(sign);
    keepOnly(url.at(host.first(length)), bitEmail | bitAccent);
    host.advance(length + 1);
  }
  keepOnly(url.at(host), kDomainClasses);
  return keepOnly(url, bitEmail | bitUrl | bitAccent);
}

class UrlSearch {
 public:
  UrlSearch(WBLOCK text, const HSTUFF* dico)
      : text_(text),
        begin_(text.begin()),
        at_(text.begin()),
        end_(text.end()),
        dico_(dico),
        tlds_(dico->sectionByName("Tld")),
        hostEnd_(endsHost),
        urlEnd_(EndsUrl{end_}),
        domainStart_(text.begin(), isDomainByte) {}

  TBLOCK next() {
    // At the last byte nothing begins that is longer.
    for (; end_ - at_ > 1 && (at_ = std::find_if(at_, end_ - 1, isMark)) != end_ - 1; ++at_) {
      const TBLOCK url = *at_ == '.' ? bareHost() : *at_ == '<' ? bracketedUrl() : explicitUrl();
      if (!url.empty()) return url;
    }
    at_ = end_;
    return {};
  }
  TBLOCK rest() const { return TBLOCK::between(at_, end_); }

 private:
  // A top-level domain found in the text, its pieces joined.
  struct Tld {
    std::array<uint8_t, kLongestTld> bytes;
    uint32_t length = 0;
    const uint8_t* end = nullptr;

    TBLOCK text() const { return {length, bytes.data()}; }
  };
  using Joined = std::array<uint8_t, kLongestJoin>;

  // These return the URL at the cursor, which moves behind it, or nothing.
  TBLOCK explicitUrl();
  TBLOCK bracketedUrl();
  TBLOCK bareHost();

  bool beginsSentence(const uint8_t* dot) const;
  bool isTld(TBLOCK name) const { return dico_->matchSection(tlds_, name); }
  Tld readTld(const uint8_t* behindDot) const;
  TBLOCK joinPieces(TBLOCK host, const uint8_t*& start, Joined& joined) const;
  TBLOCK withoutTlds(TBLOCK host);
  TBLOCK readPath(const uint8_t* behindHost);
  // Whether a host is still worth decoding: hostile text can make many URLs end in the same one.
  bool mayDecode(const uint8_t* hostEnd) {
    decodings_ = decodedEnd_ == hostEnd ? decodings_ + 1 : 0;
    decodedEnd_ = hostEnd;
    return decodings_ < kMaxDecodings;
  }

  const WBLOCK text_;
  const uint8_t* const begin_;
  const uint8_t* at_;
  const uint8_t* const end_;
  const HSTUFF* const dico_;
  const TQKSECTION* const tlds_;

  NextByte<decltype(endsHost)> hostEnd_;
  NextByte<EndsUrl> urlEnd_;
  RunStart<decltype(isDomainByte)> domainStart_;
  const uint8_t* refusedUntil_ = nullptr;  // explicit URLs that begin before it end in a refused host
  const uint8_t* decodedEnd_ = nullptr;    // of the last escaped host
  uint32_t decodings_ = 0;                 // of that host, but the first
  TBLOCK longHost_, longHostWithoutTlds_;  // the last long host and what withoutTlds() made of it
};

TBLOCK UrlSearch::explicitUrl() {
  if (at_ < refusedUntil_ || !beginsWithScheme(rest())) return {};
  TBLOCK host = rest();
  const uint32_t protocol = TBLOCKURL::ParseBlockUrlProtocol(host);
  if (TBLOCK::between(at_, host.ptr).find('\\') >= 0) return {};  // no byte of a URL
  const uint8_t* const hostLimit = hostEnd_(host.ptr, host.first(kLongestHost + 1).end());
  if (hostLimit - host.ptr > kLongestHost) return {};
  const uint8_t* const hostEnd = std::min(hostLimit, urlEnd_(host.ptr, hostLimit));
  host = TBLOCK::between(host.ptr, hostEnd);
  if (protocol == upNone && host.find('.') < 0 && host.find('@') < 0) return {};

  TBLOCK head = TBLOCK::between(at_, hostEnd);
  if (hostEnd == end_ || !isUrlByte(*hostEnd)) head = withoutPunctuation(head);
  std::string decoded;
  const bool escaped = host.find('%') >= 0 && mayDecode(hostEnd);
  if (escaped) {  // its dots, perhaps
    decoded = head.view();
    int32_t obfuscations = 0;
    head = DecodeUrl(writable(decoded), obfuscations, false);
  }
  TBLOCKURL url;
  url.parseUrl(head, dico_);
  const bool isNumber = url.protocol != upNone && !DecimalHost(url.host).empty();
  if (!isNumber && (url.domain.empty() || (!url.tld.empty() && !isTld(url.tld)))) {
    const TBLOCK label = lastLabel(url.host);
    if (!escaped && label.len < url.host.len) refusedUntil_ = label.ptr - 1;
    return {};
  }
  const TBLOCK found = TBLOCK::between(at_, urlEnd_(hostEnd, end_));
  at_ = found.end();
  return withoutPunctuation(found);
}

TBLOCK UrlSearch::bracketedUrl() {
  if (!syntax::beginsWith(rest(), "<http")) return {};
  const TBLOCK inside = rest().from(1).first(kLongestBracketed);
  const int64_t close = inside.find('>');
  if (close < 0) return {};
  at_ = inside.ptr + close + 1;
  return inside.first(static_cast<uint32_t>(close));
}

// Whether the text behind a dot begins a sentence: "... seu contacto.\r\nCom os melhores cumprimentos". Who
// writes a host in pieces has a gap before the dot, too, or no capital.
bool UrlSearch::beginsSentence(const uint8_t* dot) const {
  const auto is = [&](const uint8_t* p, uint32_t classes) { return p < end_ && BitChars[*p] & classes; };
  if (dot == begin_ || is(dot - 1, bitWhite)) return false;
  const auto endsGap = [](uint8_t c) { return c == '.' || isAlphaNum(c); };
  const uint8_t* const word = std::find_if(dot + 1, end_, endsGap);
  const TBLOCK gap = TBLOCK::between(dot + 1, word);
  return gap.any(bitWhite) && is(word, bitUpper) &&
         (is(word + 1, bitLower | bitQuote) || gap.find('\n') >= 0);
}

// "c o m" is read as "com", "co . uk" as "co.uk". Accented letters make another word.
UrlSearch::Tld UrlSearch::readTld(const uint8_t* behindDot) const {
  Tld best;
  std::array<uint8_t, kLongestTld> name;
  uint32_t length = 0;
  bool dotBefore = false;
  const uint8_t* p = behindDot;
  for (uint32_t i = 0; i < kMaxTldPieces; ++i) {
    const uint8_t* const last = p + std::min<ptrdiff_t>(end_ - p, kLongestTld + 1);
    const TBLOCK piece = TBLOCK::between(p, std::find_if_not(p, last, isAlphaNum));
    if (length + piece.len > kLongestTld) break;
    std::copy(piece.begin(), piece.end(), name.begin() + length);
    length += piece.len;
    if (piece.end() != end_ && isAccent(*piece.end())) break;
    bool known = isTld({length, name.data()});
    if (!known && best.length && dotBefore && isTld(piece)) {
      std::copy(piece.begin(), piece.end(), name.begin());
      length = piece.len;
      known = true;
    }
    if (known) best = {name, length, piece.end()};

    p = piece.end();
    if (p == end_ || *p == '/' || *p == '?') break;
    dotBefore = false;
    for (; p != end_ && !isAlphaNum(*p); ++p) {
      if (isAccent(*p)) return best;
      if (*p != '.') continue;
      if (!best.length || beginsSentence(p)) return best;
      dotBefore = true;
    }
    if (p == piece.end() || p == end_) break;
    if (dotBefore && length < kLongestTld) name[length++] = '.';
  }
  return best;
}

// When the words before a host, written together with it, begin with a scheme, they belong to it: returns the
// joined text and moves `start` to its first word.
TBLOCK UrlSearch::joinPieces(TBLOCK host, const uint8_t*& start, Joined& joined) const {
  if (host.len > joined.size() || beginsWithScheme(host)) return host;
  uint8_t* to = std::copy_backward(host.begin(), host.end(), joined.end());
  for (const uint8_t* first = start;;) {
    const uint8_t* last = first;
    while (last != begin_ && !isDomainByte(last[-1])) --last;
    const ptrdiff_t room = to - joined.begin();
    first = last;
    while (first != begin_ && last - first <= room && isDomainByte(first[-1])) --first;
    if (first == last || last - first > room) return host;
    to = std::copy_backward(first, last, to);
    const TBLOCK text = TBLOCK::between(to, joined.end());
    if (!beginsWithScheme(text)) continue;
    start = first;
    return text;
  }
}

// Removes the labels at the end that are top-level domains themselves; the first label stays.
TBLOCK UrlSearch::withoutTlds(TBLOCK host) {
  TBLOCK rest = host;
  for (;;) {
    if (rest.ptr == longHost_.ptr && rest.len == longHost_.len) {
      rest = longHostWithoutTlds_;
      break;
    }
    const TBLOCK label = lastLabel(rest);
    if (label.len == rest.len || !isTld(label)) break;
    rest.len -= label.len + 1;
  }
  if (host.len > kLongestJoin) {
    longHost_ = host;
    longHostWithoutTlds_ = rest;
  }
  return rest;
}

// The path and query behind a host, perhaps after a gap; empty when there is none. A "?" alone ends a
// sentence.
TBLOCK UrlSearch::readPath(const uint8_t* behindHost) {
  const uint8_t* const first = std::find_if(behindHost, end_, isUrlByte);
  if (first == end_ || (*first != '/' && *first != '?')) return {};
  const TBLOCK path = TBLOCK::between(first, urlEnd_(first, end_));
  return *first == '?' && std::ranges::none_of(path, isAlphaNum) ? TBLOCK{} : path;
}

// The cursor is at the last dot of the host.
TBLOCK UrlSearch::bareHost() {
  while (at_ + 1 != end_ && at_[1] == '.') ++at_;
  const Tld tld = readTld(at_ + 1);
  if (!tld.length) return {};

  const uint8_t* hostEnd = at_;
  while (hostEnd != begin_ && !isDomainByte(hostEnd[-1])) --hostEnd;
  const uint8_t* start = domainStart_(hostEnd);
  if (hostEnd - start > kLongestHost) return {};
  Joined joined;
  TBLOCK host = joinPieces(TBLOCK::between(start, hostEnd), start, joined);
  while (!host.empty() && host.front() == '.') host.advance(1);
  while (start != at_ && *start == '.') ++start;
  if (start != begin_ && start[-1] == '@') return {};  // of a mail address

  const bool hasScheme = beginsWithScheme(host);
  host = withoutTlds(host);
  if (!isHostName(host)) return {};

  if (!hasScheme && beginsSentence(at_)) return {};
  const auto mayBeWord = [&] {
    return !hasScheme && !dico_->matchSection(dico_->sectionByName("Tld2"), tld.text());
  };
  if (!isAlphaNum(at_[1]) && mayBeWord()) return {};  // it begins the next sentence
  const TBLOCK path = readPath(tld.end);
  if (path.empty()) {
    if (host.find('.') < 0 && mayBeWord()) return {};
    if (endsUser(TBLOCK::between(tld.end, end_).first(kLongestHost))) return {};
  }
  const TBLOCK found = TBLOCK::between(start, path.empty() ? tld.end : withoutPunctuation(path).end());
  at_ = found.end();
  return joinUrl(text_.at(found), tld.end);
}

}  // namespace

WBLOCK TBLOCKURL::FindUrl(WBLOCK& text, const HSTUFF* dico) {
  UrlSearch search(text, dico);
  const WBLOCK url = text.at(search.next());
  text = text.at(search.rest());
  return url;
}
