#include "core/direction.h"

#include <algorithm>
#include <vector>

WBLOCK InReadingOrder(WBLOCK text) {
  constexpr size_t mostMarks = 60;  // open at a time; of more browsers take no notice either
  uint8_t* out = text.ptr;
  std::vector<uint8_t*> runs;  // where letters began to run the other way
  std::vector<bool> marks;     // that are open: whether each turned the letters round
  const auto closeMark = [&] {
    if (marks.back()) {
      std::reverse(runs.back(), out);
      runs.pop_back();
    }
    marks.pop_back();
  };
  for (const uint8_t c : text) {
    const bool isMark = isDirectionMark(c), isLineEnd = c == '\r' || c == '\n';
    while (!marks.empty() && (isLineEnd || c == kEndOfTurn)) {
      closeMark();
      if (!isLineEnd) break;
    }
    if (!isMark) {
      *out++ = c;
    } else if (c != kEndOfTurn && marks.size() < mostMarks) {
      marks.push_back((c == kRightToLeft) != (runs.size() % 2 != 0));
      if (marks.back()) runs.push_back(out);
    }
  }
  while (!marks.empty()) closeMark();
  return WBLOCK::between(text.ptr, out);
}
