// Content-IDs that the program which wrote the Message-ID would not have given. Outlook and its like build
// both from the clock and the host's address.
#include <algorithm>
#include <ctime>

#include "checks/checks.h"
#include "core/compare.h"
#include "core/domainname.h"
#include "core/enclosed.h"

namespace {

// Told by their numbers in the cause.
enum Forgery {
  kNone = 0,
  kMalformed = 2,
  kSameMillisecond = 3,  // as the Message-ID
  kOtherAddress = 4,     // than the Message-ID's
  kManyAddresses = 5,    // of the message's parts
  kShortlyBefore = 6,    // the Message-ID, in steps of 10 ms
  kOtherHour = 7,        // than the boundary's, but for that the same time
  kCopied = 11,          // from the Message-ID, or at least not of its domain
};

int64_t ticks(const _FILETIME& stamp) {
  return static_cast<int64_t>(stamp.ticks());
}

// `address` is that of the parts before; 0 none.
Forgery besideMessageId(const TMIMEOLEID& cid, const TMIMEOLEID& id, TBLOCK program, uint32_t& address) {
  constexpr int64_t millisecond = 10'000;
  constexpr uint32_t step = 100'000;
  if (ticks(cid.fileTime) / millisecond == ticks(id.fileTime) / millisecond) return kSameMillisecond;
  const uint32_t later = id.fileTime.low - cid.fileTime.low;
  if (cid.fileTime.high == id.fileTime.high && later % step == 0 && later / step <= 9) return kShortlyBefore;
  const uint32_t own = cid.address.getValue();
  if (!cid.address.isPrivate && own != id.address.getValue() && !syntax::contains(program, "MimeOLE V6.00."))
    return kOtherAddress;
  if (!address) address = own;
  return address == own ? kNone : kManyAddresses;
}

bool isOfOtherHour(const _FILETIME& cid, const _FILETIME& boundary, int32_t zone) {
  if (ModHoursAsMilliSeconds(cid) != ModHoursAsMilliSeconds(boundary)) return false;
  const auto calendar = [](const _FILETIME& stamp) {
    const time_t seconds = std::max(win2posix_time(stamp), 0);
    tm fields = {};
    gmtime_r(&seconds, &fields);
    return fields;
  };
  const tm own = calendar(cid), other = calendar(boundary);
  return own.tm_hour != other.tm_hour - zone / 100 && own.tm_mday == other.tm_mday &&
         own.tm_year == other.tm_year;
}

Forgery forgeryOf(const TQXMSG& message, TBLOCK text, uint32_t& address) {
  constexpr int64_t second = 10'000'000;
  const TMIMEOLEID& id = message.ids.messageIdValue;
  const TMIMEOLEBOUND& boundary = message.ids.mimeOleBound;
  const BLOCKDATE& date = message.header.hdrDateParsed;
  const TBLOCK messageId = message.header.hdrMessageId;

  TMIMEOLEID cid(message.pool);
  if (text.find('$') >= 0) cid.parse(text, date);
  if (cid.flags) return kMalformed;
  if (cid.stamp) {  // short ids of this form have no time
    if (id.stamp)
      if (const Forgery found = besideMessageId(cid, id, message.header.hdrMimeOle, address)) return found;
    if (boundary.found && isOfOtherHour(cid.fileTime, boundary.stamp, date.zone)) return kOtherHour;
    if (id.isMimeOle && boundary.found && ticks(boundary.stamp) % second == ticks(cid.fileTime) % second &&
        !syntax::equal(DomainOf(messageId), DomainOf(text)))
      return kCopied;
  }
  return syntax::equal(text, messageId) ? kCopied : kNone;
}

}  // namespace

void checkPartsCid(const TQXMSG& message, Evidence& evidence) {
  uint32_t address = 0;
  for (const BLOCKPART* part : message.msg.parts) {
    const TBLOCK text = Unenclosed(part->contentId, '<', '>');
    if (text.empty()) continue;
    if (const Forgery found = forgeryOf(message, text, address)) {
      evidence.add(300, "Forged cid" + std::to_string(found));
      return;
    }
  }
}
