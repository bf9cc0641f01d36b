// Links that unsubscribe, told by the words before them.
#include <algorithm>

#include "content/url.h"
#include "dictionary/keywordsearch.h"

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
    bool mayVeto = false;
    while (words.count() < kMaxWords) {
      while (end != first && isSeparator(end[-1])) --end;
      const uint8_t* start = end;
      while (start != first && !isSeparator(start[-1])) --start;
      if (start == end || (start == first && first != before.begin())) break;
      const TBLOCK word = TBLOCK::between(start, end);
      words.ins(word, 0);
      end = start;
      mayVeto = mayVeto || MayBeginKeywords(dico.index(), vetoing, word);
      if (found.empty() && MayBeginKeywords(dico.index(), announcing, word) &&
          dico.findKeywords(announcing, words, {}, 1) > 0)
        found = TBLOCK::between(start, before.end());
    }
    if (mayVeto && dico.findKeywords(vetoing, words, {}, kMaxWords) > 0) {
      found = {};
      return false;
    }
    if (!found.empty()) return true;
  }
  return dico->matchSection(dico->sectionByName("UnsubRule"), url);
}
