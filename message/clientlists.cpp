// The black and white lists of the configuration. The first entry that fits settles the verdict.
#include "message/tqxmsg.h"

namespace {

// The entry of a list that fits; empty without one.
TBLOCK findEntry(const PatternList& patterns, TBLOCK fact) {
  return patterns.find(fact);
}

// The overloads let decide treat patterns and exact keys alike. For a key that isn't found the
// result must be empty, since decide takes anything else for a hit.
TBLOCK findEntry(const HASHFILE& keys, TBLOCK fact) {
  return keys.getBlock(keys.findKey(fact));
}

// Keeps labels short: of an entry of 50 characters and a limit of 40, the first 40 are added and
// then three dots.
void AppendBlockToStr(STR& text, TBLOCK block, uint32_t limit) {
  TBLOCK::AppendBlockToStr(block.first(limit), text);
  if (block.len > limit) text += "...";
}

// Whether a fact is on one of its two lists; white comes first.
template <class List>
bool decide(TQXMSG& message, TBLOCK fact, const List& white, const List& black, const char* kind,
            int32_t points) {
  TBLOCK entry = findEntry(white, fact);
  const bool isWhite = !entry.empty();
  // The black list is searched only without a white entry, so a fact on both lists is white. A
  // white sender gives -2009 points and a label that begins with "ClientWhiteFrom : ".
  if (!isWhite) entry = findEntry(black, fact);
  if (entry.empty()) return false;
  STR label = isWhite ? "ClientWhite" : "ClientBlack";
  label.append(kind).append(" : ");
  AppendBlockToStr(label, entry, 40);
  message.addToSpamScore(isWhite ? -points : points, label.c_str());
  return true;
}

bool decideByLinks(TQXMSG& message, const TLINKVECT& links, const QxConfig& lists) {
  // Goes from the last link to the first and tries both domain and URL of a link before the next
  // one. A black URL in the last link thus outweighs a white domain in the first.
  for (uint32_t i = links.count(); i--;) {
    const TBLOCKURL& url = links.get(i)->url;
    if (decide(message, url.domain, lists.whiteDomains, lists.blackDomains, "Domain", 2007) ||
        decide(message, url.url, lists.whiteUrls, lists.blackUrls, "Url", 2008))
      return true;
  }
  return false;
}

}  // namespace

// The order of the checks is their priority: sender, links of the text, links of the HTML,
// Subject, header lines, pattern, IPs. Each kind has its own number of points, so the score tells
// which one decided. qxPattern must be set before this runs, or its lists are searched for the
// wrong text.
void TQXMSG::checkBlackAndWhite() {
  if (!config || !config->lineCount) return;
  const QxConfig& lists = *config;
  if (decide(*this, fromMailbox.address, lists.whiteFroms, lists.blackFroms, "From", 2009) ||
      decideByLinks(*this, textContext.links, lists) || decideByLinks(*this, htmlContext.links, lists) ||
      decide(*this, hdrSubject, lists.whiteSubjects, lists.blackSubjects, "Subject", 2010))
    return;
  for (const TBLOCK line : msg.headerLines)
    if (decide(*this, line, lists.whiteHeaders, lists.blackHeaders, "Header", 2011)) return;
  if (decide(*this, qxPattern.block(), lists.whitePatterns, lists.blackPatterns, "QxPattern", 2012)) return;
  for (const TBLOCK address : ip)
    if (decide(*this, address, lists.whiteIps, lists.blackIps, "Ip", 2013)) return;
}
