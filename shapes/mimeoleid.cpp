/*
 * Takes apart values that hold a Windows file time as hexadecimal or base64 text, and judges that
 * time against the message's date. Each parse() first clears its object and returns early when a
 * needed part can't be read, so later fields keep their defaults. The outcome is told by flags or
 * by forged. The id parser hands its last field to TIP, which classifies IPv4 addresses by their
 * leading bits.
 */
#include "shapes/mimeoleid.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "core/compare.h"
#include "core/enclosed.h"
#include "core/runs.h"
#include "core/wblock.h"
#include "regex/regex.h"

namespace {

// False when a character is no hexadecimal digit.
bool readHex(TBLOCK digits, uint32_t& value) {
  // On failure value stays as it was, which lets prefix and counter keep their -1.
  if (!digits.all(bitHexa)) return false;
  value = hexWord(digits);
  return true;
}

// Cuts what follows the last c off the text, with c; all of the text when there is none, which then stays.
TBLOCK cutAfterLast(TBLOCK& text, char c) {
  const size_t at = text.view().rfind(c);
  if (at == std::string_view::npos) return text;
  const TBLOCK last = text.from(static_cast<uint32_t>(at) + 1);
  text = text.first(static_cast<uint32_t>(at));
  return last;
}

// No clock is trusted that shows a time before 1990 or years ahead, unless the date says the same.
bool isFarFromDate(const _FILETIME& fileTime, mailtime_t seconds, const BLOCKDATE& date) {
  // Day 7305 is 1 January 1990: 20 * 365 days and 5 leap days after 1970. Both halves of the test
  // must hold, so a stamp inside the range passes however far it is from the header, and one
  // outside passes within 7 days of it.
  constexpr int64_t secondsOfDay = 86400, firstDay = 7305, daysAhead = 1000;
  const int64_t day = win2posix_days(fileTime);
  return (day < firstDay || day > std::time(nullptr) / secondsOfDay + daysAhead) &&
         std::abs(int64_t{seconds} - date.utc) > 7 * secondsOfDay;
}

}  // namespace

const char* TIP::_getStr(STR& out, uint32_t address) {
  char dotted[16];
  std::snprintf(dotted, sizeof(dotted), "%u.%u.%u.%u", address >> 24, address >> 16 & 255, address >> 8 & 255,
                address & 255);
  out = dotted;
  return out.c_str();
}

// Needs a cleared object: the address 0 leaves classLetter and the texts alone, and classes D and
// E leave network and host alone.
void TIP::setValue(uint32_t address) {
  constexpr uint8_t unassignedNetworks[] = {5,   14,  23,  31,  36,  39,  42,  49,  78,  79,  101,
                                            102, 103, 104, 105, 107, 108, 109, 111, 119, 121, 122,
                                            174, 175, 176, 177, 178, 179, 181, 182, 183, 197};
  if (!address) {
    unusable = true;
    unassigned = false;
    network = host = 0;
    return;
  }
  if (address >= 0xE0000000) {
    classLetter = address < 0xF0000000 ? 'D' : 'E';
    unusable = true;
  } else {
    const uint32_t hostMask = address < 0x80000000 ? 0xFFFFFF : address < 0xC0000000 ? 0xFFFF : 0xFF;
    classLetter = hostMask == 0xFFFFFF ? 'A' : hostMask == 0xFFFF ? 'B' : 'C';
    host = address & hostMask;
    network = address & ~hostMask;
    isPrivate = network == 0x7F000000 || network == 0x0A000000 || (address & 0xFFF00000) == 0xAC100000 ||
                (address & 0xFFFF0000) == 0xC0A80000;
    unusable = host == hostMask && (classLetter == 'A' || !isPrivate);
  }
  const uint32_t firstByte = address >> 24;
  unassigned = std::find(std::begin(unassignedNetworks), std::end(unassignedNetworks), firstByte) !=
               std::end(unassignedNetworks);
  _getStr(text, address);
  char hex[9];
  std::snprintf(hex, sizeof(hex), "%08X", address);
  hexText = hex;
}

void TIP::setBlock(TBLOCK dotted) {
  uint32_t address = 0;
  for (int i = 0; i < 3; ++i)
    address |= static_cast<uint32_t>(TBLOCK::BlockToInt(TBLOCK::BlockBeforeChar(dotted, '.')))
               << (24 - 8 * i);
  setValue(address | static_cast<uint32_t>(TBLOCK::BlockToInt(dotted)));
}

