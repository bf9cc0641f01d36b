/*
 * Tells the writer of a list why an entry can't fit and what to write instead. faultOfEntry strips
 * the stars at the ends, turns away pasted signs and hands the entry to the function for its kind
 * of list. Several of these build an example that the entry would fit, send it through the same
 * parsers that messages go through, and find a fault when it comes back changed. Entries for
 * links, headers and Subjects also pass a last test for stars and remarks inside. An empty string
 * means no fault all along.
 */
#include "checks/listentries.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstdio>

#include "content/url.h"
#include "core/ascii.h"
#include "core/charset.h"
#include "core/compare.h"
#include "mime/mailbox.h"

namespace {

// An entry without the stars at its ends.
struct Pattern {
  // The front star goes before the end is looked at, so a lone "*" is open with an empty text and
  // not counted twice. "*shop*" becomes "shop", open and going on.
  explicit Pattern(std::string_view entry) : text(entry), open(text.starts_with('*')) {
    text.remove_prefix(open);
    goesOn = text.ends_with('*');
    text.remove_suffix(goesOn);
  }
  // A view into the caller's entry, which must outlive the pattern.
  std::string_view text;
  bool open;            // anything may stand before the text
  bool goesOn = false;  // and behind it
};

// Only sequences of two bytes or more count, so a single byte such as F6, an accented letter in
// Windows-1252, doesn't.
bool hasUtf8(TBLOCK text) {
  for (uint32_t length, character; !text.empty(); text.advance(length))
    if ((length = Utf8ToUc(text, character)) > 1) return true;
  return false;
}

// Hardly any mail names a domain in other letters, whatever programs show.
std::string faultOfLetters(TBLOCK domain) {
  // Looks at bytes, so letters in UTF-8 and in Windows-1252 are both refused.
  const bool isPlain = std::ranges::all_of(domain, [](uint8_t c) { return c < 0x80; });
  return isPlain ? "" : "domains are written in ASCII, such as xn--mller-kva.de";
}

std::string faultOfDomain(TBLOCK entry, const HSTUFF& dictionary) {
  // An entry can fit only if it is exactly what HostToDomain makes of a host, since that is what
  // links are compared by.
  const auto isDomain = [&](const std::string& host) {
    TBLOCK domain, tld;
    TBLOCKURL::HostToDomain(toBlock(host), domain, tld, &dictionary);
    return domain.equals(entry);
  };
  const std::string text(entry.view());
  // A single colon sets off a port, as in shop.com:8080; an IPv6 address has at least two and goes
  // on to the test below.
  const bool hasPort = std::ranges::count(text, ':') == 1;
  if (entry.all(bitDomain | bitColon) && !hasPort) {
    if (isDomain(text)) return {};
    if (isDomain("www." + text))
      return "no public domain ends so, and only its subdomains are found: write *" + text +
             "* into the list of URLs";
  }
  if (std::string fault = faultOfLetters(entry); !fault.empty()) return fault;
  while (!entry.empty() && !(BitChars[entry.front()] & (bitAlpha | bitDigit))) entry.advance(1);
  // The signs in front are gone by now, so "*.shop.com" is parsed as shop.com and the advice can
  // name that domain. Without any domain, as for "shop", it names example.com.
  TBLOCKURL url;
  url.parseUrl(entry, &dictionary);
  return "links are known by their domain alone, such as " +
         std::string(url.domain.empty() ? "example.com" : url.domain.view());
}

std::string faultOfDigest(TBLOCK entry) {
  // Digits and capitals only: the same digest in small letters is a fault.
  const bool isDigest = entry.len == 32 && std::ranges::all_of(entry.view(), [](char c) {
                          return isDigit(c) || (c >= 'A' && c <= 'F');
                        });
  return isDigest ? ""
                  : "it must be the field QXPattern of a message: 32 digits, the letters among them capitals";
}

// What is meant by more or less than an address: the first one, all of a domain, or hosts below it.
std::string addressIn(std::string_view text) {
  const auto isOfUser = [](char c) { return BitChars[static_cast<uint8_t>(c)] & bitDomain || c == '+'; };
  const auto isOfDomain = [](char c) { return (BitChars[static_cast<uint8_t>(c)] & bitDomain) != 0; };
  const size_t at = text.find('@');
  std::string user = "*";
  if (at != text.npos) {
    size_t start = at;
    while (start && isOfUser(text[start - 1])) --start;
    if (start < at) user = text.substr(start, at - start);
    text.remove_prefix(at + 1);
  }
  // "*@*.shop.com" means the hosts below shop.com, which "*.shop.com" says without the @.
  if (text.starts_with("*.") && user == "*") return std::string(text);
  const std::string_view domain(text.begin(), std::ranges::find_if_not(text, isOfDomain));
  const bool isWhole = domain.find('.') != domain.npos && domain.front() != '.' && domain.back() != '.';
  return user + '@' + std::string(isWhole ? domain : "partner.example");
}

// A sign that nobody types, such as a blank that came along from a web page: its code, 0 without one.
uint32_t pastedSign(TBLOCK text) {
  for (uint32_t length, character; !text.empty(); text.advance(length)) {
    length = Utf8ToUc(text, character);
    // Besides blanks, the range from 2000 holds signs without width and typographic quotes, such
    // as U+200B and U+201D.
    if (character == 0xA0 || character == 0xAD || (character >= 0x2000 && character < 0x2070) ||
        character == 0x3000 || character == 0xFEFF)
      return character;
  }
  return 0;
}

// The tests go from the particular to the general: the last one only knows that the entry isn't an
// address, so faults with better advice must be found before it.
std::string faultOfSender(const Pattern& entry, const HSTUFF& dictionary) {
  const size_t at = entry.text.rfind('@');
  const bool isHost = at != entry.text.npos || (!entry.goesOn && entry.text.find('.') != entry.text.npos);
  // Without an @, rfind gives npos and at + 1 wraps to 0, so the whole text is taken as the host.
  const std::string_view host = isHost ? entry.text.substr(at + 1) : "";
  if (std::string fault = faultOfLetters(toBlock(host)); !fault.empty()) return fault;
  const size_t odd = entry.text.find_first_of("?!");
  // Without an @ find gives npos, so the sign counts wherever it stands.
  if (odd != entry.text.npos && odd < entry.text.find('@'))
    return std::string("\"") + entry.text[odd] +
           "\" belongs to the address here: only a star at an end has a meaning";
  const bool isDomain = entry.open && !entry.goesOn &&
                        toBlock(entry.text).first(1).any(bitAlpha | bitDigit) &&
                        entry.text.find('.') != entry.text.npos && entry.text.find('@') == entry.text.npos;
  if (isDomain)
    return "lets other domains in, such as other" + std::string(entry.text) + ": write *@" +
           std::string(entry.text) + " and *." + std::string(entry.text);
  // What an address that fits may look like.
  std::string address(entry.text);
  const bool hasAt = address.find('@') != address.npos;
  if (entry.open) address.insert(0, hasAt || address.empty() ? "a" : "a@a");
  if (entry.goesOn) address += address.find('@') == address.npos ? "a@a.example" : "a.example";
  const std::string text = '<' + address + '>';  // where less is asked of an address
  const TMAILBOX found = ParseMailBox(toBlock(text), &dictionary);
  // "@shop.com" without a star in front has no user, and no sender's address looks so.
  const bool hasName = entry.open || !entry.text.starts_with('@');
  if (found.address.equals(toBlock(address)) && hasName && entry.text.find('*') == entry.text.npos)
    return hasUtf8(toBlock(address)) ? "letters beyond ASCII are compared in Windows-1252, not in UTF-8" : "";
  return "senders are addresses, such as " + addressIn(entry.text);
}

std::string faultOfClient(const Pattern& entry) {
  // What an address that fits may look like.
  std::string address(entry.text);
  uint8_t bytes[16];
  const bool isVersion6 = address.find(':') != address.npos;
  if (isVersion6) {
    char usual[INET6_ADDRSTRLEN] = "";
    // A piece of an IPv6 address can't be parsed, so only its characters are checked.
    if (entry.open || entry.goesOn) {
      if (address.find_first_not_of("0123456789abcdefABCDEF:.") == address.npos) return {};
    } else if (inet_pton(AF_INET6, address.c_str(), bytes) == 1) {
      // An address has many spellings but is compared in one: 2001:DB8:0::1 must be written
      // 2001:db8::1.
      inet_ntop(AF_INET6, bytes, usual, sizeof usual);
      if (TBLOCK::EqualFolded(toBlock(address), toBlock(usual))) return {};
      return "it is written " + std::string(usual);
    }
  }
  const auto missing = [&] { return std::ranges::count(address, '.') < 3; };
  if (entry.goesOn) {
    if (address.empty() || address.back() == '.') address += '0';
    while (missing()) address += ".0";
  }
  if (entry.open) {
    if (address.front() == '.') address.insert(0, "0");
    while (missing()) address.insert(0, "0.");
  }
  if (inet_pton(AF_INET, address.c_str(), bytes) == 1) return {};
  const bool isNetwork = entry.text.find_first_of("/-") != entry.text.npos;
  address.resize(std::min(address.find_first_not_of("0123456789."), address.size()));
  return "clients are addresses or their beginnings, such as " +
         (!isNetwork && inet_pton(AF_INET, address.c_str(), bytes) == 1 ? address
          : isVersion6                                                  ? "2001:db8:*"
                                                                        : "198.51.100.*");
}

// The host in a pattern for links; empty when it may be a piece of a path.
TBLOCK hostIn(const Pattern& entry, const HSTUFF& dictionary) {
  const size_t scheme = entry.text.find("://");
  const std::string_view rest = entry.text.substr(scheme == entry.text.npos ? 0 : scheme + 3);
  const TBLOCK host = toBlock(rest.substr(0, rest.find_first_of("/:?#")));
  // Without a dot rfind + 1 wraps to 0, the end is the whole host, and the test of the lengths
  // below says it isn't known.
  const TBLOCK end = host.from(static_cast<uint32_t>(host.view().rfind('.') + 1));
  const bool isKnown = end.len < host.len && dictionary.hashedFind("Tld", end);
  // A host is sure after a scheme or with a known end. "*müller.com*" is one where com is listed,
  // while the html in "*straße.html*" is not, so that piece of a path may keep its letters.
  return scheme != entry.text.npos || isKnown ? host : TBLOCK{};
}

std::string faultOfUrl(const Pattern& entry, const HSTUFF& dictionary) {
  if (std::string fault = faultOfLetters(hostIn(entry, dictionary)); !fault.empty()) return fault;
  // A copy, because DecodeUrl gets it writable and the entry is still needed for the comparison.
  std::string decoded(entry.text);
  int32_t obfuscations = 0;
  const TBLOCK url = DecodeUrl(writable(decoded), obfuscations, false);
  if (url.view() != entry.text) return "links are compared decoded: " + std::string(url.view());
  TBLOCK rest = url;
  if (!entry.open && TBLOCKURL::ParseBlockUrlProtocol(rest) == upNone &&
      entry.text.find(':') == entry.text.npos)
    return "most links begin with https://, so write *" + std::string(entry.text) + (entry.goesOn ? "*" : "");
  return {};
}

std::string faultOfHeader(const Pattern& entry) {
  // Up to the first colon, or the whole text if there is none.
  const std::string_view name = entry.text.substr(0, entry.text.find(':'));
  const bool isName = std::ranges::all_of(name, [](char c) { return c > ' ' && c < 127 && c != '='; });
  const bool isWhole = name.size() < entry.text.size();
  // Fields beginning with X- are spared: "X-Tool: Büro*" passes, "From: Müller*" doesn't.
  if (isName && isWhole && !syntax::beginsWith(toBlock(name), "X-") && hasUtf8(toBlock(entry.text)))
    return "most mail has such letters encoded there; senders and Subjects have lists of their own";
  // A name without its colon needs the star: "X-Own*" passes, "X-Mailer" alone fits no line. The
  // blank in "Own Tool*" keeps it from being a name.
  if (entry.open || (isName && (isWhole || entry.goesOn))) return {};
  return "lines of the header begin with the field's name, such as X-Mailer: Own Tool*";
}

// Of an entry that may hold anything. Subjects may have *emphasis* and hotels 5* of their own.
std::string faultOfText(const Pattern& entry, bool isSubject) {
  const size_t star = entry.text.find('*');
  const bool alone = star != entry.text.npos && entry.text.find('*', star + 1) == entry.text.npos;
  // An entry that isn't open can't begin with a star, so star is at least 1 when the character
  // before it is read.
  if (alone && !(isSubject && (entry.open || isDigit(entry.text[star - 1]))))
    return "a star inside stands for itself, only one at an end for any text";
  const size_t mark = entry.text.find(" # ");
  // A small letter must follow, as "# weekly" is likely a remark but "# 12" a number.
  if (mark != entry.text.npos && toBlock(entry.text.substr(mark + 3)).first(1).any(bitLowerA))
    return "a remark needs a line of its own";
  return {};
}

// Gets the entry with its stars, so these beginnings count only where no star stands in front.
std::string faultOfSubject(TBLOCK entry) {
  if (hasUtf8(entry)) return "most Subjects are compared without accents, so write only ASCII";
  if (TBLOCK::IsBlockPrefixedByStr(entry, "subject: "))
    return "only what stands behind \"Subject: \" is compared";
  if (entry.view().starts_with("=?")) return "Subjects are compared decoded";
  if (entry.len > 2 && entry.front() == '/' && (entry.back() == '/' || entry.view().ends_with("/i")))
    return "the slashes belong to the text: write *minutes* for what may stand anywhere";
  return {};
}

}  // namespace

