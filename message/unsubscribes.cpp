// How the message says that one can unsubscribe.
#include "core/runs.h"
#include "message/stages.h"

namespace {

constexpr uint32_t kMailtoLength = 7;  // "mailto:"

// The entries of a List-Unsubscribe value: in angle brackets or between commas, with comments in parentheses.
void addEntries(TBLOCK value, TBLOCKVECT& entries) {
  // For "(x) <a>, b" the comment is skipped, "a" is taken from its brackets, comma and spaces are
  // stepped over, and "b" runs to the end.
  while (!value.empty()) {
    const uint8_t c = value.front();
    if (c == '(' || c == '<') {
      const TBLOCK inside =
          TBLOCK::BlockNextToken(value, static_cast<char>(c), c == '(' ? ')' : '>', true, false);
      // Two more than the inside, for the opening and closing characters.
      value.advance(inside.len + 2);
      if (c == '<') entries.addName(inside.trimmed());
    } else if (c == ' ' || c == ',') {
      value.advance(1);
    } else {
      // The first byte is no comma here, so at least one byte is taken and the loop moves on.
      // Spaces within such an entry stay in it.
      entries.addName(cutBefore(value, [](uint8_t b) { return b == ','; }).trimmed());
    }
  }
}

}  // namespace

// The header's entries come first, then the links of the HTML part and of the text part. The
// addresses and domains are drawn from the joint list, so that list must be complete before the
// last loop.
void readUnsubscribes(const TQXMSG& message, UnsubscribeFacts& out) {
  for (const TBLOCK value : message.links.listUnsubscribe) addEntries(value, out.unsubHeaderUrl);
  for (const TBLOCK url : out.unsubHeaderUrl) out.unsub.append(url);

  const auto addOf = [&](const UnsubLinks& links, STRVECT& urls) {
    TBLOCKVECT words;
    links.find(message.dico, urls, words);
    out.unsub.loadFromStrings(urls, true);
    for (const TBLOCK text : words) out.unsubText.addUnique(text, true);
  };
  if (message.msg.htmlPart) addOf(message.htmlContext.unsubs, out.unsubHtmlUrl);
  if (message.msg.textPart) addOf(message.textContext.unsubs, out.unsubTextUrl);

  for (const TBLOCK entry : out.unsub) {
    TBLOCKURL url;
    url.parseUrl(entry, &message.dico.index());
    if (url.protocol == upMailto) {
      TBLOCK rest = entry;
      out.unsubEmail.addName(TBLOCK::BlockBeforeChar(rest, '?').from(kMailtoLength), true);
    }
    if (!url.domain.empty()) out.unsubDomain.append(url.domain);
  }
}