void TMIMEOLEID::parse(TBLOCK id, const BLOCKDATE& date) {
  clear();
  value = Unenclosed(id, '<', '>');
  // The result is 0 when the pattern fits. Any other ends the parse here, while below only 1 sets
  // notHexadecimal.
  if (BlockMatchRegex(value, REGEXPOOL::_MimeOleIdRegexNotHexa, pool)) return;
  isMimeOle = true;
  if (textBefore(value, '@').len <= 15) return;
  if (BlockMatchRegex(value, REGEXPOOL::_MimeOleIdRegex, pool) == 1) {
    flags = notHexadecimal;
    return;
  }

  TBLOCK rest = value;
  const TBLOCK first = TBLOCK::BlockBeforeChar(rest, '$');
  if (first.len < 8) {
    flags = malformed;
    return;
  }
  // The last 8 digits are the high word and what precedes them is the counter: 001f01c447a2 gives
  // the prefix 0x1F.
  const uint32_t prefixLength = first.len - 8;
  if (prefixLength) readHex(first.first(prefixLength), prefix);
  const TBLOCK low = TBLOCK::BlockBeforeChar(rest, '$');
  if (low.len != 8 || !readHex(low, fileTime.low) || !readHex(first.from(prefixLength), fileTime.high))
    return;
  stamp = win2posix_time(fileTime);
  if (isFarFromDate(fileTime, stamp, date)) flags |= farFromDate;

  const TBLOCK tail = textBefore(rest, '@');
  uint32_t reversed;
  if (tail.len != 8 || !readHex(tail, reversed)) {
    flags |= malformed;
    return;
  }
  // The id has the lowest byte first: 0100007f becomes 0x7F000001, which is 127.0.0.1.
  address.setValue(__builtin_bswap32(reversed));
  if (address.unusable) flags |= badAddress;
}

void TMIMEOLEBOUND::parse(TBLOCK boundary, const BLOCKDATE& date, int32_t zoneOffset) {
  clear();
  if (!syntax::contains(boundary, "_nextpart_") || BlockMatchRegex(boundary, REGEXPOOL::_MobRegex, pool))
    return;
  found = true;
  value = boundary;

  TBLOCK rest = textBefore(boundary, '@');
  // Read from the back, since the text before the counter varies: the stamp is cut off first, then
  // the counter. The counter is stored even when the stamp then proves unreadable.
  TBLOCK low = cutAfterLast(rest, '_');
  forged = true;  // until all of it is read
  if (!readHex(cutAfterLast(rest, '_'), counter)) return;
  const TBLOCK high = TBLOCK::BlockBeforeChar(low, '.');
  _FILETIME read;
  if (!readHex(low, read.low) || !readHex(high, read.high)) return;
  stamp = read;
  stampSeconds = win2posix_time(stamp);
  forged = stampSeconds == -1 || isFarFromDate(stamp, stampSeconds, date);

  zoneSeconds = zoneOffset;
  time = static_cast<mailtime_t>(static_cast<uint32_t>(stampSeconds) - static_cast<uint32_t>(zoneOffset));
  // A file time counts 100 ns ticks, 10000000 a second. The 64-bit constant keeps 7200 * 10000000
  // from overflowing, and a negative offset wraps round and so adds.
  const uint64_t shifted = stamp.ticks() - static_cast<uint64_t>(zoneOffset * INT64_C(10000000));
  shiftedStamp = {static_cast<uint32_t>(shifted), static_cast<uint32_t>(shifted >> 32)};
}

void TTHREADINDEX::parse(TBLOCK index, const BLOCKDATE& date) {
  constexpr uint32_t headBytes = 22, childBytes = 5;  // a head, then a block for each answer
  constexpr mailtime_t year2000 = 946684800;
  clear();
  if (index.empty()) return;
  present = true;
  value = index;

  // Decoding needs room for fewer bytes than the text has, so a copy of the text serves as the
  // buffer.
  STR buffer(index);
  WBLOCK bytes = writable(buffer);
  TBLOCK::BlockUnbase64(index, bytes, true);
  if (bytes.len < headBytes || (bytes.len - headBytes) % childBytes) {
    forged = true;
    return;
  }
  for (uint32_t i = 0; i < 4; ++i) {
    stamp.high = stamp.high << 8 | bytes[i];
    stamp.low = stamp.low << 8 | bytes[i + 4];
  }
  time = win2posix_time(stamp);
  // Without a usable date the limit is an hour from now, otherwise 12 days after the header's
  // date.
  const int64_t latest =
      date.invalid || !date.utc ? std::time(nullptr) + INT64_C(3600) : date.utc + INT64_C(12) * 86400;
  // A time equal to the local one means that local time was stored as UTC; in zone 0 both agree,
  // so that is not held against it. The top bits of byte 14 must be 10, as in 0x80.
  forged = time < year2000 || time > latest || (!date.invalid && date.zone && time == date.local) ||
           (bytes[14] & 0xC0) != 0x80;
}
