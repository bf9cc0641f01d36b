/*
 * Builds ids, boundaries and thread indexes from known times, parses them and compares the fields
 * and verdicts. stampText() and ticks() write the stamps, and dateOf() supplies the header's date
 * to judge them by. Most expectations hang on kJune2004, while the limits that depend on the
 * present are tested with the running clock. Objects are reused across rows on purpose, which also
 * shows that parse() clears what the row before left.
 */
#include "shapes/mimeoleid.h"

#include <gtest/gtest.h>

#include <ctime>
#include <string>

#include "core/wblock.h"
#include "shapes/teststamp.h"

namespace {

// Midnight UTC on 1 June 2004, day 12570 after 1970.
constexpr mailtime_t kJune2004 = 1086048000;
// The 100 ns ticks from the start of 1601, where Windows file times begin, to 1970.
constexpr uint64_t kTicksOf1970 = 116444736000000000;

// zone is written as hours and minutes, so 200 means two hours and gives 7200 seconds. The
// division drops the minutes, so pass whole hours.
BLOCKDATE dateOf(mailtime_t utc, int32_t zone = 0) {
  BLOCKDATE date;
  date.utc = utc;
  date.zone = zone;
  date.zoneSeconds = zone / 100 * 3600;
  date.local = utc + date.zoneSeconds;
  return date;
}

uint64_t ticks(int64_t seconds) {
  return static_cast<uint64_t>(seconds) * 10000000 + kTicksOf1970;
}

TEST(TIP, ClassifiesAddresses) {
  // The rows stand at the edges of the rules: 172.16 is private and 172.32 is not, and a host part
  // of all ones is usable in a private class B or C network but not in 10.0.0.0.
  const struct {
    const char* text;
    char letter;
    bool unusable, isPrivate, unassigned;
  } cases[] = {
      {"10.255.255.255", 'A', true, true, false},  {"127.0.0.1", 'A', false, true, false},
      {"172.16.255.255", 'B', false, true, false}, {"172.32.0.255", 'B', false, false, false},
      {"172.32.255.255", 'B', true, false, false}, {"192.168.1.255", 'C', false, true, false},
      {"192.0.2.255", 'C', true, false, false},    {"224.0.0.1", 'D', true, false, false},
      {"240.0.0.1", 'E', true, false, false},      {"5.1.2.3", 'A', false, false, true},
      {"197.0.0.1", 'C', false, false, true},      {"6.1.2.3", 'A', false, false, false},
      {"198.51.100.1", 'C', false, false, false},
  };
  for (const auto& c : cases) {
    TIP ip;
    ip.setBlock(toBlock(c.text));
    EXPECT_EQ(ip.classLetter, c.letter) << c.text;
    EXPECT_EQ(ip.unusable, c.unusable) << c.text;
    EXPECT_EQ(ip.isPrivate, c.isPrivate) << c.text;
    EXPECT_EQ(ip.unassigned, c.unassigned) << c.text;
    EXPECT_EQ(ip.text, c.text);
  }
}

TEST(TIP, ReadsOddTexts) {
  // Missing parts are 0, a fifth part is ignored, and 256 carries into the part before it.
  const struct {
    const char *text, *written, *hex;
    uint32_t network, host;
  } cases[] = {{"1.2.3", "1.2.3.0", "01020300", 0x01000000, 0x020300},
               {"1.2.0.256", "1.2.1.0", "01020100", 0x01000000, 0x020100},
               {"192.168.10.7.9", "192.168.10.7", "C0A80A07", 0xC0A80A00, 7},
               {"0.0.0.0", "", "", 0, 0},
               {"", "", "", 0, 0}};
  for (const auto& c : cases) {
    TIP ip;
    ip.setBlock(toBlock(c.text));
    EXPECT_EQ(ip.text, c.written);
    EXPECT_EQ(ip.hexText, c.hex);
    EXPECT_EQ(ip.network, c.network) << c.text;
    EXPECT_EQ(ip.host, c.host) << c.text;
    // Among these rows just the address 0 is unusable, and it leaves both texts empty; _getStr
    // below still writes it out.
    EXPECT_EQ(ip.unusable, !ip.getValue()) << c.text;
  }
  STR text;
  EXPECT_STREQ(TIP::_getStr(text, 0), "0.0.0.0");
}

TEST(TMIMEOLEID, IsTakenApart) {
  const BLOCKDATE date = dateOf(kJune2004);
  const std::string stamp = stampText(kJune2004, "$");
  TMIMEOLEID id;
  // The blanks inside and outside the brackets must go too, or the counter 001f couldn't be read.
  id.parse(toBlock(" < 001f" + stamp + "$0100007f@host > "), date);
  EXPECT_TRUE(id.isMimeOle);
  EXPECT_EQ(id.flags, 0u);
  EXPECT_EQ(id.prefix, 0x1Fu);
  EXPECT_EQ(id.stamp, kJune2004);
  EXPECT_EQ(id.address.text, "127.0.0.1");

  // The rows have no counter, so prefix has to be back at -1 after the 0x1F above. 01a8ab8e is the
  // high word of a stamp from 1979, hence farFromDate. A low word of nine digits ends the parse
  // without a flag.
  const struct {
    std::string id;
    bool isMimeOle;
    uint32_t flags;
  } cases[] = {
      {stamp + "$0100007f@host", true, 0},
      {stamp + "$00000000@host", true, TMIMEOLEID::badAddress},
      {stamp + "$100007f@host", true, TMIMEOLEID::malformed},
      {stamp + "$0100007g@host", true, TMIMEOLEID::notHexadecimal},
      {"1234567$12345678$0100007f@host", true, TMIMEOLEID::malformed},
      {"12345678$123456789$0100007f@host", true, 0},
      {"12345$12345$123@host", true, 0},  // too short to be looked at
      {"01a8ab8e$0a9e4e20$0100007f@host", true, TMIMEOLEID::farFromDate},
      {"12345678$12345678@host", false, 0},
      {"12345678$12345678$0100007F@host", false, 0},
      {"", false, 0},
  };
  for (const auto& c : cases) {
    id.parse(toBlock(c.id), date);
    EXPECT_EQ(id.isMimeOle, c.isMimeOle) << c.id;
    EXPECT_EQ(id.flags, c.flags) << c.id;
    EXPECT_EQ(id.prefix, ~0u) << c.id;
    // The value is kept even for an id that isn't of this form.
    EXPECT_EQ(id.value.view(), c.id);
  }
}

TEST(TMIMEOLEID, ComparesOldStampsWithTheDate) {
  constexpr mailtime_t in1985 = 490000000;
  const std::string text = stampText(in1985, "$") + "$0100007f@host";
  TMIMEOLEID id;
  // A clock from before 1990 is accepted 3 days from the header's date, as the limit is 7 days,
  // and refused at 30.
  id.parse(toBlock(text), dateOf(in1985 + 3 * 86400));
  EXPECT_EQ(id.flags, 0u);
  id.parse(toBlock(text), dateOf(in1985 + 30 * 86400));
  EXPECT_EQ(id.flags, TMIMEOLEID::farFromDate);
}

TEST(TMIMEOLEBOUND, IsTakenApart) {
  const std::string text = "----=_NextPart_000_0012_" + stampText(kJune2004, ".");
  TMIMEOLEBOUND boundary;
  boundary.parse(toBlock(text), dateOf(kJune2004), 7200);
  EXPECT_TRUE(boundary.found);
  EXPECT_FALSE(boundary.forged);
  EXPECT_EQ(boundary.counter, 0x12u);
  EXPECT_EQ(boundary.stampSeconds, kJune2004);
  EXPECT_EQ(boundary.time, kJune2004 - 7200);
  // The shifted stamp must agree with time, while stampSeconds stays unshifted.
  EXPECT_EQ(win2posix_time(boundary.shiftedStamp), kJune2004 - 7200);

  // A last digit Z still fits the pattern but not the reader, so the boundary is found and forged
  // with its counter read. Without a counter field the 000 is taken for it, giving 0. The high
  // words 00000001 and 01F447A2 lie in 1601 and 2047.
  const struct {
    const char* text;
    bool found, forged;
    uint32_t counter;
  } cases[] = {
      {"----=_NextPart_000_0012_01C447A2.0A1B2C3", false, false, ~0u},
      {"----=_NextPart_000_0012_01C447A2.0A1B2C3Z", true, true, 0x12},
      {"----=_NextPart_000_00XY_01C447A2.0A1B2C3D", true, true, ~0u},
      {"----=_NextPart_000_01C447A2.0A1B2C3D", true, false, 0},
      {"----=_NextPart_000_0012_00000001.0A1B2C3D", true, true, 0x12},
      {"----=_NextPart_000_0012_01F447A2.0A1B2C3D", true, true, 0x12},
      {"boundary", false, false, ~0u},
      {"", false, false, ~0u},
  };
  for (const auto& c : cases) {
    boundary.parse(toBlock(c.text), dateOf(kJune2004), 0);
    EXPECT_EQ(boundary.found, c.found) << c.text;
    EXPECT_EQ(boundary.forged, c.forged) << c.text;
    EXPECT_EQ(boundary.counter, c.counter) << c.text;
  }
}

class ThreadIndex : public testing::Test {
 protected:
  // Encodes a head with the given time and parses it; the defaults for length and guid are valid
  // ones. At most 40 bytes fit, which make 56 characters of base64.
  static bool isForged(int64_t seconds, const BLOCKDATE& date, uint32_t length = 22, uint8_t guid = 0x80) {
    uint8_t bytes[40] = {};
    // The highest byte goes first, the order in which parse() puts the two words together.
    for (int i = 0; i < 8; ++i) bytes[i] = static_cast<uint8_t>(ticks(seconds) >> (56 - 8 * i));
    bytes[14] = guid;
    uint8_t text[64];
    const uint32_t n = TBLOCK::BlockBase64({length, bytes}, {sizeof(text), text}, false, nullptr, '=');
    TTHREADINDEX index;
    index.parse({n, text}, date);
    EXPECT_TRUE(index.present);
    // A refused length leaves time at 0. The condition knows just the lengths used below, 21, 22,
    // 23 and 27; others, such as 24, need it extended.
    EXPECT_EQ(index.time, length >= 22 && length != 23 ? seconds : 0);
    return index.forged;
  }
};

TEST_F(ThreadIndex, IsComparedWithTheDate) {
  const BLOCKDATE date = dateOf(kJune2004);
  EXPECT_FALSE(isForged(kJune2004, date));
  EXPECT_FALSE(isForged(kJune2004, date, 27));
  EXPECT_TRUE(isForged(kJune2004, date, 21));
  EXPECT_TRUE(isForged(kJune2004, date, 23));
  EXPECT_TRUE(isForged(kJune2004, date, 22, 0xC0));
  // 900000000 is in 1998, before the lower limit of 2000.
  EXPECT_TRUE(isForged(900000000, date));
  EXPECT_FALSE(isForged(kJune2004 + 12 * 86400, date));
  // The limit of 12 days is itself allowed; one second more is not.
  EXPECT_TRUE(isForged(kJune2004 + 12 * 86400 + 1, date));
  EXPECT_TRUE(isForged(kJune2004 + 7200, dateOf(kJune2004, 200)));  // the clock read as UTC

  BLOCKDATE none;
  for (const bool invalid : {false, true}) {
    none.invalid = invalid;
    EXPECT_FALSE(isForged(kJune2004, none));
    // 4000 seconds pass the limit of one hour by 400, so a second read of the clock a little later
    // doesn't matter.
    EXPECT_TRUE(isForged(std::time(nullptr) + 4000, none));
  }

  TTHREADINDEX index;
  index.parse({}, date);
  EXPECT_FALSE(index.present);
}

}  // namespace
