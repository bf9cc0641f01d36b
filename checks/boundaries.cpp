// Boundaries that the mail program which the message names would not have written.
#include "checks/checks.h"
#include "core/compare.h"
#include "core/domainname.h"

namespace {

bool isMessageId(TBLOCK boundary, TBLOCK id) {
  if (!syntax::beginsWith(boundary, "=_")) return false;
  return syntax::isSame(boundary.from(2), UserOf(id));
}

// Outlook and its Express, which build boundaries from the clock.
bool isFromOutlook(const HeaderFacts& header) {
  return syntax::beginsWithAny(header.hdrMailer,
                               {"microsoft outlook", "microsoft-outlook", "microsoft office outlook"}) &&
         (!header.hdrMimeOle.empty() || !header.hdrMsMailPriority.empty());
}

// Whether the boundary was made a month before the message; two days were built into programs.
bool isOld(const TMIMEOLEBOUND& boundary, const BLOCKDATE& date) {
  constexpr int32_t secondsOfDay = 86400, month = 30, day20040309 = 12486, day20020826 = 11925;
  const int32_t day = boundary.stampSeconds / secondsOfDay;
  return day != day20040309 && day != day20020826 && date.local / secondsOfDay - month > day;
}

// Outlook's clock counts milliseconds; relays that write finer stamps repeat theirs in a field.
bool isFinerThanOutlook(const TQXMSG& message) {
  constexpr uint64_t millisecond = 10'000;
  const _FILETIME stamp = message.ids.mimeOleBound.stamp;
  if (stamp.ticks() % millisecond == 0) return false;
  if (!syntax::contains(message.header.hdrMailer, "Outlook")) return false;
  TBLOCK arrival;
  if (!message.readHeaderField("X-OriginalArrivalTime", arrival)) return true;
  const size_t colon = arrival.view().rfind(':');
  if (colon != std::string_view::npos) arrival.advance(static_cast<uint32_t>(colon) + 1);
  return hexWord(arrival.first(8)) != stamp.high;
}

}  // namespace

void checkBoundary(const TQXMSG& message, Evidence& evidence) {
  const HeaderFacts& header = message.header;
  const TMIMEOLEBOUND& boundary = message.ids.mimeOleBound;
  const BLOCKDATE& date = header.hdrDateParsed;
  if (header.hdrBoundary.empty()) return;

  const TBLOCK shape = message.dico->matchFirstNamedRegex("AdnBoundRegex", message.shapes.adnBound.block());
  if (!shape.empty()) evidence.add(300, "AdnBound-" + STR(shape));
  if (isMessageId(header.hdrBoundary, header.hdrMessageId)) evidence.add(150, "BdId");

  if (!boundary.found || knowsRecipients(message)) return;
  if (boundary.forged && !header.hdrMimeOle.empty()) evidence.add(50, "Forged Boundary");
  if (isFromOutlook(header)) {
    if (boundary.forged)
      evidence.add(300, "Vonty3 high");
    else if (message.ids.messageIdValue.isMimeOle && isOld(boundary, date))
      evidence.add(100, "Vonty3 low");
  }
  if (date.zoneSeconds && boundary.stampSeconds == int64_t{date.local} + date.zoneSeconds)
    evidence.add(300, "Vonty7");
  if (!boundary.forged && isFinerThanOutlook(message)) evidence.add(300, "bVonty9");
}
