/*
 * Splits text into words and tells addresses, URLs, paths, numbers and long Base64 runs from plain
 * words. CheckWordKind trims separators, tries the recognisers in a fixed order and moves the text
 * behind what it took. The two list builders call it until nothing is left or their list is full,
 * and in the first case append the parts of compound words. Positions found ahead of the cursor
 * stay in WordRuns, which holds as long as the cursor moves forward through the same text.
 */
#include "content/wordkind.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "content/url.h"
#include "core/compare.h"
#include "core/runs.h"
#include "core/strvect.h"
#include "core/words.h"
#include "regex/regex.h"

namespace {

constexpr uint32_t kShortestData = 1024;
constexpr uint32_t kLongestAddress = 320;  // user, "@" and host
constexpr uint32_t kHostTail = 32;         // tells a host's top-level domain
constexpr uint32_t kLongestPath = 32767;   // of Windows
constexpr uint32_t kLongestMergedWord = 50;
constexpr uint32_t kLongestMoneyLine = 8191;

TBLOCK startingRun(TBLOCK text, uint32_t classes) {
  return cutBefore(text, [=](uint8_t c) { return !(BitChars[c] & classes); });
}

TBLOCK withoutEndDots(TBLOCK text) {
  while (!text.empty() && text.back() == '.') --text.len;
  return text;
}

void moveRun(UrlRun& run, TBLOCK text) {
  if (run.end && text.ptr < run.end) return;
  const uint8_t *p = text.begin(), *behindDot = p;
  run = {p, p, p, p, p};
  for (; p != text.end() && BitChars[*p] & bitUrl; ++p) {
    if (*p == '.') {
      behindDot = p + 1;
      continue;
    }
    run.behindDot = behindDot;
    run.urlEnd = p + 1;
    if (*p == ':') run.behindColon = p + 1;
  }
  run.end = p;
}

void moveRun(PathRun& run, TBLOCK text) {
  if (run.end && text.ptr < run.end) return;
  const uint8_t* p = text.begin();
  run = {p, p, p, p};
  for (; p != text.end() && !(BitChars[*p] & bitWhiteSpace); ++p) {
    if (*p == '\\') run.behindBackslash = p + 1;
    if (*p == '.') run.behindEarlierDot = std::exchange(run.behindDot, p + 1);
  }
  run.end = p;
}

// Whether a URL without a scheme, which stands in a run, goes to a common top-level domain.
bool hasCommonTld(TBLOCK bareUrl, UrlRun& run) {
  // Later cursors within the same host would find the same end, so it is kept in the run. With the
  // cut to the last 32 bytes this keeps the cost of a long host small for each word in it.
  if (run.hostEnd <= bareUrl.ptr)
    run.hostEnd = std::find_if(bareUrl.begin(), bareUrl.end(),
                               [](uint8_t c) { return c == '/' || c == '?' || c == '#'; });
  const TBLOCK host = TBLOCK::between(bareUrl.ptr, run.hostEnd);
  TBLOCKURL url;
  url.parseUrl(host.from(host.len - std::min(host.len, kHostTail)), nullptr);
  return url.isCommonTld();
}

// Appends a word, and its address to `mails`.
class WordList {
 public:
  WordList(uint32_t limit, TBLOCKVECT& words, TBLOCKVECT* mails, const TBLOCKVECT* exclude,
           std::span<const TBLOCK> skipped = {})
      : limit_(limit), words_(words), mails_(mails), exclude_(exclude), skipped_(skipped) {}

  bool isFull() const { return words_.count() >= limit_; }
  void add(TBLOCK word, WordKind kind) {
    if (kind == wkMail && mails_ && !isExcluded(word)) mails_->addName(word, true);
    if (!isSkipped(word)) words_.append(word);
  }

 private:
  // Needs the words in the order of the text, as pieces that end at or before a word are dropped
  // for good. A partial overlap is enough to skip a word. Positions are compared as pointers, so
  // the pieces must lie in the same text.
  bool isSkipped(TBLOCK word) {
    while (!skipped_.empty() && skipped_.front().end() <= word.begin()) skipped_ = skipped_.subspan(1);
    return !skipped_.empty() && skipped_.front().begin() < word.end();
  }
  bool isExcluded(TBLOCK mail) {
    return exclude_ && excluded_.find(mail, syntax::fold, exclude_->count(),
                                      [&](uint32_t i) { return (*exclude_)[i]; }) >= 0;
  }

