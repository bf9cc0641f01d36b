#include "mime/wintime.h"

#include <limits>

namespace {

constexpr uint64_t kTo1970 = 116'444'736'000'000'000;
constexpr uint64_t kSecond = 10'000'000, kMillisecond = 10'000;

}  // namespace

mailtime_t win2posix_time(const _FILETIME& stamp) {
  const uint64_t seconds = (stamp.ticks() - kTo1970) / kSecond;  // stamps before 1970 wrap and are too large
  return seconds <= std::numeric_limits<mailtime_t>::max() ? static_cast<mailtime_t>(seconds) : -1;
}

int32_t win2posix_days(const _FILETIME& stamp) {
  constexpr double highUnitsADay = 201.16567611694336;
  constexpr int32_t daysTo1970 = 134'774;
  return static_cast<int32_t>(stamp.high / highUnitsADay) - daysTo1970;
}

uint32_t ModHoursAsMilliSeconds(const _FILETIME& stamp) {
  return static_cast<uint32_t>(stamp.ticks() / kMillisecond % 3'600'000);
}
