// Mail that a list manager distributes: it has a certain set of fields, and the address for bounces belongs
// to the list.
#include <algorithm>

#include "checks/checks.h"
#include "core/compare.h"

// "list-bounces@host" fits "A list <list.host>".
bool IsListBounceAddress(TBLOCK address, TBLOCK listId) {
  TBLOCK name = TBLOCK::BlockBeforeChar(address, '@');
  if (const int64_t end = syntax::find(name, "-bounces"); end >= 0)
    name = name.first(static_cast<uint32_t>(end));
  STR domainEnd(address);
  domainEnd += '>';
  return syntax::contains(listId, name) && syntax::endsWith(listId, domainEnd);
}

bool checkMailingList(const TQXMSG& message) {
  TBLOCK listId, value;
  const auto has = [&](const char* field) { return message.readHeaderField(field, value); };
  if (!message.readHeaderField("List-id", listId) || !has("Precedence")) return false;
  if (has("X-Sequence") && has("X-loop") && IsListBounceAddress(value, listId)) return true;
  if (!has("List-Unsubscribe")) return false;
  has("X-BeenThere");
  const MailboxFacts& mailboxes = message.mailboxes;
  return std::ranges::any_of(
      std::initializer_list<TBLOCK>{mailboxes.senderMailbox.address, mailboxes.replyToMailbox.address, value},
      [=](TBLOCK address) { return IsListBounceAddress(address, listId); });
}