  const uint32_t limit_;
  TBLOCKVECT& words_;
  TBLOCKVECT* const mails_;
  const TBLOCKVECT* const exclude_;
  std::span<const TBLOCK> skipped_;
  UniqueIndex excluded_;
};

// Whether a text may hold a large amount of money: all have a thousand in them, apart, or more zeros.
bool mayHoldMoney(TBLOCK text) {
  const std::string_view bytes = text.view();
  // In "1.250.000" the zeros have a dot before them, and "100000" has five in a row; "10000" has
  // four and doesn't count. Testing `at` keeps the look back from leaving the text.
  for (size_t at = 0; (at = bytes.find("000", at)) != std::string_view::npos; ++at)
    if ((at && (bytes[at - 1] == '.' || bytes[at - 1] == ',')) || bytes.substr(at).starts_with("00000"))
      return true;
  return TBLOCK::BlockContainsStr(text, "hundred thousand");
}

// The forms in which large amounts of money are written, the alternatives of one pattern.
class MoneyForms {
 public:
  MoneyForms() {
    constexpr std::string_view anyCase = "(?i)";
    TBLOCK rest = toBlock(REGEXPOOL::_SUBST_MONEY_2).from(anyCase.size());
    while (!rest.empty()) {
      STR& pattern = patterns_.append(STR(anyCase) + "(");  // without a group some are matched in part
      pattern.add(TBLOCK::BlockBeforeChar(rest, '|', true));
      pattern += ")";
    }
    // Done when patterns_ no longer grows, so the blocks passed on point at strings that stay in
    // place. patterns_ is declared before forms_ and so outlives it.
    for (const STR& pattern : patterns_) forms_.emplace_back(pattern.block());
  }
  const std::vector<REGEX>& list() const { return forms_; }

 private:
  STRVECT patterns_;
  std::vector<REGEX> forms_;
};

// Writes a short mark over large amounts of money, whose digits differ from mail to mail. The first form that
// the rest of the line has anywhere comes next, so each is looked for only once in each place.
void replaceMoney(WBLOCK line) {
  constexpr std::string_view mark = " %%0%%";
  static const MoneyForms forms;
  REGEXDETAILS match;
  for (const REGEX& form : forms.list())
    while (form.matchWithDetails(line, match)) {
      // Overwriting an amount at its own length keeps other blocks into the text right: the nine
      // bytes of "1.250.000" become the six of the mark and three blanks, and an amount under six
      // bytes gets the start of the mark. The next form goes on behind the last match. A form must
      // not match empty text, or the loop wouldn't move on.
      const WBLOCK amount = line.at(match.get(0, line));
      const std::string_view written = mark.substr(0, amount.len);
      std::fill(std::ranges::copy(written, amount.begin()).out, amount.end(), ' ');
      line = WBLOCK::between(amount.end(), line.end());
    }
}

// What a line holds.
struct LineWords {
  std::array<uint32_t, wkData + 1> kinds{};
  uint32_t images = 0, contentIds = 0;

  // Without plain words the first kind found in this order gives the letter, so an image beside a
  // content id makes "E". Otherwise words and numbers are counted: three numbers and twelve words
  // are 15, hence "B". A line of nothing but data falls through to "0".
  char shape() const {
    if (!kinds[wkWord]) {
      if (kinds[wkNumber]) return 'N';
      if (kinds[wkUrl]) return 'U';
      if (contentIds) return 'E';
      if (images) return 'I';
      if (kinds[wkMail]) return 'M';
      if (kinds[wkFile]) return 'F';
    }
    const uint32_t n = kinds[wkWord] + kinds[wkNumber];
    return n <= 5 ? static_cast<char>('0' + n) : n < 10 ? 'A' : n < 20 ? 'B' : n < 30 ? 'C' : 'D';
  }
};

}  // namespace

bool CheckWordData(TBLOCK& text, TBLOCK& word) {
  if (text.len < kShortestData) return false;
  const auto endsData = [](uint8_t c) { return TBLOCK::Base64DecodeTable[c] == 0xFF; };
  if (std::ranges::any_of(text.first(kShortestData), endsData)) return false;
  word = cutBefore(text, endsData);
  return true;
}

