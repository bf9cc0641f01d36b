#include "core/direction.h"

#include <algorithm>
#include <vector>

size_t CountEnded(const OpenMarks& marks, uint8_t mark) {
  const auto isolate = std::find_if(marks.rbegin(), marks.rend(), [](OpenMark m) { return m.isIsolate; });
  if (mark == kEndOfTurn) return !marks.empty() && isolate != marks.rbegin();
  return mark == kEndOfIsolate && isolate != marks.rend() ? static_cast<size_t>(isolate - marks.rbegin()) + 1
                                                          : 0;
}

WBLOCK InReadingOrder(WBLOCK text) {
  constexpr size_t mostMarks = 60;  // open at a time; of more browsers take no notice either
  uint8_t* out = text.ptr;
  std::vector<uint8_t*> runs;  // where letters began to run the other way
  OpenMarks marks;
  const auto closeMark = [&] {
    if (marks.back().turns) {
      std::reverse(runs.back(), out);
      runs.pop_back();
    }
    marks.pop_back();
  };
  for (const uint8_t c : text) {
    const bool isMark = isDirectionMark(c), isLineEnd = c == '\r' || c == '\n';
    if (isMark || isLineEnd)
      for (size_t ended = isLineEnd ? marks.size() : CountEnded(marks, c); ended; --ended) closeMark();
    if (!isMark) {
      *out++ = c;
    } else if (c != kEndOfTurn && c != kEndOfIsolate && marks.size() < mostMarks) {
      marks.push_back({(c == kRightToLeft) != (runs.size() % 2 != 0), c == kIsolate});
      if (marks.back().turns) runs.push_back(out);
    }
  }
  while (!marks.empty()) closeMark();
  return WBLOCK::between(text.ptr, out);
}
