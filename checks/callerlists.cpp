// The lists of senders and recipients that a host gives with a message, a line each: "-" and a black sender,
// "+" and a white one, "=" and a white recipient. Every line that fits counts.
#include <algorithm>

#include "checks/checks.h"
#include "core/charset.h"
#include "core/compare.h"
#include "core/domainname.h"
#include "core/purse.h"

namespace {

// Such an entry is compared with IPs and never with mailboxes. An entry of "*" alone is one too.
bool isAddressPattern(TBLOCK entry) {
  return !entry.empty() && std::ranges::all_of(entry, [](uint8_t c) {
    return BitChars[c] & bitDigit || c == '*' || c == '.' || c == ':';
  });
}

// False when each sender's address has the recipient's in it.
bool hasOtherSender(const MailboxFacts& mailboxes) {
  const TMAILBOX* const senders[] = {&mailboxes.fromMailbox, &mailboxes.replyToMailbox,
                                     &mailboxes.returnPathMailbox, &mailboxes.senderMailbox};
  // An empty address among the four can't contain the recipient's, so it counts as another sender.
  return std::ranges::any_of(senders, [&](const TMAILBOX* mailbox) {
    return !syntax::contains(mailbox->address, mailboxes.firstRecipient.address);
  });
}

// The label shows the entry as the list has it, not the address that it fitted. The result lets
// the caller stop at the first mailbox that scores.
bool checkMailbox(const TMAILBOX& mailbox, Evidence& evidence, TBLOCK entry, int32_t points,
                  const char* name) {
  if (!mailbox.fits(entry)) return false;
  STR label = name;
  label += '=';
  TBLOCK::AppendBlockToStr(entry, label);
  evidence.add(points, label);
  return true;
}

void checkSender(const TQXMSG& message, Evidence& evidence, TBLOCK entry, int32_t points) {
  if (isAddressPattern(entry)) {
    // The sign of the points chooses the hosts: a white entry is held against the deliverers
    // alone, a black one against all clients. The first IP that fits ends the search, so an entry
    // scores once.
    for (const TBLOCK ip : points < 0 ? message.deliverers() : message.allClients()) {
      if (!syntax::matchBuf(ip, entry)) continue;
      evidence.add(points, "IP=" + std::string(ip.view()));
      return;
    }
    return;
  }
  const MailboxFacts& mailboxes = message.mailboxes;
  TMAILBOX returnPath = mailboxes.returnPathMailbox;
  // Changes a copy, as the message is const. The envelope's sender steps in only where the
  // Return-Path is empty.
  if (returnPath.address.empty()) returnPath.address = message.host.smtpFrom;  // that it will have
  // The chain stops at the first mailbox that fits, so an entry scores once, under that field's
  // name. Further senders can only bring black points; for white ones checkCallerList asks
  // beforehand whether all of them are white.
  checkMailbox(mailboxes.fromMailbox, evidence, entry, points, "From") ||
      checkMailbox(returnPath, evidence, entry, points, "Return-Path") ||
      checkMailbox(mailboxes.replyToMailbox, evidence, entry, points, "Reply-To") ||
      checkMailbox(mailboxes.senderMailbox, evidence, entry, points, "Sender") ||
      (points > 0 && std::ranges::any_of(mailboxes.otherSenders, [&](const TMAILBOX& sender) {
         return checkMailbox(sender, evidence, entry, points, "From");
       }));
}

// Reads the list through its own copy of the block, so the caller's place in it stays. A lone "+"
// has no pattern and is passed over.
bool isWhite(const TMAILBOX& sender, TBLOCK list) {
  while (!list.empty()) {
    const TBLOCK line = TBLOCK::NextHeaderLine(list).rightTrimmed();
    if (line.len > 1 && line.front() == '+' && sender.fits(line.from(1))) return true;
  }
  return false;
}

void checkRecipients(const TMAILBOXVECT& recipients, Evidence& evidence, TBLOCK entry, int32_t points) {
  // Paid before the loop for the whole count, since each "=" line may run through all recipients:
  // the cost grows with lines times recipients.
  Purse::payForPatterns(recipients.count());
  for (const TMAILBOX& recipient : recipients) {
    if (!syntax::matchBuf(recipient.address, entry)) continue;
    STR label = "Copy to ";
    TBLOCK::AppendBlockToStr(recipient.address, label);
    evidence.add(points, label);
    return;
  }
}

}  // namespace

// Takes the lines one by one and lets their points add up: 5000 for a black sender, -5000 for a
// white one, -1000 for a white recipient. A sender who is both black and white thus comes to 0.
void checkCallerList(const TQXMSG& message, Evidence& evidence, TBLOCK list) {
  if (list.empty()) return;
  const MailboxFacts& mailboxes = message.mailboxes;
  // A white entry doesn't count when the recipient seems to write to himself, as forgers like it.
  const bool toSelf = !hasOtherSender(mailboxes);
  const bool toOwnDomain =
      mailboxes.recipients.count() <= 1 &&
      syntax::isSame(DomainOf(mailboxes.firstRecipient.address), DomainOf(mailboxes.fromMailbox.address));
  const bool force = message.hasParam("ForceWhiteList");

  // Must come before both readings of the list, or the first line would begin with the mark
  // instead of its sign.
  list = withoutByteOrderMark(list);
  // Without further senders all_of is true, so there is no stranger.
  const bool hasStranger =
      !std::ranges::all_of(mailboxes.otherSenders, [=](const TMAILBOX& s) { return isWhite(s, list); });
  while (!list.empty()) {
    const TBLOCK line = TBLOCK::NextHeaderLine(list).rightTrimmed();
    if (line.len < 2) continue;
    const TBLOCK entry = line.from(1);
    // Sends the points of the next add to the subtotal of white entries, or to the other one for a
    // black entry.
    evidence.subtotalSelect = line.front() != '-';
    switch (line.front()) {
      case '-':
        checkSender(message, evidence, entry, 5000);
        break;
      case '+':
        // One further sender who isn't white stops white entries for mailboxes, even one that fits
        // the From, and ForceWhiteList doesn't lift this. Patterns of IPs speak of the host and go
        // on.
        if (hasStranger && !isAddressPattern(entry)) break;
        if (force || (!toSelf && !(toOwnDomain && entry.find('*') >= 0)))
          checkSender(message, evidence, entry, -5000);
        break;
      case '=':
        checkRecipients(mailboxes.recipients, evidence, entry, -1000);
        break;
    }
  }
  // A white last line would otherwise leave the points of later checks in the white subtotal.
  evidence.subtotalSelect = false;
}
