// How the message says that one can unsubscribe.
#include "core/runs.h"
#include "message/tqxmsg.h"

namespace {

constexpr uint32_t kMailtoLength = 7;  // "mailto:"

// The entries of a List-Unsubscribe value: in angle brackets or between commas, with comments in parentheses.
void addEntries(TBLOCK value, TBLOCKVECT& entries) {
  while (!value.empty()) {
    const uint8_t c = value.front();
    if (c == '(' || c == '<') {
      const TBLOCK inside =
          TBLOCK::BlockNextToken(value, static_cast<char>(c), c == '(' ? ')' : '>', true, false);
      value.advance(inside.len + 2);
      if (c == '<') entries.addUnique(inside.trimmed());
    } else if (c == ' ' || c == ',') {
      value.advance(1);
    } else {
      entries.addUnique(cutBefore(value, [](uint8_t b) { return b == ','; }).trimmed());
    }
  }
}

}  // namespace

void TQXMSG::listUnsubscribes() {
  TBLOCKVECT values;
  readAllMimeHeaderField("List-Unsubscribe", values, unsubscribes.decoded);
  for (const TBLOCK value : values) addEntries(value, unsubscribes.unsubHeaderUrl);
  for (const TBLOCK url : unsubscribes.unsubHeaderUrl) unsubscribes.unsub.append(url);

  const auto addOf = [this](const STRVECT& urls, const TBLOCKVECT& texts) {
    unsubscribes.unsub.loadFromStrings(urls, true);
    for (const TBLOCK text : texts) unsubscribes.unsubText.addUnique(text, true);
  };
  if (msg.htmlPart) addOf(htmlContext.unsubUrls, htmlContext.unsubTexts);
  if (msg.textPart) addOf(textContext.unsubUrls, textContext.unsubTexts);

  for (const TBLOCK entry : unsubscribes.unsub) {
    TBLOCKURL url;
    url.parseUrl(entry, &dico.index());
    if (url.protocol == upMailto) {
      TBLOCK rest = entry;
      unsubscribes.unsubEmail.addUnique(TBLOCK::BlockBeforeChar(rest, '?').from(kMailtoLength), true);
    }
    if (!url.domain.empty()) unsubscribes.unsubDomain.append(url.domain);
  }
}
