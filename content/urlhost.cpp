// Hosts: IP literals, and the domains under which hosts were registered.
#include <algorithm>
#include <charconv>

#include "content/url.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

// A platform whose applications are hosts of their own: NAME, or VERSION-dot-NAME, before this suffix; with a
// region before "REGION.r" and the suffix.
constexpr std::string_view kAppHostSuffix = "appspot.com"sv;

// Whether the last labels of a host are these.
bool endsWithLabels(TBLOCK host, std::string_view labels) {
  const auto n = static_cast<uint32_t>(labels.size());
  return host.len > n && host[host.len - n - 1] == '.' &&
         syntax::equal(host.from(host.len - n), toBlock(labels));
}

// The last n labels, or all when there are fewer.
TBLOCK lastLabels(TBLOCK host, uint32_t n) {
  for (uint32_t i = host.len; i > 0; --i)
    if (host[i - 1] == '.' && !--n) return host.from(i);
  return host;
}

TBLOCK afterFirstDot(TBLOCK host) {
  const int64_t dot = host.find('.');
  return dot < 0 ? TBLOCK{} : host.from(static_cast<uint32_t>(dot + 1));
}

bool isHexNumber(TBLOCK label) {
  return label.len == 10 && syntax::beginsWith(label, "0x");
}

// The IPv4 address that a host is to browsers: up to four numbers, each decimal, octal or hexadecimal, of
// which the last fills what is left. False when it is none.
bool readNumericHost(TBLOCK host, uint32_t& address) {
  address = 0;
  for (uint32_t bits = 32; bits; bits -= 8) {
    const TBLOCK text = TBLOCK::BlockBeforeChar(host, '.');
    const bool isHex = syntax::beginsWith(text, "0x"), isLast = host.empty();
    const std::string_view digits = text.view().substr(isHex ? 2 : 0);
    uint64_t number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number,
                                              isHex                          ? 16
                                              : text.view().starts_with('0') ? 8
                                                                             : 10);
    if (end != digits.data() + digits.size() || (error != std::errc() && !(isHex && digits.empty())))
      return false;
    if (number >> (isLast ? bits : 8)) return false;
    address |= static_cast<uint32_t>(number << (isLast ? 0 : bits - 8));
    if (isLast) return true;
  }
  return false;
}

TBLOCK appDomain(TBLOCK host) {
  const TBLOCK beforeSuffix = host.first(host.len - static_cast<uint32_t>(kAppHostSuffix.size()) - 1);
  host = lastLabels(host, endsWithLabels(beforeSuffix, "r") ? 5 : 3);
  const int64_t version = syntax::find(host, "-dot-");
  return version > 0 ? host.from(static_cast<uint32_t>(version) + 5) : host;
}

// Whether a text is listed in the section of top-level domains.
bool isKnownTld(TBLOCK name, const HSTUFF* dico, const TQKSECTION* tlds) {
  uint8_t cleaned[16];
  if (name.len < sizeof cleaned && !name.all(bitDomain)) {
    uint8_t* const end = std::copy_if(name.begin(), name.end(), cleaned,
                                      [](uint8_t c) { return (BitChars[c] & bitDomain) != 0; });
    name = TBLOCK::between(cleaned, end);
  }
  return dico->matchSection(tlds, name);
}

}  // namespace

TBLOCK IpAddress(TBLOCK text) {
  if (text.empty() || !(isAny(text.front(), bitHexa | bitColon | bitDot) || (text.front() | 0x20) == 'i'))
    return {};
  const auto count = [](TBLOCK b, uint8_t c) { return std::count(b.begin(), b.end(), c); };

  TBLOCK v4 = text;
  if (syntax::beginsWith(v4, "ipv4")) {
    v4.advance(4);
    const TBLOCK bracketed = v4.trimmed();
    if (bracketed.len > 1 && bracketed.front() == '[' && bracketed.back() == ']')
      v4 = bracketed.from(1).first(bracketed.len - 2).trimmed();
  }
  if (const int64_t colon = v4.find(':'); colon >= 0) {
    v4.len = static_cast<uint32_t>(colon);
    if (!v4.empty() && v4.back() == ']') --v4.len;
  }
  if (v4.all(bitIpNumber) && count(v4, '.') == 3) return v4;

  TBLOCK v6 = text;
  if (syntax::beginsWith(v6, "ipv6:")) v6.advance(5);
  if (const size_t port = v6.view().find("]:"); port != std::string_view::npos)
    v6.len = static_cast<uint32_t>(port);
  if (!v6.all(bitHexa | bitColon | bitDot)) return {};
  const auto colons = count(v6, ':');
  const bool isAddress =
      colons == 7 || v6.view().find("::") != std::string_view::npos || (colons == 3 && count(v6, '.') == 3);
  return isAddress ? v6 : TBLOCK{};
}

STR DecimalHost(TBLOCK host) {
  STR decimal;
  uint32_t address = 0;
  if (host.empty() || !isAny(host.front(), bitDigit) || !readNumericHost(host, address)) return decimal;
  for (int shift = 24; shift >= 0; shift -= 8)
    decimal.append(std::to_string(address >> shift & 0xFF)).append(shift ? "." : "");
  return host.view() == decimal ? STR() : decimal;
}

void TBLOCKURL::HostToDomain(TBLOCK host, TBLOCK& domain, TBLOCK& tld, const HSTUFF* dico) {
  domain = host;
  tld = {};
  if (host.empty() || IsIpLiteral(host)) return;
  const TQKSECTION* tlds = dico ? dico->sectionByName("Tld") : nullptr;

  domain = TBLOCK::BlockBeforeChar(host, '#');
  while (!domain.empty() && domain.back() == '.') --domain.len;
  const TBLOCK afterDot = afterFirstDot(domain);
  if (!afterDot.ptr) {
    // An IPv4 address may be written as one number.
    if (!isHexNumber(domain) && !domain.all(bitDigit)) domain = {};
    return;
  }
  if (afterDot.find('.') < 0) {
    tld = afterDot;
    if (tlds && !isKnownTld(tld, dico, tlds)) {
      domain = {};
      return;
    }
  } else if (endsWithLabels(domain, kAppHostSuffix)) {
    domain = appDomain(domain);
    return;
  } else {
    domain = lastLabels(domain, 3);
    tld = afterFirstDot(domain);
    while (!tld.empty() && tld.front() == '.') tld.advance(1);
    if (!tlds || !isKnownTld(tld, dico, tlds)) {
      domain = tld;
      tld = afterFirstDot(domain);
    }
  }

  if (isHexNumber(tld) || (tld.len >= 7 && tld.all(bitDigit))) {
    domain = tld;
    tld = {};
  } else if (domain.len < 3 || domain.front() == '.' || domain.back() == '.') {
    domain = tld = {};
  }
}