std::string faultOfEntry(ListKind kind, TBLOCK text, const HSTUFF& dictionary) {
  const Pattern entry(text.view());
  if (entry.text.empty()) return {};  // fits everything
  // Subjects and headers hold free text, where such signs can occur.
  if (const uint32_t sign = pastedSign(text); sign && kind != ListKind::subject && kind != ListKind::header) {
    char code[16];
    snprintf(code, sizeof code, "U+%04X", sign);
    return std::string("has a sign that no mail has there, ") + code + ": type it anew, don't paste it";
  }
  std::string fault;
  switch (kind) {
    case ListKind::domain:
      return faultOfDomain(text, dictionary);
    case ListKind::qxpattern:
      return faultOfDigest(text);
    case ListKind::from:
      return faultOfSender(entry, dictionary);
    case ListKind::ip:
      return faultOfClient(entry);
    case ListKind::url:
      fault = faultOfUrl(entry, dictionary);
      break;
    case ListKind::header:
      fault = faultOfHeader(entry);
      break;
    case ListKind::subject:
      fault = faultOfSubject(text);
      break;
  }
  // The kinds that may hold anything come here; the others have returned from the switch. The
  // particular fault goes before the general one.
  return fault.empty() ? faultOfText(entry, kind == ListKind::subject) : fault;
}
