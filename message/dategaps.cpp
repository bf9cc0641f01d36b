// "AdnDates": the gaps between the clocks that a mail program reads while it makes a message. It writes them
// into the Date, the Message-ID, the boundary, the Thread-Index and the Content-IDs within moments; who
// copies or invents them doesn't.
#include <cstdlib>

#include "message/stages.h"

namespace {

// Of two times in seconds.
char gapLetter(uint32_t a, uint32_t b) {
  constexpr struct {
    int64_t below;
    char later, earlier;  // the first time is
  } gaps[] = {{1, '0', '0'},   {2, '1', 'a'},    {10, '2', 'b'},    {30, '3', 'c'},   {60, '4', 'd'},
              {600, '5', 'e'}, {3600, '6', 'f'}, {21600, '7', 'g'}, {86400, '8', 'h'}};
  const int64_t gap = static_cast<int32_t>(a - b);
  for (const auto& [below, later, earlier] : gaps)
    if (std::abs(gap) < below) return gap < 0 ? earlier : later;
  return gap < 0 ? 'z' : '9';
}
char gapLetter(mailtime_t a, mailtime_t b) {
  return gapLetter(static_cast<uint32_t>(a), static_cast<uint32_t>(b));
}

// Less than a second is told apart too.
char gapLetter(const _FILETIME& a, const _FILETIME& b) {
  constexpr int64_t tenMilliseconds = 100000, second = 10000000;
  const auto seconds = [=](const _FILETIME& time) {
    return static_cast<uint32_t>(static_cast<int64_t>(time.ticks()) / second);
  };
  const int64_t gap = static_cast<int64_t>(a.ticks() - b.ticks()) / tenMilliseconds;
  if (gap && gap > -100 && gap < 100) return gap > 0 ? '>' : '<';
  return gapLetter(seconds(a), seconds(b));
}

}  // namespace

void getDatesAdn(const TQXMSG& message, STR& out) {
  const mailtime_t date = message.header.hdrDateParsed.utc;
  const TMIMEOLEID& id = message.ids.messageIdValue;
  const std::deque<TMIMEOLEID>& contentIds = message.attachments.clockIds;
  const TMIMEOLEID* const contentId = contentIds.empty() ? nullptr : &contentIds.front();
  const TMIMEOLEBOUND& bound = message.ids.mimeOleBound;
  const TTHREADINDEX& thread = message.ids.threadIndex;

  out = "0##########";
  if (date > 0) out[0] = gapLetter(message.relays.receivedTime, date);
  if (id.isMimeOle) out[1] = gapLetter(date, id.stamp);
  if (bound.found) {
    out[2] = gapLetter(date, bound.time);
    if (id.isMimeOle) out[3] = gapLetter(id.fileTime, bound.shiftedStamp);
  }
  if (thread.present) {
    out[4] = gapLetter(date, thread.time);
    if (id.isMimeOle) out[5] = gapLetter(id.fileTime, thread.stamp);
    if (bound.found) out[6] = gapLetter(bound.shiftedStamp, thread.stamp);
  }
  if (contentId) {
    out[7] = gapLetter(date, contentId->stamp);
    if (id.isMimeOle) out[8] = gapLetter(id.fileTime, contentId->fileTime);
    if (bound.found) out[9] = gapLetter(bound.shiftedStamp, contentId->fileTime);
    if (thread.present) out[10] = gapLetter(thread.stamp, contentId->fileTime);
  }
}
