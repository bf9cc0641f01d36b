// The way of a message: its relays, their dates, and whether one of them gave it its Message-ID.
#include <ctime>

#include "core/compare.h"
#include "core/domainname.h"
#include "core/enclosed.h"
#include "core/runs.h"
#include "core/scanlimits.h"
#include "core/words.h"
#include "message/stages.h"

namespace {

// The host behind the first "by" of a Received value. False when that is no word of its own.
bool receivingHost(TBLOCK value, TBLOCK& host) {
  constexpr std::string_view by = "by ";
  const int64_t at = syntax::find(value, by);
  if (at < 0) return false;
  const auto start = static_cast<uint32_t>(at);
  if (start && value[start - 1] != ' ' && value[start - 1] != ']' && value[start - 1] != ')') return false;
  value.advance(start + by.size());
  host = nextWord(value, bitWhiteSpace | bitSemicolon | bitParenthesis);
  return true;
}

}  // namespace

void parseReceivedFields(const TQXMSG& message, RelayFacts& relays) {
  constexpr uint32_t kMost = 1000;  // the last ones: hosts refuse mail that loops long before
  for (uint32_t i = std::min(relays.receivedValues.count(), kMost); i--;) {
    BLOCKRECEIVED& record = relays.received.emplace_back(relays.receivedValues[i], message.pool);
    if (record.isSmtpComment()) continue;
    if (relays.originIp.empty() && !record.fromIp.empty() && !isReservedIp(record.fromIp)) {
      relays.originIp = record.fromIp;
    }
    if (!relays.rcvd) {
      relays.rcvd = relays.rcvdTop = &record;
    } else if (!relays.labo) {
      relays.labo = &record;
    } else {
      relays.rcvdTop = &record;
    }
  }

  // The last relay that names a recipient.
  const auto last = std::find_if(relays.received.rbegin(), relays.received.rend(),
                                 [](const BLOCKRECEIVED& record) { return IsMailAddress(record.forPart); });
  if (last != relays.received.rend()) relays.hdrFor = last->forPart;
}

TBLOCK TQXMSG::relayShape(const BLOCKRECEIVED& record) const {
  if (record.shape.empty()) receivedWare_->getReceivedAdn(record.source, record.shape);
  return record.shape.block();
}

TBLOCKVECT TQXMSG::deliverers() const {
  TBLOCKVECT addresses;
  if (!host.smtpIp.empty()) addresses.append(host.smtpIp);
  if (!host.smtpIp.empty() && !isReservedIp(host.smtpIp)) return addresses;
  // The host doesn't tell, or a relay of its own handed it on.
  const auto isPublic = [](const BLOCKRECEIVED& record) {
    return !record.fromIp.empty() && !isReservedIp(record.fromIp);
  };
  const auto newest = std::find_if(relays.received.rbegin(), relays.received.rend(), isPublic);
  if (newest != relays.received.rend()) addresses.append(newest->fromIp);
  return addresses;
}

TBLOCKVECT TQXMSG::allClients() const {
  TBLOCKVECT addresses = deliverers();
  for (const TBLOCK address : host.ip) addresses.addName(address);
  return addresses;
}

// The message's own time is that of the first relay whose clock can be read.
void parseDates(HeaderFacts& header, RelayFacts& relays) {
  if (relays.rcvdTop) relays.rcvdTopDate.parseFrom(relays.rcvdTop->datePart);
  if (relays.rcvd) relays.rcvdDate.parseFrom(relays.rcvd->datePart);
  const auto isValid = [](const BLOCKDATE& date) { return date.utc && !date.invalid; };
  for (const BLOCKRECEIVED& record : relays.received) {
    if (record.datePart.empty()) continue;
    relays.rcvdFirstValidDate.parseFrom(record.datePart);
    if (isValid(relays.rcvdFirstValidDate)) break;
  }
  header.hdrDateParsed.parseFrom(header.hdrDate);
  const bool known = isValid(relays.rcvdFirstValidDate) && relays.rcvdFirstValidDate.utc > 0;
  relays.receivedTime = known ? relays.rcvdFirstValidDate.utc : static_cast<mailtime_t>(std::time(nullptr));
}

bool checkIdFromMTA(const TQXMSG& message, TBLOCK& hdrMessageId) {
  if (hdrMessageId.empty()) return true;
  if (message.ids.messageIdValue.isMimeOle) return false;
  if (const int64_t remark = syntax::find(hdrMessageId, "(added by "); remark >= 0) {
    hdrMessageId = Unenclosed(hdrMessageId.first(static_cast<uint32_t>(remark)), '<', '>');
    return true;
  }
  const TBLOCK id = hdrMessageId.first(ScanLimits::messageId);
  for (const BLOCKRECEIVED& record : message.relays.received)
    if (syntax::contains(id, record.idPart)) return true;

  const TBLOCK domain = DomainOf(hdrMessageId);
  if (domain.find('.') < 0 || syntax::equal(domain, DomainOf(message.mailboxes.fromMailbox.address)) ||
      syntax::equal(domain, DomainOf(message.mailboxes.replyToMailbox.address)))
    return false;
  // Either may be the shorter one; a relay without a name fits every domain.
  const auto receivesFor = [=](const BLOCKRECEIVED& record) {
    TBLOCK relay;
    return receivingHost(record.source, relay) &&
           syntax::equal(relay.first(domain.len), domain.first(relay.len));
  };
  return std::ranges::any_of(message.relays.received, receivesFor);
}
