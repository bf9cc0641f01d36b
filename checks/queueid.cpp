// Queue ids: most mail servers build them from the clock, each in its own way.
#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <optional>

#include "checks/received.h"
#include "core/compare.h"
#include "core/enclosed.h"
#include "core/runs.h"
#include "regex/regex.h"

namespace {

constexpr std::string_view kDigits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

// A relay's record, and what the tests of its queue id ask for.
struct Relay {
  bool fits(TBLOCK text, const char* pattern) const {
    return BlockMatchRegex(text, pattern, message.pool) == 0;
  }
  bool idFits(const char* pattern) const { return fits(id, pattern); }
  // When it took the message, -1 when that can't be read.
  int64_t time() const {
    if (record.datePart.empty()) return message.header.hdrDateParsed.utc;
    BLOCKDATE date;
    date.parseFrom(record.datePart);
    return date.utc;
  }
  bool isNear(int64_t stamp, int64_t seconds) const { return std::abs(stamp - time()) <= seconds; }

  const TQXMSG& message;
  const BLOCKRECEIVED& record;
  TBLOCK id;
};

// An id is made when a message begins to arrive, the date when all of it is there.
constexpr int64_t kLongestArrival = 3600, kClockError = 60;

int digitOf(uint8_t c) {
  return static_cast<int>(kDigits.find(static_cast<char>(c)));  // -1 when it is none
}

int64_t numberOf(TBLOCK digits, int base) {
  int64_t number = 0;
  for (const uint8_t c : digits) number = number * base + digitOf(c);
  return number;
}

// Each kind of servers tells whether an id is forged, or nothing when the record is of another kind.
using Answer = std::optional<bool>;

// The first characters are year, month, day, hour, minute and second; those of the years begin anew after 60.
int64_t sendmailTime(TBLOCK id) {
  constexpr int firstYear = 1996, years = 60;
  tm time = {};
  time.tm_year = firstYear - 1900 + (digitOf(id[0]) + years - digitOf('a')) % years;
  time.tm_mon = digitOf(id[1]);
  time.tm_mday = digitOf(id[2]);
  time.tm_hour = digitOf(id[3]);
  time.tm_min = digitOf(id[4]);
  time.tm_sec = digitOf(id[5]);
  return timegm(&time);
}

Answer sendmail(const Relay& relay, std::string& servers) {
  constexpr int64_t longestQueue = 35 * 86400;
  const TBLOCK by = relay.record.byPart;
  int32_t version = 10;  // 8.10, or the minor version that it names
  REGEXDETAILS found;
  if (by.find('(') >= 0 &&
      REGEX(REGEXPOOL::_SENDMAIL_VERSION, relay.message.pool).matchWithDetails(by, found))
    version = TBLOCK::BlockToInt(found.get(1, by));
  else if (!relay.idFits(REGEXPOOL::_SENDMAIL_ID_10_PLUS))
    return {};

  servers += "Sendmail";
  if (relay.idFits(REGEXPOOL::_SENDMAIL_ID_EXIM) || relay.fits(by, REGEXPOOL::_SENDMAIL_BY_LEG2))
    return false;
  if (version < 10) return !relay.idFits(REGEXPOOL::_SENDMAIL_8_9_OK);
  if (!relay.idFits(REGEXPOOL::_SENDMAIL_10_13_OK) || relay.time() <= 0) return true;
  if (!relay.isNear(sendmailTime(relay.id), longestQueue)) return true;
  return version == 13 && !relay.idFits(REGEXPOOL::_SENDMAIL_13_OK);
}

// Exim's ids begin with the time: six digits, whose base depends on its system.
bool beginsWithTime(TBLOCK id, int64_t time, int base) {
  std::string digits;
  for (time /= base * base * base; time > 0; time /= base) digits.insert(0, 1, kDigits[time % base]);
  return !digits.empty() && syntax::beginsWith(id, digits.c_str());
}

Answer exim(const Relay& relay, std::string& servers) {
  const TBLOCK with = relay.record.withPart;
  if (!syntax::contains(with, "(Exim") && !relay.idFits(REGEXPOOL::_ID_EXIM)) return {};
  servers += "Exim";
  const int64_t time = relay.time();
  for (const int64_t start : {time - kLongestArrival, time + kClockError})
    if (beginsWithTime(relay.id, start, 62) || beginsWithTime(relay.id, start, 36)) return {};
  return true;
}

Answer netscape(const Relay& relay, std::string& servers) {
  constexpr std::string_view name = "(Netscape Messaging Server ";
  const int64_t at = syntax::find(relay.record.byPart, name);
  if (at < 0) return {};
  servers += "Netscape";
  TBLOCK rest = relay.record.byPart.from(static_cast<uint32_t>(at + name.size())).trimmed();
  TBLOCK version = TBLOCK::BlockBeforeChar(rest, ')');
  version = TBLOCK::BlockBeforeChar(version, ' ');
  if (!relay.fits(version, REGEXPOOL::_NMS_VERSION)) return {};

  if (syntax::isAnyOf(version, {"4.0b2"})) return false;
  if (syntax::isAnyOf(version, {"3.0", "3.01", "3.5", "3.52", "3.54", "3.6", "3.61", "3.62"}))
    return !relay.idFits(REGEXPOOL::_NMS_3XX);
  if (!syntax::isAnyOf(version, {"4.0", "4.05", "4.1", "4.15"})) return true;
  if (!relay.idFits(REGEXPOOL::_NMS_4XX)) return false;
  const int64_t stamp = numberOf(relay.id.first(6), 36) / 1000, time = relay.time();
  return stamp < (time - kLongestArrival) / 1000 || stamp > (time + kClockError) / 1000;
}

Answer sunJava(const Relay& relay, std::string& servers) {
  constexpr int64_t day = 86400;
  if (!syntax::contains(relay.record.byPart, "(Sun Java System Messaging Server 6")) return {};
  servers += "Sun Java";
  TBLOCK rest = relay.record.idPart;
  TBLOCK token = Unenclosed(nextWord(rest, bitWhiteSpace | bitParenthesis), '<', '>');
  const TBLOCK digits = cutBefore(token, [](uint8_t c) { return digitOf(c) < 0; });
  if (digits.len != 16 || std::ranges::any_of(digits, [](uint8_t c) { return digitOf(c) >= 36; }))
    return true;
  const uint8_t stamp[] = {digits[1], digits[2], digits[3], digits[9], digits[10], digits[11]};
  return !relay.isNear(numberOf({sizeof stamp, stamp}, 36), day);
}

Answer gmail(const Relay& relay, std::string& servers) {
  constexpr int64_t halfDay = 43200;  // some ids have Californian time
  REGEXDETAILS found;
  if (!REGEX(REGEXPOOL::_GMAIL_ID, relay.message.pool).matchWithDetails(relay.id, found)) return {};
  TBLOCK rest = relay.id;
  if (TBLOCK::BlockBeforeChar(rest, '.').all(bitDigit)) return {};  // another house's
  servers = "Gmail";
  const TBLOCK seconds = found.get(9, relay.id);
  if (!seconds.empty()) return !relay.isNear(numberOf(seconds, 10), halfDay);
  mailtime_t time;
  return !DecodeDateBlock("yyyy.mm.dd.hh.nn.ss", found.get(2, relay.id), time) ||
         !relay.isNear(time, halfDay);
}

// Servers that write ids of Exim's form, but with no time.
bool isLikeExim(const Relay& relay) {
  return syntax::contains(relay.record.withPart, "(Gmexim") || syntax::isSame(relay.id, "1AlnuQ-0007hv-00") ||
         relay.message.rules.hold("No-ForgedExim");
}

}  // namespace

bool isForgedQueueId(const TQXMSG& message, const BLOCKRECEIVED& record, std::string& servers) {
  servers.clear();
  TBLOCK rest = record.idPart;
  if (rest.empty()) return false;
  const Relay relay = {message, record, TBLOCK::BlockBeforeChar(rest, '(').rightTrimmed()};
  if (const Answer forged = sendmail(relay, servers)) return *forged;
  if (isLikeExim(relay)) return false;
  for (const auto ask : {exim, netscape, sunJava, gmail})
    if (const Answer forged = ask(relay, servers)) return *forged;
  return false;
}