// The text must hold one "@", two characters before it, and a host with a dot and a known ending behind it.
bool CheckWordMail(TBLOCK& text, TBLOCK& word, const HSTUFF* dico) {
  // One byte more than the longest address, so that a longer one shows up as 321 bytes and is
  // refused below, not cut to 320.
  TBLOCK rest = text.first(kLongestAddress + 1);
  const TBLOCK user = cutBefore(rest, [](uint8_t c) { return c == '@' || !(BitChars[c] & bitEmail); });
  if (user.len < 2 || rest.empty() || rest.front() != '@') return false;
  const TBLOCK behindAt = startingRun(rest.from(1), bitEmail);
  if (behindAt.find('@') >= 0) return false;
  const TBLOCK host = withoutEndDots(startingRun(behindAt, bitHost));
  if (host.empty() || host.front() == '-' || host.front() == '.') return false;
  const size_t dot = host.view().rfind('.');
  if (dot == std::string_view::npos || dot < 2) return false;
  if (dico && !dico->hashedFind("Tld", host.from(static_cast<uint32_t>(dot) + 1))) return false;
  const TBLOCK address = TBLOCK::between(text.begin(), host.end());
  if (address.len > kLongestAddress) return false;
  word = address;
  text.advance(word.len);
  return true;
}

bool CheckWordNumber(TBLOCK& text, TBLOCK& word) {
  const auto digitAt = [&](uint32_t i) { return i < text.len && BitChars[text[i]] & bitDigit; };
  if (text.empty()) return false;
  uint32_t n = 1;
  if (!(BitChars[text.front()] & bitCurrency && digitAt(1))) {
    const uint32_t first = BitChars[text.front()] & bitSign ? 1 : 0;
    if (!digitAt(first)) return false;
    n = first + startingRun(text.from(first), bitDigit | bitNumSep).len;
    // A single digit with letters attached, as in "1st", is no number, but "7%" gives 7. n counts
    // the sign, so "-3" passes whatever follows.
    if (n == 1 && text.len > 1 && text[1] != '%' && !(BitChars[text[1]] & (bitWordSep | bitCurrency)))
      return false;
  }
  word = text.first(n);
  text.advance(n);
  return true;
}

bool CheckWordFile(TBLOCK& text, TBLOCK& word, PathRun& run) {
  if (text.len < 5) return false;
  const TBLOCK rest = text.leftTrimmed();
  if (rest.len < 2 || !(BitChars[rest[0]] & bitAlpha) || rest[1] != ':') return false;
  moveRun(run, rest);
  const TBLOCK path = TBLOCK::between(rest.ptr, run.end);
  if (path.len > kLongestPath) return false;
  // Marks at or before the cursor belong to words already read. With no backslash ahead there must
  // be exactly one dot: "D:report.doc" is a file, "C:a.b.c" isn't.
  const bool hasOneDot = run.behindDot > rest.ptr && run.behindEarlierDot <= rest.ptr;
  if (run.behindBackslash <= rest.ptr && !hasOneDot) return false;
  word = path;
  text = TBLOCK::between(path.end(), text.end());
  return true;
}

// Without a scheme only "www." or a common ending tell a host from other words with dots.
bool CheckWordUrl(TBLOCK& text, TBLOCK& word, UrlRun& run) {
  moveRun(run, text);
  if (run.behindDot <= text.ptr) return false;
  const TBLOCK candidate = TBLOCK::between(text.ptr, run.urlEnd);
  TBLOCK rest = candidate;
  if (TBLOCKURL::ParseBlockUrlProtocol(rest) == upNone) {
    if (run.behindColon > text.ptr) return false;
    if (!syntax::beginsWith(candidate, "www.") && !hasCommonTld(rest, run)) return false;
  }
  word = candidate;
  text = TBLOCK::between(run.end, text.end());
  return true;
}

