// A relay of Hotmail's web mail that its own header fields belie.
#include <algorithm>
#include <ctime>

#include "checks/received.h"
#include "core/compare.h"
#include "regex/regex.h"
#include "shapes/mimeoleid.h"

namespace {

bool isUsableIp(TBLOCK text) {
  TIP ip;
  ip.setBlock(text);
  return !ip.unusable;
}

// What stands between "from" and the first "by" of a Received value.
TBLOCK clientOf(TBLOCK value) {
  constexpr std::string_view from = "from", by = "by";
  const int64_t end = syntax::find(value, by);
  if (end < 0) return {};
  value = value.first(static_cast<uint32_t>(end));
  const int64_t start = syntax::find(value, from);
  return start < 0 ? TBLOCK{} : value.from(static_cast<uint32_t>(start + from.size())).trimmed();
}

// "... FILETIME=[low:high]", of 1990 at the earliest.
bool isArrivalTime(TBLOCK value, const REGEXPOOL* pool) {
  // Days since 1970: 20 years of 365 days and 5 leap days make 7305, the first day of 1990. The
  // upper limit leaves 1000 days for clocks that run ahead.
  constexpr int64_t firstDay = 7305, daysAhead = 1000;
  REGEXDETAILS found;
  if (!REGEX(REGEXPOOL::_X_ORIGINAL_ARRIVAL_TIME, pool).matchWithDetails(value, found)) return false;
  // The halves are passed as they stand in the field, low before high.
  const int64_t day = win2posix_days({hexWord(found.get(2, value)), hexWord(found.get(3, value))});
  return day >= firstDay && day < std::time(nullptr) / 86400 + daysAhead;
}

// Counts what Hotmail would have written otherwise, for both kinds of its relays.
int oddities(const TQXMSG& message, TBLOCK relay) {
  TBLOCK sender, email, ip, arrival;
  const BLOCKRECEIVED* next = message.relays.labo;
  // The entries are evaluated from top to bottom, and later ones use the blocks that earlier ones
  // fill, so their order matters. One gap can count more than once: without x-sender and
  // x-originating-email, both reads fail and the comparison with "[]" fails too, which makes
  // three.
  const bool expected[] = {
      message.readHeaderField("x-sender", sender),
      message.readHeaderField("x-originating-email", email),
      syntax::equal(email, toBlock("[" + STR(sender) + "]")),
      message.readHeaderField("x-originating-ip", ip),
      isUsableIp(ip),
      message.readHeaderField("x-originalarrivaltime", arrival),
      isArrivalTime(arrival, message.pool),
      next && syntax::beginsWith(next->source, "from mail pickup service by"),
      isUsableIp(clientOf(relay)),
  };
  return static_cast<int>(std::ranges::count(expected, false));
}

int davOddities(const TQXMSG& message, TBLOCK relay) {
  const TBLOCK id = message.header.hdrMessageId;
  TBLOCK server;
  REGEXDETAILS found;
  if (REGEX(REGEXPOOL::_HOTMAIL_TYPE_2, message.pool).matchWithDetails(relay, found))
    server = found.get(1, relay);
  // Just an id that begins with "BAY" is compared, by as many characters as the server name has.
  // An empty name equals an empty start, so a failed match isn't counted twice.
  const bool otherServer = syntax::beginsWith(id, "BAY") && !syntax::equal(id.first(server.len), server);
  // Adds three truth values, so the result is 0 to 3.
  return !syntax::endsWith(relay, "+0000") + server.empty() + otherServer;
}

// "by by22fd.bay22.hotmail.msn.com": the cluster stands in both names, and in the id, "BAY22-F...".
int httpOddities(const TQXMSG& message, TBLOCK relay) {
  constexpr std::string_view by = "by by", bay = ".bay";
  const TBLOCK server = relay.from(static_cast<uint32_t>(syntax::find(relay, by) + by.size()));
  const int64_t domain = syntax::find(server, bay);
  const int noZone = !syntax::contains(relay, "GMT");
  // Without ".bay" there is no second number to compare, so this counts as one oddity and the
  // other comparisons are skipped.
  if (domain < 0) return noZone + 1;

  // `server` starts right behind "by by", so for "by by22fd.bay22" the number read here is 22, and
  // the one behind ".bay" must equal it.
  const int32_t cluster = TBLOCK::BlockToInt(server);
  const bool exists = (cluster >= 1 && cluster <= 29) || (cluster >= 100 && cluster <= 199);
  const bool sameDomain =
      TBLOCK::BlockToInt(server.from(static_cast<uint32_t>(domain + bay.size()))) == cluster;
  const TBLOCK id = message.header.hdrMessageId;
  REGEXDETAILS found;
  // An id of another form counts the same as one with another cluster number.
  const bool sameInId = REGEX(REGEXPOOL::_HOTMAIL_TYPE_1, message.pool).matchWithDetails(id, found) &&
                        TBLOCK::BlockToInt(found.get(1, id)) == cluster;
  return noZone + !exists + !sameDomain + !sameInId;
}

}  // namespace

bool isForgedHotmail(const TQXMSG& message) {
  // Without a relay there is nothing to judge, so the mail isn't called forged.
  if (!message.relays.rcvd) return false;
  const TBLOCK relay = message.relays.rcvd->source;
  // One oddity is forgiven in both branches, two are not. DAV is decided here for good; an HTTP
  // relay that fits the expression below passes without a count, and a relay of neither kind is
  // never forged.
  if (syntax::contains(relay, "with DAV;"))
    return oddities(message, relay) + davOddities(message, relay) >= 2;
  return syntax::contains(relay, "with HTTP") &&
         !BlockMatchRegex(relay, REGEXPOOL::_HOTMAIL_WITH_HTTP, message.pool) &&
         oddities(message, relay) + httpOddities(message, relay) >= 2;
}
