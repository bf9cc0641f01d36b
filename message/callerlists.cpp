// The lists of senders and recipients that a host gives with a message, a line each: "-" and a black sender,
// "+" and a white one, "=" and a white recipient. Every line that fits counts.
#include <algorithm>

#include "message/domainname.h"
#include "message/tqxmsg.h"

namespace {

// Tells how _fromFilter reads an entry: "192.168.*" is compared with the origin's IP, while a
// letter or an '@', as in "*@example.com", makes it a pattern for mailboxes. The check for an
// empty entry is needed because all_of is true of nothing.
bool isAddressPattern(TBLOCK entry) {
  return !entry.empty() && std::ranges::all_of(entry, [](uint8_t c) {
    return BitChars[c] & bitDigit || c == '*' || c == '.' || c == ':';
  });
}

}  // namespace

// False only if all four sender addresses contain the first recipient's address, whatever the case
// of letters. A single one without it is enough for true.
bool TQXMSG::_checkValidSender() const {
  const TMAILBOX* const senders[] = {&fromMailbox, &replyToMailbox, &returnPathMailbox, &senderMailbox};
  return std::ranges::any_of(senders, [&](const TMAILBOX* mailbox) {
    return TBLOCK::FindFolded(mailbox->address, firstRecipient.address) < 0;
  });
}

int32_t TQXMSG::listFilter(TBLOCK list) {
  if (list.empty()) return score;
  // A white entry doesn't count when the recipient seems to write to himself, as forgers like it.
  const bool toSelf = !_checkValidSender();
  const TBLOCK ownDomain = DomainOf(firstRecipient.address);
  const bool toOwnDomain = !ownDomain.empty() && recipients.count() <= 1 &&
                           TBLOCK::EqualFolded(ownDomain, DomainOf(fromMailbox.address));
  const bool force = hasParam("ForceWhiteList");

  while (!list.empty()) {
    const TBLOCK line = TBLOCK::NextHeaderLine(list).rightTrimmed();
    // A sign alone has no entry to compare, so a line needs at least two characters.
    if (line.len < 2) continue;
    const TBLOCK entry = line.from(1);
    switch (line.front()) {
      case '-':
        _fromFilter(entry, 5000);
        break;
      case '+':
        // ForceWhiteList lifts both restrictions. Lines with '=' aren't subject to them at all.
        if (!force && (toSelf || (toOwnDomain && entry.find('*') >= 0))) break;
        // The flag must be true only while the points of a white entry are added. If it stayed
        // set, a black line further down would add its points under it.
        subtotalSelect = true;
        _fromFilter(entry, -5000);
        subtotalSelect = false;
        break;
      case '=':
        subtotalSelect = true;
        _ccFilter(entry, -1000);
        subtotalSelect = false;
        break;
    }
  }
  return score;
}

// The mailboxes are tried in a fixed order and the first that fits ends the search, so one entry
// adds its points once even if From and Sender are the same.
bool TQXMSG::_fromFilter(TBLOCK entry, int32_t points) {
  if (!isAddressPattern(entry))
    return _mbFilter(entry, fromMailbox, points, "From") ||
           _mbFilter(entry, returnPathMailbox, points, "Return-Path") ||
           _mbFilter(entry, replyToMailbox, points, "Reply-To") ||
           _mbFilter(entry, senderMailbox, points, "Sender");
  if (!TBLOCK::BlockMatchBuf(originIp, entry)) return false;
  STR label = "IP=";
  label.add(originIp);
  addToSpamScore(points, label.c_str());
  return true;
}

bool TQXMSG::_mbFilter(TBLOCK entry, const TMAILBOX& mailbox, int32_t points, const char* name) {
  // An entry without '@' is compared with the display name, one with it with the address.
  if (!TBLOCK::BlockMatchBuf(entry.find('@') < 0 ? mailbox.name : mailbox.address, entry)) return false;
  STR label = name;
  label += '=';
  TBLOCK::AppendBlockToStr(entry, label);
  addToSpamScore(points, label.c_str());
  return true;
}

bool TQXMSG::_ccFilter(TBLOCK entry, int32_t points) {
  // Stops at the first recipient that fits, so "*@example.com" counts once for a message to ten
  // people there. The label names that recipient, not the pattern.
  for (const TMAILBOX& recipient : recipients) {
    if (!TBLOCK::BlockMatchBuf(recipient.address, entry)) continue;
    STR label = "Copy to ";
    TBLOCK::AppendBlockToStr(recipient.address, label);
    addToSpamScore(points, label.c_str());
    return true;
  }
  return false;
}
