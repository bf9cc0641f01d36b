// Links that unsubscribe, told by the words before them.
#include <algorithm>

#include "content/url.h"

namespace {

constexpr uint32_t kMaxWords = 30;
constexpr uint32_t kMaxBytes = 4096;  // the words must stand in so many bytes before the link

}  // namespace

bool TBLOCKURL::CheckUnsub(TBLOCK url, TBLOCK before, TBLOCK& found, TQXDICO& dico, TBLOCKVECT& words) {
  const auto isSeparator = [](uint8_t c) { return (BitChars[c] & bitWordSep) != 0; };
  const TQKSECTION* const announcing = dico->sectionByName("UnsubWords");
  const TQKSECTION* const vetoing = dico->sectionByName("UnsubStopWords");
  found = {};
  words.empty();
  if (announcing || vetoing) {
    const uint8_t* const first = before.len > kMaxBytes ? before.end() - kMaxBytes : before.begin();
    const uint8_t* end = before.end();
    while (words.count() < kMaxWords) {
      while (end != first && isSeparator(end[-1])) --end;
      const uint8_t* start = end;
      while (start != first && !isSeparator(start[-1])) --start;
      if (start == end || (start == first && first != before.begin())) break;
      words.ins(TBLOCK::between(start, end), 0);
      end = start;
      if (found.empty() && dico.findKeywords(announcing, words, {}, 1) > 0)
        found = TBLOCK::between(start, before.end());
    }
    if (dico.findKeywords(vetoing, words, {}, kMaxWords) > 0) {
      found = {};
      return false;
    }
    if (!found.empty()) return true;
  }
  return dico->matchSection(dico->sectionByName("UnsubRule"), url);
}
