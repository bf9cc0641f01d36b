// Message-IDs that tools for mass mailings write: they imitate those of known programs, but put the wrong
// host behind the "@".
#include "checks/messageid.h"

#include <algorithm>

#include "checks/checks.h"
#include "core/ascii.h"
#include "core/compare.h"
#include "core/domainname.h"
#include "regex/regex.h"

namespace {

// An empty start never fits; otherwise an empty capture would count as the beginning of every
// name.
bool beginsWith(TBLOCK text, TBLOCK start) {
  return !start.empty() && TBLOCK::EqualFolded(text.first(start.len), start);
}

// "12ab34joe@b.example" to Joe, from himself.
bool endsWithRecipient(const TQXMSG& message) {
  const TBLOCK address = message.mailboxes.firstRecipient.address, id = message.header.hdrMessageId;
  if (address.empty() || !syntax::equal(message.mailboxes.fromMailbox.address, address) ||
      !syntax::endsWith(id, address.view()))
    return false;
  // The search can't fail here, since endsWith() has held; a negative place would turn into a huge
  // length in the cast.
  const TBLOCK before = id.first(static_cast<uint32_t>(syntax::find(id, address)));
  return !before.empty() && before.all(bitAlpha | bitDigit);
}

// The host of who wrote it: lists may put their own address into From and the author's into Reply-To.
TBLOCK authorsHost(const TQXMSG& message) {
  const TMAILBOX &from = message.mailboxes.fromMailbox, &replyTo = message.mailboxes.replyToMailbox;
  TBLOCK list;
  const bool isFromList = message.readHeaderField("List-Post", list) && !from.address.empty() &&
                          syntax::find(list, from.address) >= 0;
  // If Reply-To has no host, the one in From has to do, even for a list.
  return isFromList && !replyTo.host.empty() ? replyTo.host : from.host;
}

// An id of Apple Mail is made on the sender's host.
bool isAppleIdOfRecipient(const TQXMSG& message) {
  // The id has to carry the recipient's host while the author's is another: from a.com to b.com,
  // an id at b.com counts and one at a.com doesn't. Between users of one host the id tells
  // nothing.
  const TBLOCK from = authorsHost(message), to = message.mailboxes.firstRecipient.host;
  const TBLOCK id = message.header.hdrMessageId;
  REGEXDETAILS found;
  return syntax::beginsWith(message.header.hdrMailer, "Apple Mail") && !from.empty() && !to.empty() &&
         !syntax::equal(from, to) &&
         REGEX(REGEXPOOL::_APPLE_MAIL_MSG_ID, message.pool).matchWithDetails(id, found) &&
         syntax::equal(found.get(1, id), to);
}

// An Outlook id whose host is the sender's first name, through a relay of certain forms.
bool hasNameAsHost(const TQXMSG& message) {
  static constexpr std::string_view relays[] = {"from IP (helo host) by dom with esmtp ([] []) id for @;DATE",
                                                "from IP (helo host) by dom with esmtp () id for @;DATE",
                                                "from IP (helo dom) by dom with esmtp () id for @;DATE",
                                                "from IP (helo dom) by dom with esmtp ([] []) id for @;DATE"};
  const TMAILBOX& from = message.mailboxes.fromMailbox;
  const TBLOCK id = message.header.hdrMessageId, replyTo = message.header.hdrReplyTo;
  REGEXDETAILS found;
  // The test of rcvd comes first because it is dereferenced below.
  if (!message.relays.rcvd || !REGEX(REGEXPOOL::_SMI2_MESSAGE_ID, message.pool).matchWithDetails(id, found))
    return false;
  const TBLOCK name = found.get(1, id);
  return beginsWith(from.name, name) && syntax::equal(UserOf(from.address), name) &&
         (replyTo.empty() || !syntax::equal(replyTo, message.header.hdrFrom)) &&
         std::ranges::any_of(relays, [shape = message.relayShape(*message.relays.rcvd)](auto relay) {
           return syntax::equal(shape, toBlock(relay));
         });
}

// "word.Name@..." from Name.
bool hasNameBehindWord(const TQXMSG& message) {
  const TBLOCK id = message.header.hdrMessageId;
  REGEXDETAILS found;
  return REGEX(REGEXPOOL::_4VUV_EZA_RA, message.pool).matchWithDetails(id, found) &&
         UserOf(message.mailboxes.fromMailbox.address).equals(found.get(1, id));
}

// An id whose host is the sender's user name, though that doesn't follow from his name.
void checkUserAsHost(const TQXMSG& message, Evidence& evidence) {
  const STR& shape = message.shapes.adnFrom;
  // Only the first w or W decides: with a digit right behind it, as in "w3", the check ends. A
  // shape without one, or with it at the very end, goes on.
  const size_t word = shape.find_first_of("wW");
  if (word != STR::npos && word + 1 < shape.size() && isDigit(shape[word + 1])) return;
  const TBLOCK id = message.header.hdrMessageId, from = message.header.hdrFrom;
  REGEXDETAILS inId, inFrom;
  // Answers are left out. From is matched last, as its groups matter only once the id's host has
  // proved to be the user part.
  if (!message.ids.inReplyToId.value.empty() ||
      !REGEX(REGEXPOOL::_SMI3_MESSAGE_ID, message.pool).matchWithDetails(id, inId) ||
      !syntax::equal(UserOf(message.mailboxes.fromMailbox.address), inId.get(2, id)) ||
      !REGEX(REGEXPOOL::_SMI3_AUX_MESSAGE_ID, message.pool).matchWithDetails(from, inFrom))
    return;
  const auto isName = [&](TBLOCK name) { return message.dico->hashedFind("EmailNames", name) != nullptr; };
  const TBLOCK lastName = inFrom.get(4, from).trimmed();
  // Either cause needs a known first name. A known last name then gives 300 and a missing one 50,
  // while an unknown one, as in "Ann Unknown", gives nothing.
  if (!isName(inFrom.get(3, from))) return;
  if (lastName.empty())
    evidence.add(50, "LowSMI3");
  else if (isName(lastName))
    evidence.add(300, "SMI3");
}

}  // namespace

void checkMessageId(const TQXMSG& message, Evidence& evidence) {
  // Without an id nothing below runs, not even the two checks from other files at the end.
  if (message.header.hdrMessageId.empty()) return;
  const TBLOCK shape = message.dico->matchFirstNamedRegex("AdnIdRegex", message.shapes.adnId.block());
  if (!shape.empty()) evidence.add(300, "AdnId-" + std::string(shape.view()));
  if (endsWithRecipient(message)) evidence.add(300, "SMI");
  if (isAppleIdOfRecipient(message)) evidence.add(300, "Fgd AMI");
  // These three are tried only for a sender with a display name, the two below them for everyone.
  // No hit ends the function, so one message can collect several causes.
  if (!message.mailboxes.fromMailbox.name.empty()) {
    if (hasNameAsHost(message)) evidence.add(300, "SMI2");
    if (hasNameBehindWord(message)) evidence.add(300, "SMI4");
    checkUserAsHost(message, evidence);
  }
  checkClockOfId(message, evidence);
  checkRecipientInId(message, evidence);
}