WordKind CheckWordKind(TBLOCK& text, TBLOCK& word, const HSTUFF* dico, WordRuns& runs) {
  const auto isSeparator = [](uint8_t c) { return (BitChars[c] & bitWordSep) != 0; };
  const uint8_t *first = text.begin(), *end = text.end();
  while (first != end && isSeparator(end[-1])) --end;
  while (first != end && isSeparator(*first)) ++first;
  text = TBLOCK::between(first, end);
  if (first == end) return wkNone;

  // Most words are letters up to a blank, which nothing else is but data.
  const uint8_t* last = first;
  while (last != end && BitChars[*last] & bitAlpha) ++last;
  const TBLOCK letters = TBLOCK::between(first, last);
  if (!letters.empty() && (last == end || BitChars[*last] & bitWhiteSpace) && letters.len < kShortestData) {
    word = letters;
    text = TBLOCK::between(last + (last != end), end);
    return wkWord;
  }
  if (CheckWordData(text, word)) return wkData;
  if (CheckWordMail(text, word, dico)) return wkMail;
  if (CheckWordNumber(text, word)) return wkNumber;
  if (CheckWordFile(text, word, runs.path)) return wkFile;
  if (CheckWordUrl(text, word, runs.url)) {
    constexpr char mailto[] = "mailto:";
    if (!syntax::beginsWith(word, mailto)) return wkUrl;
    word.advance(sizeof mailto - 1);
    return wkMail;
  }
  word = cutBefore(text, isSeparator);
  text.advance(1);
  return wkWord;
}

void ParseMergedWords(TBLOCKVECT& words, uint32_t minLower) {
  const uint32_t given = words.count();
  for (uint32_t i = 0; i < given; ++i) {
    // A copy, as append may move the array; `given` keeps the loop off the parts it adds.
    const TBLOCK word = words.begin()[i];
    if (word.len > kLongestMergedWord || !word.from(minLower).any(bitUpper) || word.find('.') > 0) continue;
    const uint8_t* part = word.begin();
    uint32_t lower = 0;
    for (const uint8_t& c : word) {
      if (BitChars[c] & bitLower) {
        ++lower;
        continue;
      }
      // In "BuyNowCheap" two small letters precede the N, so the separator and "Buy" are appended,
      // at the C "Now", and behind the loop "Cheap". In "USAToday" no small letter precedes a
      // capital, so nothing is cut.
      if (BitChars[c] & bitUpper && lower >= minLower) {
        if (part == word.begin()) words.append(TBLOCKVECT::sepBlock);
        words.append(TBLOCK::between(part, &c));
        part = &c;
      }
      lower = 0;
    }
    if (part != word.begin()) words.append(TBLOCK::between(part, word.end()));
  }
}

void ParseBlockWords(TBLOCK& text, TBLOCKVECT& words, TBLOCKVECT* mails, const TBLOCKVECT* exclude,
                     const HSTUFF* dico) {
  WordList list(wordLimit, words, mails, exclude);
  WordRuns runs;
  while (!list.isFull()) {
    TBLOCK word;
    const WordKind kind = CheckWordKind(text, word, dico, runs);
    if (kind == wkNone) break;
    list.add(word, kind);
  }
  // Goes over the whole vector, including words it held before the call. The parts aren't held to
  // the limit, but a list that is already full gets none.
  if (!list.isFull()) ParseMergedWords(words, 1);
}

void ParseLinesWords(WBLOCK text, const TBLOCKVECT& lines, TBLOCKVECT& words, STR& shape, TBLOCKVECT* mails,
                     const TBLOCKVECT* exclude, const HSTUFF* dico, std::span<const TBLOCK> skipped) {
  WordList list(textWordLimit, words, mails, exclude, skipped);
  shape.clear();
  const bool mayHold = mayHoldMoney(text);  // most don't, which spares a look at each line
  for (TBLOCK line : lines) {
    if (list.isFull()) break;
    // The lines must be pieces of `text`, since the mark is written there, before the line is
    // split. Longer lines are left alone, which bounds the cost of the patterns.
    if (mayHold && line.len <= kLongestMoneyLine && mayHoldMoney(line)) replaceMoney(text.at(line));
    LineWords found;
    WordRuns runs;
    while (!list.isFull()) {
      TBLOCK word;
      const WordKind kind = CheckWordKind(line, word, dico, runs);
      if (kind == wkNone) break;
      if (syntax::isSame(word, "%IMG%")) {
        ++found.images;
      } else if (syntax::isSame(word, "%CID%")) {
        ++found.contentIds;
      } else {
        list.add(word, kind);
        ++found.kinds[kind];
      }
    }
    // If the list fills up within a line, that line still gets its character but later ones don't,
    // so shape can be shorter than lines.
    shape += found.shape();
  }
  if (list.isFull()) return;
  // Comes first, so that ParseMergedWords goes over the parts it appends as well.
  ParseDashWords(words, 0);
  ParseMergedWords(words, 1);
}
