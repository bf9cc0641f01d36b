// TBLOCKURL: one parsed URL, as views into its text, and what can be asked about URLs and hosts.
#pragma once

#include <cstdint>

#include "core/compare.h"
#include "core/str.h"
#include "core/tblock.h"
#include "core/tblockvect.h"
#include "core/wblock.h"
#include "dictionary/tqxdico.h"

enum UrlProtocol : uint32_t {
  upNone = 1,
  upHttp = 2,
  upHttps = 4,
  upFtp = 8,
  upNews = 16,
  upMailto = 32,
  upFile = 64,
  upCid = 128,
  upJavascript = 256,
  upTel = 512,

  upWeb = upHttp | upHttps,
  upMaybeWeb = upNone | upWeb,  // web addresses are often written without their scheme
};

constexpr uint32_t kShortestBase64 = 9;  // of a run in a URL that can hide an address

// What browsers take for a slash. A predicate as an object is inlined where a function is called.
inline constexpr auto isSlash = [](uint8_t c) { return c == '/' || c == '\\'; };

struct TBLOCKURL {
  uint32_t protocol = upNone;
  TBLOCK url;   // the whole
  TBLOCK host;  // mailto: what follows the first "@"
  TBLOCK path, file, query, port;
  TBLOCK tld;  // top-level domain of the host
  TBLOCK user, password;
  TBLOCK domain;  // registered domain of the host
  bool doubleDot = false;

  // Fills a fresh record. Without a dictionary top-level domains aren't checked.
  void parseUrl(TBLOCK text, const HSTUFF* dico);
  TBLOCK hostName() const;  // the first label of a host with at least three
  bool isCommonTld() const;

  // The scheme at the start of text, which moves behind it and its slashes.
  static uint32_t ParseBlockUrlProtocol(TBLOCK& text);
  // Whether b designates the start of a: not symmetric.
  static bool CompareUrl(TBLOCK a, TBLOCK b);
  static TBLOCK BlockTld(TBLOCK host);  // for other programs
  // The registered domain and the top-level domain of a host; empty views when it has none.
  static void HostToDomain(TBLOCK host, TBLOCK& domain, TBLOCK& tld, const HSTUFF* dico);

  // The next URL in running text, which moves behind it; empty, text used up, when there is none. A host
  // written in pieces is repaired in place.
  static WBLOCK FindUrl(WBLOCK& text, const HSTUFF* dico);
  // The next URL nested in a URL, decoded into `out`; its offset, or -1.
  static int32_t GetSubUrl(TBLOCK& url, STR& out, const HSTUFF* dico);
  static int32_t GetSubBase64Url(TBLOCK& url, STR& out, const HSTUFF* dico);
  // Whether a link unsubscribes, by the words before it or by itself. found: those words and what follows.
  static bool CheckUnsub(TBLOCK url, TBLOCK before, TBLOCK& found, TQXDICO& dico, TBLOCKVECT& words);
};

// A URL as CompareUrl sees it. Whoever compares one URL with many makes it once.
struct ComparableUrl {
  ComparableUrl() = default;
  explicit ComparableUrl(TBLOCK url);
  bool beginsWith(const ComparableUrl& b) const;

  uint32_t protocol = upNone;
  TBLOCK text;  // without scheme, "www." and the punctuation at its end
};

// Whether a URL names a host of its own: it has a known scheme or begins with "www.".
inline bool IsAbsoluteUrl(TBLOCK url) {
  return TBLOCKURL::ParseBlockUrlProtocol(url) != upNone || syntax::beginsWith(url, "www.");
}

// Whether a URL brings its content along with the message, so that programs show it.
inline bool IsEmbedded(TBLOCK url) {
  return syntax::beginsWithAny(url.leftTrimmed(), {"data:", "cid:"});
}

// Decodes a URL in place; raises `obfuscations` when it looks disguised.
WBLOCK DecodeUrl(WBLOCK url, int32_t& obfuscations, bool decodeReserved);

// The user name and password before the host, with the "@" behind them; empty without any.
TBLOCK UrlUser(TBLOCK url);

// Writes a host that is an IPv4 address in other numbers, such as "0x7f000001" or "127.1", in four decimal
// ones; empty for any other host.
STR DecimalHost(TBLOCK host);

// The address in a text that is an IP literal, also behind "ipv4" or "ipv6:" and before a port; empty in any
// other: one rule for hosts and relay records alike.
TBLOCK IpAddress(TBLOCK text);
inline bool IsIpLiteral(TBLOCK text) {
  return !IpAddress(text).empty();
}
