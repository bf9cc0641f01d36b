// The black and white lists of the configuration. The first entry that fits settles the verdict.
#include <algorithm>

#include "checks/checks.h"

namespace {

// The entry of a list that fits; empty without one.
TBLOCK findEntry(const PatternList& patterns, TBLOCK fact) {
  return patterns.find(fact);
}

// Two steps here: the fact gives a key, and the key gives the entry's text. Sharing the name of
// the overload above lets decide() take either kind of list.
TBLOCK findEntry(const HASHFILE& keys, TBLOCK fact) {
  return keys.getBlock(keys.findKey(fact));
}

void addShortened(STR& text, TBLOCK block, uint32_t limit) {
  TBLOCK::AppendBlockToStr(block.first(limit), text);
  // A 49-character entry with a limit of 40 becomes its first 40 characters and three dots; one of
  // exactly 40 stays whole.
  if (block.len > limit) text += "...";
}

// Whether a fact is on one of its two lists; white comes first.
template <class List>
bool decide(Evidence& evidence, TBLOCK fact, const List& white, const List& black, const char* kind,
            int32_t points) {
  TBLOCK entry = findEntry(white, fact);
  // Noted now, because the search of the black list overwrites the entry.
  const bool isWhite = !entry.empty();
  if (!isWhite) entry = findEntry(black, fact);
  if (entry.empty()) return false;
  STR label = isWhite ? "ClientWhite" : "ClientBlack";
  label.append(kind).append(" : ");
  addShortened(label, entry, 40);
  evidence.add(isWhite ? -points : points, label);
  return true;
}

// White needs every sender of the message, black just one. With no other senders all_of is true,
// so the main sender decides alone. A call that finds an entry ends the || chain, so at most one
// cause is added.
bool decideBySenders(Evidence& evidence, const MailboxFacts& mailboxes, const QxConfig& lists) {
  const PatternList none;
  const auto decideBy = [&](const TMAILBOX& sender, const PatternList& white, const PatternList& black) {
    return decide(evidence, sender.address, white, black, "From", 2009);
  };
  const auto isWhite = [&](const TMAILBOX& sender) { return !lists.whiteFroms.find(sender.address).empty(); };
  const bool mayBeWhite = std::ranges::all_of(mailboxes.otherSenders, isWhite);
  return decideBy(mailboxes.fromMailbox, mayBeWhite ? lists.whiteFroms : none, lists.blackFroms) ||
         std::ranges::any_of(mailboxes.otherSenders, [&](const TMAILBOX& sender) {
           return decideBy(sender, none, lists.blackFroms);
         });
}

bool decideByLinks(Evidence& evidence, const TLINKVECT& links, const QxConfig& lists) {
  // From the last link to the first; the test comes before the decrement, so without links the
  // body doesn't run.
  for (uint32_t i = links.count(); i--;) {
    const TBLOCKURL& url = links.get(i)->url;
    if (decide(evidence, url.domain, lists.whiteDomains, lists.blackDomains, "Domain", 2007) ||
        decide(evidence, url.url, lists.whiteUrls, lists.blackUrls, "Url", 2008))
      return true;
  }
  return false;
}

}  // namespace

void checkBlackAndWhite(const TQXMSG& message, Evidence& evidence) {
  if (!message.config || !message.config->lineCount) return;
  const QxConfig& lists = *message.config;
  if (decideBySenders(evidence, message.mailboxes, lists) ||
      decideByLinks(evidence, message.textContext.links, lists) ||
      decideByLinks(evidence, message.htmlContext.links, lists) ||
      decide(evidence, message.header.hdrSubject, lists.whiteSubjects, lists.blackSubjects, "Subject", 2010))
    return;
  for (const TBLOCK line : message.msg.headerLines)
    if (decide(evidence, line, lists.whiteHeaders, lists.blackHeaders, "Header", 2011)) return;
  if (decide(evidence, message.links.qxPattern.block(), lists.whitePatterns, lists.blackPatterns, "QxPattern",
             2012))
    return;
  // Only a deliverer can be white here, while any client can be black. As the white loop is
  // finished first, a white deliverer outweighs a black client.
  const PatternList none;
  for (const TBLOCK address : message.deliverers())
    if (decide(evidence, address, lists.whiteIps, none, "Ip", 2013)) return;
  for (const TBLOCK address : message.allClients())
    if (decide(evidence, address, none, lists.blackIps, "Ip", 2013)) return;
}
