// Message-IDs that mail programs make from their clock: forgers get its time, the counter or the address
// beside it wrong.
#include <cstdlib>

#include "checks/checks.h"
#include "checks/messageid.h"
#include "core/compare.h"
#include "regex/regex.h"

namespace {

bool isOutlookExpress(const TQXMSG& message) {
  return syntax::beginsWith(message.header.hdrMailer, "Microsoft Outlook Express");
}

// Whether what Outlook builds its ids from is wrong; answers to odd ids are no fault of the sender.
bool isMalformed(const IdFacts& ids) {
  // Compared as a whole, not bit by bit: one of the two named flags alone is passed over, but both
  // together count, as does any other.
  const uint32_t inReplyTo = ids.inReplyToId.flags;
  return ids.messageIdValue.flags ||
         (inReplyTo && inReplyTo != TMIMEOLEID::farFromDate && inReplyTo != TMIMEOLEID::badAddress);
}

void checkOutlook(const TQXMSG& message, Evidence& evidence) {
  if (knowsRecipients(message)) return;
  const IdFacts& ids = message.ids;
  // A thread index that is present and not forged excuses malformed ids, but not an unassigned
  // address, which then still gives the low score. At most one of the two scores is added.
  if ((!ids.threadIndex.present || ids.threadIndex.forged) && isMalformed(ids))
    evidence.add(500, "Vonty2");
  else if (ids.messageIdValue.address.unassigned)
    evidence.add(50, "Vonty2 low");
}

// Its id and boundary are made at different moments, and its counters begin at different numbers.
void checkOutlookExpress(const TQXMSG& message, Evidence& evidence) {
  const TMIMEOLEID& id = message.ids.messageIdValue;
  const TMIMEOLEBOUND& boundary = message.ids.mimeOleBound;
  if (!id.isMimeOle || !boundary.found || !message.header.hdrReplyTo.empty() || !isOutlookExpress(message))
    return;
  constexpr uint32_t halfHour = 1'800'000;  // milliseconds
  // Taken modulo half an hour, two clocks that differ by their zones still agree: 10:05:00.250 and
  // 11:35:00.250 both leave 300,250.
  if (ModHoursAsMilliSeconds(id.fileTime) % halfHour == ModHoursAsMilliSeconds(boundary.stamp) % halfHour)
    evidence.add(300, "Qrt");
  if (id.prefix != 0 || boundary.counter != 1) return;
  if (syntax::isSame(message.msg.mimeType, "multipart/alternative")) evidence.add(300, "Qrt2");
  if (message.header.hdrDateParsed.zone == -500) evidence.add(300, "Wox");
}

// Its host is named so, and seen by the first relay.
bool hidesHost(const TQXMSG& message) {
  const TMIMEOLEID& id = message.ids.messageIdValue;
  REGEXDETAILS found;
  // 0xC0A8 is 192.168, so the address in the id must be of that private network. The regular
  // expression then gives the host's name as its first group.
  if (id.prefix != 0 || id.address.network >> 16 != 0xC0A8 ||
      !REGEX(REGEXPOOL::_VONTY5, message.pool).matchWithDetails(message.header.hdrMessageId, found))
    return false;
  STR from = "from ";
  from.add(found.get(1, message.header.hdrMessageId));
  return !message.relays.rcvd || !syntax::beginsWith(message.relays.rcvd->source, from.c_str());
}

// The id's clock against that of the Date header.
void checkTimes(const TQXMSG& message, Evidence& evidence) {
  const TMIMEOLEID& id = message.ids.messageIdValue;
  const BLOCKDATE& date = message.header.hdrDateParsed;
  if (!id.isMimeOle) return;
  const bool known = id.stamp > 0 && date.utc > 0;
  const bool laterCounter = id.prefix >= 4096 && id.prefix != -1u;
  // The stamp is compared with the date's local time, not its UTC. In zone 0 the two are the same
  // and prove nothing, so there a high counter and Outlook Express are needed as well.
  if (known && id.stamp == date.local &&
      (date.utc != date.local || (laterCounter && isOutlookExpress(message))))
    evidence.add(300, "Vonty4");
  if (hidesHost(message)) evidence.add(300, "Vonty5");
  const int64_t gap = std::abs(int64_t{date.utc} - id.stamp);
  // Whole hours with a second of tolerance: gaps of 7199, 7200 and 7201 give 0, 1 and 2, and 7202
  // gives 3. The bound of 60 keeps out gaps near zero, which would pass as well.
  if (known && gap > 60 && (gap + 1) % kHour <= 2) evidence.add(300, "Vonty6");
}

// Ids of Mozilla and Thunderbird began with the time.
void checkMozilla(const TQXMSG& message, Evidence& evidence) {
  const auto begins = [](TBLOCK program, const char* name) { return syntax::beginsWith(program, name); };
  const HeaderFacts& header = message.header;
  const bool byMailer = begins(header.hdrMailer, "Mozilla");
  const bool byAgent = begins(header.hdrUserAgent, "Mozilla") || begins(header.hdrUserAgent, "Thunderbird");
  if ((!byMailer && !byAgent) || header.mailingListScore > 9 ||
      BlockMatchRegex(message.shapes.adnId.block(), REGEXPOOL::_MIRTA_PREFIX, message.pool))
    return;
  int64_t time = 0;
  // Eight hexadecimal digits, four bits each: 65928D20 becomes 1704103200, which is 1 January
  // 2024, 10:00 UTC.
  for (const uint8_t c : header.hdrMessageId.first(8)) time = time << 4 | TBLOCK::Hexatable[c];
  const mailtime_t date = header.hdrDateParsed.utc;
  // A message told by its mailer field is judged even with a zero date; one told by its user agent
  // alone needs a date and no id that it replies to.
  if (std::abs(time - date) > kDay && (byMailer || (date && message.ids.inReplyToId.value.empty())))
    evidence.add(300, "Mirta");
}

// "id.1720000000.squirrel@host": the number is the time.
void checkSquirrel(const TQXMSG& message, Evidence& evidence) {
  const mailtime_t date = message.header.hdrDateParsed.utc;
  TBLOCK id = message.header.hdrMessageId;
  const int64_t end = syntax::find(id, ".squirrel@");
  if (end < 0 || date <= 0 || message.rules.hold("No-FdgSquirrelId")) return;
  const std::string_view before = id.first(static_cast<uint32_t>(end)).view();
  // Without a dot rfind gives npos, and npos + 1 is 0, so the whole text is read as the number.
  const int32_t time = TBLOCK::BlockToInt(toBlock(before.substr(before.rfind('.') + 1)));
  if (std::abs(int64_t{time} - date) > kDay) evidence.add(200, "Forged Squirrel Id");
}

// "20240701120000.1a2b3c4d.ann@a.example": the sender's clock, then hexadecimal digits.
bool isForgedSylpheed(const HeaderFacts& header) {
  if (!syntax::beginsWith(header.hdrMailer, "Sylpheed ")) return false;
  TBLOCK rest = header.hdrMessageId;
  const TBLOCK time = TBLOCK::BlockBeforeChar(rest, '.');
  if (time.len != 14) return false;
  mailtime_t written;
  // The id bears no zone, so it is held against the date's local time.
  if (!DecodeDateBlock("yyyymmddhhnnss", time, written) ||
      std::abs(int64_t{written} - header.hdrDateParsed.local) > 10 * kDay)
    return true;
  // Each call cuts a piece from the front: 1a2b3c4d.ann first, then 1a2b3c4d. One capital letter
  // makes it forged.
  TBLOCK serial = TBLOCK::BlockBeforeChar(rest, '@');
  serial = TBLOCK::BlockBeforeChar(serial, '.');
  return !serial.all(bitHexa) || serial.any(bitUpper);
}

}  // namespace

void checkClockOfId(const TQXMSG& message, Evidence& evidence) {
  checkOutlook(message, evidence);
  checkOutlookExpress(message, evidence);
  checkTimes(message, evidence);
  checkMozilla(message, evidence);
  checkSquirrel(message, evidence);
}

void checkForgedMailer(const TQXMSG& message, Evidence& evidence) {
  if (isForgedSylpheed(message.header)) evidence.add(300, "Fgd Sylpheed");
}
