// What is odd about the addresses of links.
#include <algorithm>
#include <cstdlib>

#include "checks/checks.h"
#include "checks/scoring.h"
#include "checks/tracking.h"
#include "core/compare.h"
#include "shapes/mimeoleid.h"
#include "shapes/urlheuristics.h"

namespace {

constexpr uint32_t kFewWords = 511;  // of links, to which more are added
constexpr int32_t kFewLinks = 5;     // of which each is looked at for a random host

// An end tag or the like that slipped into a URL next to a dot.
bool hasTagAtDot(TBLOCK url) {
  if (url.find('<') < 0 && url.find('>') < 0) return false;
  return syntax::containsAny(url, {"<.", "< .", ">.", "> .", ".>", ". >", ".<", ". <"});
}

// Nobody outside can be sent there.
bool isInOwnNetwork(TBLOCK host) {
  TIP address;
  address.setBlock(host);
  return address.isPrivate;
}

// Two links that differ by a short host name before one domain.
bool areForged(const TBLOCKURL& a, const TBLOCKURL& b) {
  const auto isShortHost = [](TBLOCK name) { return name.len == 3 && !syntax::isSame(name, "www"); };
  return a.protocol == upHttp && b.protocol == upHttp && syntax::isSame(a.domain, b.domain) &&
         !syntax::equal(a.host, b.host) && isShortHost(a.hostName()) && isShortHost(b.hostName());
}

// The address names a user, perhaps one that looks like a host.
bool namesUser(const TBLOCKURL& url) {
  return url.protocol & (upWeb | upFtp) && !url.user.empty() && url.password.empty();
}

bool hasRandomHost(const TBLOCKURL& url) {
  return url.protocol != upMailto && CheckRandomUrl(url);
}

void checkIpAddresses(const TLINKVECT& links, Evidence& evidence) {
  int64_t toAddress = 0;  // links to an IP address in place of a host
  int64_t odd = 0;        // those of them without path and port; links with a tag inside count twice
  for (const TLINKITEM& link : links) {
    const TBLOCKURL& url = link.url;
    if (url.protocol == upMailto) continue;
    const bool isAddress = IsIpLiteral(url.host) && !isInOwnNetwork(url.host);
    toAddress += isAddress;
    odd += isAddress && url.path.empty() && url.port.empty();
    if (url.protocol & upWeb && hasTagAtDot(url.url)) odd += 2;
  }
  if (odd && (toAddress <= 1 || std::abs(toAddress - odd) > 1)) evidence.add(50, "Suspicious URL");
  if (toAddress == links.count() && (toAddress == 2 || toAddress == 3)) evidence.add(50, "IP URL");
}

// The words of paths and queries, the last links first.
void checkWords(const TQXMSG& message, const TLINKVECT& links, Evidence& evidence) {
  TBLOCKVECT words;
  for (uint32_t i = links.count(); i-- && words.count() <= kFewWords;) {
    const TBLOCKURL& url = links.get(i)->url;
    if (url.protocol == upMailto) continue;
    for (const TBLOCK text : {url.path, url.query})
      TBLOCK::GetBlockWordList(text, words, bitDash | bitWordSep, UINT32_MAX);
  }
  if (words.count()) checkKeywordBlockList(message, evidence, "HrefWords", words, 0, false, " #");
}

}  // namespace

void checkBlackLinks(const TQXMSG& message, Evidence& evidence) {
  if (!message.links.linksInUse) return;
  const TLINKVECT& links = *message.links.linksInUse;
  const auto any = [&](bool (*is)(const TBLOCKURL& url)) {
    return std::ranges::any_of(links, [=](const TLINKITEM& link) { return is(link.url); });
  };
  if (any(namesUser)) evidence.add(60, "user in link");
  checkIpAddresses(links, evidence);
  if (message.links.linkCounter <= kFewLinks && any(hasRandomHost) && !message.rules.hold("No-EarlySpring"))
    evidence.add(70, "Early spring");
  checkWords(message, links, evidence);
  if (message.textContext.links.count() == 2 && links.count() >= 2 &&
      areForged(links.get(0)->url, links.get(1)->url))
    evidence.add(100, "forged links");
  if (const int32_t code = checkTracking(message)) evidence.add(50, "Tracking" + std::to_string(code));
}
