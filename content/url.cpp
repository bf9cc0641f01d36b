// The parts of a URL, its scheme, and the comparison of URLs.
#include "content/url.h"

#include <algorithm>
#include <functional>

#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

// In the order of their bits, from upHttp on.
constexpr std::string_view kUrlProtocols[] = {"http"sv, "https"sv, "ftp"sv,        "news"sv, "mailto"sv,
                                              "file"sv, "cid"sv,   "javascript"sv, "tel"sv};
// The length of "javascript". A longer name in the table needs a higher value, or its colon won't
// be found.
constexpr uint32_t kLongestProtocol = 10;

constexpr auto endsAuthority = oneOf<"/\\?#">;
constexpr auto isQueryStart = [](uint8_t c) { return c == '?' || c == '#'; };

TBLOCK afterLastSlash(TBLOCK text) {
  uint32_t start = text.len;
  while (start && !isSlash(text[start - 1])) --start;
  return text.from(start);
}

}  // namespace

uint32_t TBLOCKURL::ParseBlockUrlProtocol(TBLOCK& text) {
  uint32_t protocol = upNone;
  const int64_t colon = text.first(kLongestProtocol + 1).find(':');
  // Needs a name before the colon and something behind it, so a bare "http:" has no scheme and its
  // "http" is later read as the host.
  if (colon > 0 && colon + 1 < int64_t{text.len}) {
    const TBLOCK name = text.first(static_cast<uint32_t>(colon));
    const auto found = std::ranges::find_if(kUrlProtocols, [&](std::string_view p) {
      return p.size() == name.len && syntax::equal(name, toBlock(p));
    });
    if (found != std::end(kUrlProtocols)) {
      // The position in the table gives the bit: "mailto" is at 4, and 2 << 4 is 32, upMailto. The
      // table and the enum must keep the same order.
      protocol = upHttp << (found - kUrlProtocols);
      text.advance(name.len + 1);
    }
  }
  // Any number of slashes goes, also where there was no scheme.
  cutBefore(text, std::not_fn(isSlash));
  return protocol;
}

TBLOCK UrlUser(TBLOCK url) {
  const uint32_t protocol = TBLOCKURL::ParseBlockUrlProtocol(url);
  if (!(protocol & (upMaybeWeb | upFtp | upFile))) return {};
  TBLOCK rest = url;
  const std::string_view host = cutBefore(rest, endsAuthority).view();
  // The last "@" counts, since a user name may contain others: "a@b@H" gives "a@b@".
  const size_t at = host.rfind('@');
  return at == std::string_view::npos ? TBLOCK{} : url.first(static_cast<uint32_t>(at + 1));
}

void TBLOCKURL::parseUrl(TBLOCK text, const HSTUFF* dico) {
  if (text.empty()) return;
  url = text;
  TBLOCK rest = text;
  protocol = ParseBlockUrlProtocol(rest);
  switch (protocol) {
    case upCid:
      file = rest;
      break;
    case upTel:
      // Moves `rest` behind the ";", so the number itself isn't kept and the query of
      // "tel:0100;ext=12" is "ext=12".
      TBLOCK::BlockBeforeChar(rest, ';');
      query = rest;
      break;
    case upMailto: {
      const TBLOCK address = TBLOCK::BlockBeforeChar(rest, '?');
      query = rest;
      host = address;
      user = TBLOCK::BlockBeforeChar(host, '@');
      break;
    }
    default: {
      path = textBefore(textBefore(rest, '#'), '?');
      // Still the length of host and path together; it has to be used before the host is cut off
      // below.
      rest.advance(path.len);
      cutBefore(rest, std::not_fn(isQueryStart));
      query = rest;
      host = cutBefore(path, isSlash);
      cutBefore(path, std::not_fn(isSlash));
      file = afterLastSlash(path);
      doubleDot = host.view().find("..") != std::string_view::npos;
      const size_t at = host.view().rfind('@');
      // With nothing behind the "@" there is no user: "H@" stays the host and loses its "@" in the
      // trimming below.
      if (at == std::string_view::npos || at + 1 == host.len) break;
      user = host.first(static_cast<uint32_t>(at));
      // Must come before the password is split off, while user.len still covers both: for
      // "U:P@H:8080" it skips 4 bytes, and only then does the user shrink to "U".
      host.advance(user.len + 1);
      if (const size_t colon = user.view().rfind(':'); colon != std::string_view::npos) {
        password = user.from(static_cast<uint32_t>(colon + 1));
        user.len = static_cast<uint32_t>(colon);
      }
    }
  }
  const TBLOCK hostPart = host;
  const int64_t bracket = !host.empty() && host.front() == '[' ? host.find(']') : -1;
  // The colons within the brackets don't start a port. In "[::1]:80" the bracket is at 4, so the
  // host is "::1" and the port starts at 6.
  if (bracket > 0 && host.first(static_cast<uint32_t>(bracket)).find(':') > 0) {  // of an IPv6 address
    host = hostPart.first(static_cast<uint32_t>(bracket)).from(1);
    port = hostPart.from(static_cast<uint32_t>(bracket) + 2);
    HostToDomain(host, domain, tld, dico);
    return;
  }
  host = TBLOCK::BlockBeforeChar(host, ':');
  // Taken before the host is trimmed, because it relies on the host's full length. Without a colon
  // the place lies behind the end and the port is empty.
  port = hostPart.from(host.len + 1);
  const auto isHost = [](uint8_t c) { return (BitChars[c] & bitHost) != 0; };
  while (!host.empty() && host.back() == '.') --host.len;
  while (!host.empty() && !isHost(host.back())) --host.len;
  // With the trimming above, "(H.com)." becomes "H.com".
  cutBefore(host, isHost);
  HostToDomain(host, domain, tld, dico);
}

ComparableUrl::ComparableUrl(TBLOCK url) : text(url) {
  // Has to go before the scheme is read, which ends at the first colon and would otherwise be
  // taken as "blocked".
  if (syntax::beginsWith(text, "blocked::")) text.advance(9);
  protocol = TBLOCKURL::ParseBlockUrlProtocol(text);
  while (text.len > 1 && BitChars[text.back()] & bitUrlAllowed) --text.len;
  if (syntax::beginsWith(text, "www.")) text.advance(4);
}

bool ComparableUrl::beginsWith(const ComparableUrl& b) const {
  if (protocol != b.protocol && protocol != upNone && b.protocol != upNone) return false;
  return !b.text.empty() && b.text.len <= text.len && syntax::equal(text.first(b.text.len), b.text);
}

bool TBLOCKURL::CompareUrl(TBLOCK a, TBLOCK b) {
  return ComparableUrl(a).beginsWith(ComparableUrl(b));
}

TBLOCK TBLOCKURL::hostName() const {
  // An IPv4 address has enough dots to pass the count, so it is excluded by itself.
  if (IsIpLiteral(host) || std::ranges::count(host, '.') < 2) return {};
  return host.first(static_cast<uint32_t>(host.find('.')));
}

TBLOCK TBLOCKURL::BlockTld(TBLOCK host) {
  // Without a dictionary this is just the last label: "uk" for "A.co.uk", where HostToDomain can
  // give "co.uk".
  const size_t dot = host.view().rfind('.');
  return dot == std::string_view::npos ? TBLOCK{} : host.from(static_cast<uint32_t>(dot + 1));
}

bool TBLOCKURL::isCommonTld() const {
  return syntax::isAnyOf(tld, {"com", "info", "fr", "net", "org", "biz"});
}
