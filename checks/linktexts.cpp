// What links show, compared with where they lead, and links that are hidden.
#include <algorithm>

#include "checks/checks.h"
#include "checks/scoring.h"
#include "core/compare.h"
#include "core/runs.h"
#include "mime/receivedware.h"

namespace {

// Whether what a link shows and where it leads belong to the same house.
bool isSameHouse(const TBLOCKURL& shown, const TBLOCKURL& url) {
  // Two hosts without a domain are not the same house, or a link with an unknown target could pass
  // as its own.
  return !url.domain.empty() && syntax::equal(shown.domain, url.domain);
}

// Without images, blanks and signs in front.
TBLOCK fromFirstWord(TBLOCK text) {
  for (;;) {
    // Stops at a '!' too, since the placeholders of images begin with one.
    cutBefore(text, [](uint8_t c) { return c == '!' || isSlash(c) || isAny(c, bitLetter | bitDigit); });
    if (text.empty() || text.front() != '!') return text;
    text.advance(syntax::beginsWithAny(text, {"!%IMG%!", "!%CID%!"}) ? 7 : 1);
  }
}

}  // namespace

void checkLinkText(const TQXMSG& message, Evidence& evidence) {
  if (!message.links.linksInUse) return;
  checkKeywordBlockList(message, evidence, "LinkWords", message.htmlContext.orphanTexts, 0, false,
                        " in link words");
  const TQKSECTION* section = message.dico->sectionByName("LinkText");
  // The matches of all links add up and are scored once after the loops, so counts left from
  // before must go first.
  message.dico.clearMatchCount(section);
  for (const TLINKITEM& link : *message.links.linksInUse)
    for (const TBLOCK text : link.texts) message.dico.scanBlock("LinkText", text, false);
  addSectionScore(message, evidence, section, 0, " in link text");
}

void checkHiddenUrl(const TQXMSG& message, Evidence& evidence) {
  if (std::max(message.htmlContext.urlDecodeCount, message.textContext.urlDecodeCount) > 0)
    evidence.add(90, "$Hidden url(s)");
  if (message.htmlContext.flags & hcfHideHrefUrl && !message.rules.hold("No-hidehrefurl"))
    evidence.add(90, "Hide href url");
}

// The first finding ends the check, so a message gets one cause here at most, however many links
// are forged.
void checkPhishing(const TQXMSG& message, Evidence& evidence) {
  if (!message.links.linksInUse) return;
  for (const TLINKITEM& link : *message.links.linksInUse)
    for (const TBLOCK given : link.texts) {
      const TBLOCK text = fromFirstWord(given);
      // Words that aren't an address promise no target, so there is nothing to compare.
      if (!IsAbsoluteUrl(text) && !text.view().starts_with("//")) continue;
      TBLOCKURL shown;
      shown.parseUrl(text, &message.dico.index());
      if (shown.protocol == upHttps && link.url.protocol != upHttps && !isSameHouse(shown, link.url)) {
        evidence.add(40, "Forged HTTPS");
        return;
      }
      // A numeric target is forged only behind a shown name. Private addresses are left out, as
      // devices at home or in an office are often linked so.
      if (IsIpLiteral(link.url.host) && !isPrivateIp(link.url.host) && !IsIpLiteral(shown.host)) {
        evidence.add(80, "Forged IP link");
        return;
      }
    }
}
