/*
 * Decides whether a link unsubscribes, from the words before it and, failing those, from its URL.
 * UnsubLinks notes links while a body is scanned and leaves the costly dictionary search to
 * find(), which asks CheckUnsub about each. Since the text before a link is held as a view, it
 * must still be there when find() runs.
 */
#include "content/unsubscribe.h"

#include <algorithm>
#include <array>

#include "content/url.h"
#include "dictionary/keywordsearch.h"

namespace {

constexpr uint32_t kMaxWords = 30;
constexpr uint32_t kMaxBytes = 4096;  // the words must stand in so many bytes before the link

using Words = std::array<TBLOCK, kMaxWords>;

// The last words of a text, the last one first; returns their number.
uint32_t lastWords(TBLOCK text, Words& words) {
  const auto isSeparator = [](uint8_t c) { return (BitChars[c] & bitWordSep) != 0; };
  const uint8_t* const first = text.len > kMaxBytes ? text.end() - kMaxBytes : text.begin();
  const uint8_t* end = text.end();
  for (uint32_t n = 0; n < words.size(); ++n) {
    while (end != first && isSeparator(end[-1])) --end;
    const uint8_t* start = end;
    while (start != first && !isSeparator(start[-1])) --start;
    // A word that touches the start of the window may have been cut by it, so it doesn't count
    // unless the window is the whole text.
    if (start == end || (start == first && first != text.begin())) return n;
    words[n] = TBLOCK::between(start, end);
    end = start;
  }
  return kMaxWords;
}

}  // namespace

bool TBLOCKURL::CheckUnsub(TBLOCK url, TBLOCK before, TBLOCK& found, TQXDICO& dico, TBLOCKVECT& words) {
  const TQKSECTION* const announcing = dico->sectionByName("UnsubWords");
  const TQKSECTION* const vetoing = dico->sectionByName("UnsubStopWords");
  found = {};
  words.empty();
  if (announcing || vetoing) {
    Words last;
    const uint32_t count = lastWords(before, last);
    // `last` has the nearest word first; this puts the n nearest back into reading order,
    // replacing what `words` held.
    const auto readLast = [&](uint32_t n) {
      words.empty();
      while (n) words.append(last[--n]);
    };
    std::array<WordMarks, kMaxWords> marks;
    std::transform(last.begin(), last.begin() + count, marks.begin(),
                   [](TBLOCK word) { return WordMarks(word); });
    // Goes back one word at a time and stops at the first hit, so the nearest phrase wins. With
    // "unsubscribe, click here: " the word "here" alone doesn't match "click+here", but the two
    // words from "click" on do.
    for (uint32_t i = 0; i < count && found.empty(); ++i) {
      if (!MayBeginKeywords(dico.index(), announcing, marks[i])) continue;
      readLast(i + 1);
      if (dico.findKeywords(announcing, words, {}, 1) > 0)
        found = TBLOCK::between(last[i].begin(), before.end());
    }
    // The veto looks at all the words, also those before the announcing phrase, and the caller
    // gets them all.
    readLast(count);
    const auto mayVeto = [&](const WordMarks& word) { return MayBeginKeywords(dico.index(), vetoing, word); };
    if (std::any_of(marks.begin(), marks.begin() + count, mayVeto) &&
        dico.findKeywords(vetoing, words, {}, kMaxWords) > 0) {
      // A veto also outweighs the URL, whose rule isn't asked any more.
      found = {};
      return false;
    }
    if (!found.empty()) return true;
  }
  return dico->matchSection(dico->sectionByName("UnsubRule"), url);
}

void UnsubLinks::add(TBLOCK url, TBLOCK before) {
  // Offsets, since appending may move the buffer and would leave views into it dangling.
  const size_t start = urls_.size();
  urls_.append(url.view());
  links_.push_back({start, urls_.size(), before});
}

void UnsubLinks::find(TQXDICO& dico, STRVECT& urls, TBLOCKVECT& texts) const {
  TBLOCKVECT words;
  for (const Link& link : links_) {
    const TBLOCK url = toBlock(std::string_view(urls_).substr(link.start, link.end - link.start));
    TBLOCK announcing;
    if (!TBLOCKURL::CheckUnsub(url, link.before, announcing, dico, words)) continue;
    STR text;
    TBLOCK::AppendBlockToStr(url, text);
    urls.append(std::move(text));
    // A link told by its URL alone has no such words, so `texts` may get fewer entries than `urls`
    // and the two can't be matched by index.
    if (!announcing.empty()) texts.append(announcing);
  }
}

void UnsubLinks::clear() {
  links_.clear();
  urls_.clear();
}
