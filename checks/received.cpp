// Relays that were never on the way of the message.
#include "checks/received.h"

#include <algorithm>

#include "checks/checks.h"
#include "core/compare.h"

namespace {

// How tools for spam write the first two relays.
constexpr std::string_view kMadeUpRelays[] = {
    "from [IP] by host;DATE",
    "from [IP] by host;NUM NUM",
    "from [IP] by dom;DATE",
    "from [IP] by dom;NUM NUM",
    "from (IP) by host with smtp for <@>;DATE",
    "from (IP) by dom with smtp for <@>;DATE",
    "from [IP] (port=NUM helo=IP) by host with esmtp id for @;DATE",
    "from [IP] (port=NUM helo=IP) by dom with esmtp id for @;DATE",
    "from [IP] (port=NUM helo=host) by host with esmtp id for @;DATE",
    "from [IP] (port=NUM helo=host) by dom with esmtp id for @;DATE",
    "from host (helo [IP]) by host () with id for <@>;DATE",
    "from host (helo [IP]) by dom () with id for <@>;DATE",
    "from [IP] by host with smtp;DATE",
    "from [IP] by dom with smtp;DATE",
    "from [IP] (port=helo=host) by host with esmtp id for @;DATE",
    "from [IP] (port=helo=host) by dom with esmtp id for @;DATE",
    "from [IP] (port=helo=IP) by host with esmtp id for @;DATE",
    "from [IP] (port=helo=IP) by dom with esmtp id for @;DATE",
    "from IP by host;DATE",
    "from IP by dom;DATE",
    "from IP by with smtp;DATE",
};

// Two relays that took the message from the same client.
bool isMadeUp(const TQXMSG& message) {
  // Either may be missing: a message with a single Received line has no `labo`.
  const BLOCKRECEIVED *rcvd = message.relays.rcvd, *labo = message.relays.labo;
  // The addresses of both must agree, but only the shape of `rcvd` is compared. The loopback
  // address is left out, since mail handed on within one machine can show it twice. A rule
  // No-ForgedRcvdLabo that holds switches the test off.
  return rcvd && labo && syntax::isSame(rcvd->fromIp, labo->fromIp) &&
         !syntax::isSame(rcvd->fromIp, "127.0.0.1") &&
         std::ranges::count(kMadeUpRelays, message.relayShape(*rcvd).view()) &&
         !message.rules.hold("No-ForgedRcvdLabo");
}

// Microsoft's server would have named its client, and no recipient.
bool isOddMicrosoftRelay(const BLOCKRECEIVED& record) {
  // The bracket is part of what is looked for, so a record with "Microsoft SMTPSVC" and no bracket
  // after it isn't judged here.
  return syntax::contains(record.withPart, "Microsoft SMTPSVC(") &&
         (!record.forPart.empty() || syntax::beginsWith(record.fromPart, "unknown ("));
}

}  // namespace

// The tests don't exclude one another, so one message can collect points from several.
void checkReceived(const TQXMSG& message, Evidence& evidence) {
  const RelayFacts& relays = message.relays;
  std::string servers;
  if (isMadeUp(message)) evidence.add(303, "Forged rcvd/labo");
  // isForgedQueueId empties `servers` before it fills it, so one string serves both relays, but it
  // must be read before the next call. A record without an id isn't held to be forged.
  if (relays.rcvd && isForgedQueueId(message, *relays.rcvd, servers))
    evidence.add(303, "Forged rcvd " + servers);
  if (relays.labo && isForgedQueueId(message, *relays.labo, servers))
    evidence.add(303, "Forged labo " + servers);
  if (isForgedHotmail(message)) evidence.add(200, "Fgd Hotmail");
  if (relays.rcvd && isOddMicrosoftRelay(*relays.rcvd)) evidence.add(60, "LoSMTPSVC");
}
