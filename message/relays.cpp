// The way of a message: its relays, their dates, and whether one of them gave it its Message-ID.
#include <ctime>

#include "core/enclosed.h"
#include "core/runs.h"
#include "core/words.h"
#include "dictionary/regexfields.h"
#include "message/domainname.h"
#include "message/scanlimits.h"
#include "message/tqxmsg.h"

namespace {

// The host behind the first "by" of a Received value. False when that is no word of its own.
bool receivingHost(TBLOCK value, TBLOCK& host) {
  constexpr std::string_view by = "by ";
  const int64_t at = TBLOCK::FindFolded(value, toBlock(by));
  if (at < 0) return false;
  const auto start = static_cast<uint32_t>(at);
  if (start && value[start - 1] != ' ' && value[start - 1] != ']' && value[start - 1] != ')') return false;
  value.advance(start + by.size());
  host = nextWord(value, bitWhiteSpace | bitSemicolon | bitParenthesis);
  return true;
}

}  // namespace

void TQXMSG::parseReceivedFields() {
  for (uint32_t i = receivedValues.count(); i--;) {
    BLOCKRECEIVED& record = received.emplace_back(receivedValues[i], pool);
    if (record.isSmtpComment()) continue;
    if (originIp.empty() && !record.fromIp.empty() && !isReservedIp(record.fromIp)) {
      originIp = record.fromIp;
      ip.addUnique(originIp);
    }
    if (!rcvd) {
      rcvd = rcvdTop = &record;
      getAdnFromBlock(regexField("AdnById"), record.idPart, adnById);
      getAdnFromBlock(regexField("AdnRcvdFrom"), record.fromPart, adnRcvdFrom);
      getAdnFromBlock(regexField("AdnRcvdBy"), record.byPart, adnRcvdBy);
      getAdnFromBlock(regexField("AdnRcvdWith"), record.withPart, adnRcvdWith);
    } else if (!labo) {
      labo = &record;
    } else {
      rcvdTop = &record;
    }
  }

  // The last relay that names a recipient.
  const auto last = std::find_if(received.rbegin(), received.rend(),
                                 [](const BLOCKRECEIVED& record) { return IsMailAddress(record.forPart); });
  if (last != received.rend())
    hdrFor = last->forPart;
  else
    readHeaderField("delivered-to", hdrFor);
}

TBLOCK TQXMSG::relayShape(BLOCKRECEIVED& record) const {
  if (record.shape.empty()) receivedWare->getReceivedAdn(record.source, record.shape);
  return record.shape.block();
}

// The message's own time is that of the first relay whose clock can be read.
void TQXMSG::parseDates() {
  if (rcvdTop) rcvdTopDate.parseFrom(rcvdTop->datePart);
  if (rcvd) rcvdDate.parseFrom(rcvd->datePart);
  const auto isValid = [](const BLOCKDATE& date) { return date.utc && !date.invalid; };
  for (const BLOCKRECEIVED& record : received) {
    if (record.datePart.empty()) continue;
    rcvdFirstValidDate.parseFrom(record.datePart);
    if (isValid(rcvdFirstValidDate)) break;
  }
  hdrDateParsed.parseFrom(hdrDate);
  const bool known = isValid(rcvdFirstValidDate) && rcvdFirstValidDate.utc > 0;
  receivedTime = known ? rcvdFirstValidDate.utc : static_cast<mailtime_t>(std::time(nullptr));
}

bool TQXMSG::checkIdFromMTA() {
  if (hdrMessageId.empty()) return true;
  if (messageIdValue.isMimeOle) return false;
  if (const int64_t remark = TBLOCK::FindFolded(hdrMessageId, toBlock("(added by ")); remark >= 0) {
    hdrMessageId = Unenclosed(hdrMessageId.first(static_cast<uint32_t>(remark)), '<', '>');
    return true;
  }
  const TBLOCK id = hdrMessageId.first(ScanLimits::messageId);
  for (const BLOCKRECEIVED& record : received)
    if (TBLOCK::FindFolded(id, record.idPart) >= 0) return true;

  const TBLOCK host = DomainOf(hdrMessageId);
  if (host.find('.') < 0 || TBLOCK::EqualFolded(host, DomainOf(fromMailbox.address)) ||
      TBLOCK::EqualFolded(host, DomainOf(replyToMailbox.address)))
    return false;
  // Either may be the shorter one; a relay without a name fits every domain.
  const auto receivesFor = [=](const BLOCKRECEIVED& record) {
    TBLOCK relay;
    return receivingHost(record.source, relay) &&
           TBLOCK::EqualFolded(relay.first(host.len), host.first(relay.len));
  };
  return std::ranges::any_of(received, receivesFor);
}
