/*
 * Pins the letters that getDatesAdn writes for the gaps between a message's clocks. The fixture is
 * itself a message, so a test sets its fields directly and gaps() returns the letters for their
 * current state. One test checks both ends of each class of seconds; the other adds one clock
 * after another, and its steps build on each other and can't be reordered.
 */
#include <gtest/gtest.h>

#include "message/stages.h"
#include "message/testmessage.h"

namespace {

constexpr mailtime_t kDate = 1710244800;

_FILETIME stamp(int64_t seconds, int64_t milliseconds = 0) {
  // A _FILETIME counts steps of 100 nanoseconds, 10000 to the millisecond, split into a low and a
  // high half. Only differences are compared, so the origin of the count doesn't matter.
  const auto ticks = static_cast<uint64_t>((seconds * 1000 + milliseconds) * 10000);
  return {static_cast<uint32_t>(ticks), static_cast<uint32_t>(ticks >> 32)};
}

struct DateGaps : testing::Test, TestMessage {
  std::string gaps() {
    getDatesAdn(*this, marks.adnDates);
    return marks.adnDates;
  }
};

TEST_F(DateGaps, OfSecondsHaveClasses) {
  const struct {
    int32_t from, to;  // seconds by which the relay's clock is ahead
    char letter;
  } cases[] = {
      {0, 0, '0'},
      {1, 1, '1'},
      {2, 9, '2'},
      {10, 29, '3'},
      {30, 59, '4'},
      {60, 599, '5'},
      {600, 3599, '6'},
      {3600, 21599, '7'},
      {21600, 86399, '8'},
      {86400, 1 << 28, '9'},
      {-1, -1, 'a'},
      {-9, -2, 'b'},
      {-29, -10, 'c'},
      {-59, -30, 'd'},
      {-599, -60, 'e'},
      {-3599, -600, 'f'},
      {-21599, -3600, 'g'},
      {-86399, -21600, 'h'},
      {-(1 << 28), -86400, 'z'},
  };
  // Without a Date above zero the relay's clock isn't compared, and the first letter would stay
  // '0' in every case.
  header.hdrDateParsed.utc = kDate;
  for (const auto& c : cases)
    for (const int32_t gap : {c.from, c.to}) {
      relays.receivedTime = kDate + gap;
      EXPECT_EQ(gaps(), c.letter + std::string("##########")) << gap;
    }
}

TEST_F(DateGaps, BetweenAllClocks) {
  EXPECT_EQ(gaps(), "0##########");
  header.hdrDateParsed.utc = relays.receivedTime = kDate;
  ids.messageIdValue.isMimeOle = true;
  ids.messageIdValue.stamp = kDate - 1;
  ids.messageIdValue.fileTime = stamp(kDate - 1, 500);
  EXPECT_EQ(gaps(), "01#########");
  ids.mimeOleBound.found = true;
  ids.mimeOleBound.time = kDate;
  // The Message-ID's stamp is half a second earlier, which is under a second and so gives '<'.
  ids.mimeOleBound.shiftedStamp = stamp(kDate);
  EXPECT_EQ(gaps(), "010<#######");
  ids.threadIndex.present = true;
  // 25 hours after the Date is beyond the last class of 86400 seconds, hence 'z'.
  ids.threadIndex.time = kDate + 25 * 3600;
  ids.threadIndex.stamp = stamp(kDate, 5);  // too near to count
  EXPECT_EQ(gaps(), "010<z<0####");
  attachments.clockIds.emplace_back();
  attachments.clockIds.back().stamp = kDate + 5;
  // The Message-ID's stamp is 4.5 seconds later. From a second on, whole seconds are compared,
  // here 4, which gives '2'.
  attachments.clockIds.back().fileTime = stamp(kDate - 5);
  EXPECT_EQ(gaps(), "010<z<0b222");
}

}  // namespace
