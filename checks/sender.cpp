// Who writes to whom: what is missing, and senders whom nobody is called.
#include <algorithm>

#include "checks/checks.h"
#include "checks/scoring.h"
#include "core/compare.h"
#include "dictionary/regexfields.h"
#include "regex/regex.h"
#include "shapes/emailscheme.h"

namespace {

// "Ann Miller <JohnxySmith@...>": names put together by a program, with letters behind the first.
bool isComposed(const TQXMSG& message) {
  const TQKSECTION* names = message.dico->sectionByName("EmailNames");
  const TBLOCK from = message.header.hdrFrom;
  REGEXDETAILS found;
  // In "Ann Miller <JohnxySmith@...>", groups 3 and 4 are Ann and Miller, group 5 is Johnxy and
  // group 6 is Smith.
  if (!names || !REGEX(REGEXPOOL::_CHECKFROM_MACHIN, message.pool).matchWithDetails(from, found))
    return false;
  const auto isName = [&](TBLOCK text) { return message.dico->hashedFind(names, text) != nullptr; };
  if (!isName(found.get(3, from)) || !isName(found.get(4, from)) || !isName(found.get(6, from))) return false;
  const TBLOCK word = found.get(5, from);
  // Beth Taylor may well be BethanyTaylor, or ElspethTaylor.
  if (TBLOCK::FindFolded(word, found.get(3, from)) == 0 ||
      TBLOCK::EqualFolded(found.get(6, from), found.get(4, from)))
    return false;
  // "JohnandSmith" joins two names with a word, not with stray letters.
  if (EndsWith(word, "and")) return false;
  constexpr uint32_t longestName = 32, letters = 2;
  // Goes from the longest beginning to the shortest, and the first that is a name decides. Johnxy:
  // "John" leaves two letters, so it is composed. Johnnax: if "Johnna" is listed, it leaves only
  // one, and the shorter "John" isn't tried any more.
  for (uint32_t n = std::min(word.len, longestName); n; --n)
    if (isName(word.first(n))) return n + letters <= word.len;
  return false;
}

}  // namespace

void checkTo(const TQXMSG& message, Evidence& evidence) {
  // Without isMail a missing field tells nothing, so a mere fragment of a header gets no points
  // here.
  if (message.header.isMail && message.header.hdrTo.empty()) evidence.add(30, "missing TO field");
  if (CheckSortedRecips(message.mailboxes.recipients, message.mailboxes.fromMailbox))
    evidence.add(40, "Sorted recips");
}

void checkFrom(const TQXMSG& message, Evidence& evidence) {
  if (message.header.isMail && message.header.hdrFrom.empty()) evidence.add(49, "missing FROM field");
  checkEmails(message, evidence, false);
  // Looks up the display name, while checkEmails looks up addresses. The label shows the text of
  // the dictionary's line, not the sender's spelling.
  if (const TQKLINE* line = message.dico->hashedFind("BlackAlias", message.mailboxes.fromMailbox.name))
    evidence.add(line->score, "Alias:" + std::string(message.dico->lineText(*line).view()));
  checkKeywordBlockList(message, evidence, "SenderWords", message.body.aliasWords, 0, false, " in sender");
  // Has to live until the next check returns, because SoughtWords only keeps a reference to it.
  TBLOCKVECT words;
  message.setRegexFields(regexField("AddrWords"), {}, words);
  checkKeywordBlockList(message, evidence, "AddrWords", words, 0, false, "Email words");
  if (isComposed(message)) evidence.add(300, "$FE3");
}

// A made-up sender whom the text doesn't name.
void checkMailSpring(const TQXMSG& message, Evidence& evidence) {
  const TMAILBOX& from = message.mailboxes.fromMailbox;
  // The address must be missing from both the HTML and the plain text; one mention in either
  // clears the sender.
  if (CheckForgedMailBox(from) > 0 && !syntax::contains(message.msg.getHtmlBlock(), from.address) &&
      !syntax::contains(message.msg.getTextBlock(), from.address))
    evidence.add(30, "Mail Spring");
}
