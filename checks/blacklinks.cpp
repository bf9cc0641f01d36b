// What is odd about the addresses of links.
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
  return containsAny(url, {"<.", "< .", ">.", "> .", ".>", ". >", ".<", ". <"});
}

// Nobody outside can be sent there.
bool isInOwnNetwork(TBLOCK host) {
  TIP address;
  address.setBlock(host);
  return address.isPrivate;
}

// Two links that differ by a short host name before one domain.
bool areForged(const TBLOCKURL& a, const TBLOCKURL& b) {
  const auto isShortHost = [](TBLOCK name) { return name.len == 3 && !TBLOCK::BlockCompareStr(name, "www"); };
  return a.protocol == upHttp && b.protocol == upHttp && isSame(a.domain, b.domain) &&
         !TBLOCK::EqualFolded(a.host, b.host) && isShortHost(a.hostName()) && isShortHost(b.hostName());
}

}  // namespace

void checkBlackLinks(const TQXMSG& message, Evidence& evidence) {
  if (!message.links.linksInUse) return;
  const TLINKVECT& links = *message.links.linksInUse;
  const uint32_t count = links.count();
  bool withUser = false, withRandomHost = false;
  int64_t suspicious = 0, toAddress = 0;
  TBLOCKVECT words;
  for (uint32_t i = count; i--;) {
    const TBLOCKURL& url = links.get(i)->url;
    withUser |= url.protocol & (upWeb | upFtp) && !url.user.empty() && url.password.empty();
    if (url.protocol == upMailto) continue;
    if (IsIpLiteral(url.host) && !isInOwnNetwork(url.host)) {
      ++toAddress;
      if (url.path.empty() && url.port.empty()) ++suspicious;
    }
    if (words.count() <= kFewWords)
      for (const TBLOCK text : {url.path, url.query})
        TBLOCK::GetBlockWordList(text, words, bitDash | bitWordSep, UINT32_MAX);
    withRandomHost |= message.links.linkCounter <= kFewLinks && CheckRandomUrl(url);
    if (url.protocol & upWeb && hasTagAtDot(url.url)) suspicious += 2;
  }

  if (withUser) evidence.add(60, "user in link");
  if (suspicious && (toAddress <= 1 || std::abs(toAddress - suspicious) > 1))
    evidence.add(50, "Suspicious URL");
  if (toAddress == count && (count == 2 || count == 3)) evidence.add(50, "IP URL");
  if (withRandomHost && !message.rules.hold("No-EarlySpring")) evidence.add(70, "Early spring");
  if (words.count()) checkKeywordBlockList(message, evidence, "HrefWords", words, 0, false, " #");
  if (message.textContext.links.count() == 2 && count >= 2 && areForged(links.get(0)->url, links.get(1)->url))
    evidence.add(100, "forged links");
  if (const int32_t code = checkTracking(message)) evidence.add(50, "Tracking" + std::to_string(code));
}
