// The dictionary's black and white senders, and recipients whom the sender knows.
#include <algorithm>

#include "checks/checks.h"
#include "checks/scoring.h"
#include "core/domainname.h"

namespace {

// The sections of one colour, so that checkEmails can run the same steps for black and white. The
// two tables below are filled by position, so the order of the members matters.
struct SenderLists {
  const char* name;
  SectionName rules, addresses, domains, replyTo, alias;
};

constexpr SenderLists black = {"black",        "blackEmailRegex", "blackEmailAddr", "blackEmailDomain",
                               "blackReplyTo", "blackAlias"};
constexpr SenderLists white = {"white",        "whiteEmailRegex", "whiteEmailAddr", "whiteEmailDomain",
                               "whiteReplyTo", "whiteAlias"};

}  // namespace

// The address that a name was given follows from it: mass mailers only have addresses.
bool knowsRecipients(const TQXMSG& message) {
  const TBLOCK sender = message.mailboxes.fromMailbox.name;
  // False without recipients. The sender's own name is left out, as a message to oneself shows no
  // acquaintance.
  return std::ranges::any_of(message.mailboxes.recipients, [=](const TMAILBOX& recipient) {
    return recipient.scheme > 0 && !TBLOCK::EqualFolded(recipient.name, sender);
  });
}

void checkWhiteRecip(const TQXMSG& message, Evidence& evidence) {
  if (knowsRecipients(message)) evidence.add(-100, "@!Recipients");
}

void checkEmails(const TQXMSG& message, Evidence& evidence, bool isWhite) {
  const SenderLists& lists = isWhite ? white : black;
  const HSTUFF& dico = message.dico.index();
  const MailboxFacts& mailboxes = message.mailboxes;
  const TBLOCKVECT& emails = message.emails();
  // The lookups give null when nothing is listed, and this then adds nothing. `withText` puts the
  // text of the dictionary's line behind the label.
  const auto score = [&](const TQKLINE* line, std::string label, bool withText = false) {
    if (!line) return;
    if (withText) label += dico.lineText(*line).view();
    evidence.add(line->score, label);
  };
  const std::string name = lists.name;
  const auto isKnown = [&](const TMAILBOX& sender) {
    return dico.hashedFindName(lists.addresses, sender.address) ||
           dico.hashedFindName(lists.domains, DomainOf(sender.address));
  };
  // Comes before all scoring, so one unlisted sender beside the first loses every white point,
  // those of the rules too. With no other senders all_of is true and the check goes on.
  if (isWhite && !std::ranges::all_of(mailboxes.otherSenders, isKnown)) return;
  checkRuleSection(message, evidence, lists.rules, false);
  // The last argument tells the two lookups apart: false compares whole addresses, true the
  // domains.
  score(dico.hashedFindFromBlockList(lists.addresses, emails, emails.count(), false), "RTA");
  score(dico.hashedFindFromBlockList(lists.domains, emails, emails.count(), true),
        name + " email domain:", true);
  score(dico.hashedFindName(lists.replyTo, mailboxes.replyToMailbox.address), name + " ReplyTo:", true);
  // Despite the section's name, this looks up the sender's address, not the display name.
  score(dico.hashedFindName(lists.alias, mailboxes.fromMailbox.address), name + " Alias");
}
