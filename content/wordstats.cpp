/*
 * Counts traits of words and bytes, and rewrites punctuation that imitates letters. Callers hand
 * in a word list, and the two counts of repeated letters stop at its separator block, while the
 * count of prices goes through the entire list. The byte counts and the rewriting work on raw
 * blocks instead. No state outlives a call, and the rewriting is done in place without changing
 * the length of the text.
 */
#include "content/wordstats.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <span>
#include <string_view>

#include "core/byteset.h"
#include "core/runs.h"
#include "core/wblock.h"

using namespace std::literals;

namespace {

// Stand for letters that the internal form can't hold.
constexpr ByteSet kMarkers("?\x81\x8D\x8F\x90\x9D"sv);

// The words themselves, without the parts that were cut from them.
std::span<const TBLOCK> wholeWords(const TBLOCKVECT& words) {
  // The separator is found by its pointer, so a word with the same text doesn't end the span.
  // Without a separator the span covers the whole list.
  return {words.begin(), std::ranges::find(words, TBLOCKVECT::sepBlock.ptr, &TBLOCK::ptr)};
}

bool isDigest(TBLOCK word) {
  return word.len > 8 && word.from(word.len - 8).all(bitHexa);
}

// Bytes of a word in long runs of one letter. A last run is no padding, and "www" and "xxx" are words.
uint32_t repeatedLetters(TBLOCK word, int minRun) {
  uint32_t sum = 0;
  for (const uint8_t* p = word.begin(); p != word.end();) {
    const uint8_t* const run = p;
    p = std::find_if(p, word.end(), [=](uint8_t c) { return c != *run; });
    // The run must end before the word does: "heyyyyyy!!" yields 6 for its y's, "helloooo" yields
    // 0.
    if (BitChars[*run] & bitLower && *run != 'w' && *run != 'x' && p - run >= minRun && p != word.end())
      sum += static_cast<uint32_t>(p - run);
  }
  return sum;
}

// Punctuation that looks like letters, and what is written over it.
struct ForgedLetter {
  std::string_view shape, letter;
  bool isWide = false;  // counts only before the end, a dot, a blank, a capital or a digit
};
// The first match wins, so the shape for W must stay ahead of the one for V, which is its
// beginning. Each replacement is as long as its shape, filled up with \xAF, because it is copied
// over the shape in place.
constexpr ForgedLetter kForgedLetters[] = {
    // "D" is written in digits, since it would count to those before it.
    {":D", "\xAF\x44"}, {";D", "\xAF\x44"},         {"\\/\\/", "W\xAF\xAF\xAF"}, {"\\/", "V\xAF"},
    {"<>", "X\xAF"},    {"|-|", "H\xAF\xAF", true}, {"|_", "L\xAF", true},       {"|\\|", "N\xAF\xAF", true},
};

const ForgedLetter* findForgedLetter(TBLOCK text) {
  for (const ForgedLetter& forged : kForgedLetters) {
    if (!text.view().starts_with(forged.shape)) continue;
    // At the end of the text `next` is empty and passes the test, so a wide shape counts there
    // too.
    const TBLOCK next = text.from(static_cast<uint32_t>(forged.shape.size())).first(1);
    if (!forged.isWide || next.all(bitDot | bitWhiteSpace | bitUpper | bitDigit)) return &forged;
  }
  return nullptr;
}

}  // namespace

int PriceCount(const TBLOCKVECT& words) {
  // A lone "$" counts, as no byte behind it fails the test; "$1.5" doesn't, because of its dot.
  return static_cast<int>(std::ranges::count_if(
      words, [](TBLOCK word) { return !word.empty() && word.front() == '$' && word.from(1).all(bitDigit); }));
}

int MultiLowersWordCount(const TBLOCKVECT& words, int minRun) {
  return static_cast<int>(std::ranges::count_if(wholeWords(words), [=](TBLOCK word) {
    if (word.len > 30 || isDigest(word)) return false;
    const uint32_t repeated = repeatedLetters(word, minRun), others = word.len - repeated;
    // With minRun 3, "aaabbbxyz" has 6 repeated and 3 other bytes and counts. "aaab" leaves 1
    // other and "aaabcdefghi" leaves 8, so neither does.
    return repeated && others >= 2 && others <= 7;
  }));
}

bool SameLetterCount(const TBLOCKVECT& words, int minDistinct, uint32_t minLen) {
  // One bit for each byte value, so that "aaaa" and "aaaaa" count as one letter, but "AAAA" as
  // another.
  std::bitset<256> letters;
  for (const TBLOCK word : wholeWords(words))
    if (!word.empty() && word.len >= minLen && BitChars[word.front()] & bitLetter &&
        static_cast<uint32_t>(std::ranges::count(word, word.front())) == word.len)
      letters.set(word.front());
  return static_cast<int>(letters.count()) >= minDistinct;
}

char GetCountChar(uint32_t n) {
  constexpr auto letters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"sv;
  return letters[std::min<size_t>(n, letters.size() - 1)];
}

void GetBlockCharAdn(TBLOCK block, STR& counts, STR& presence) {
  std::array<uint32_t, 256> found{};
  for (const uint8_t c : block) ++found[c];
  counts.resize(found.size());
  presence.resize(found.size());
  // Both strings see the count cut to 16 bits: a byte that occurs 65536 times gets '0' in each.
  std::ranges::transform(found, counts.begin(),
                         [](uint32_t n) { return GetCountChar(static_cast<uint16_t>(n)); });
  std::ranges::transform(found, presence.begin(),
                         [](uint32_t n) { return static_cast<uint16_t>(n) ? 'x' : '0'; });
}

void CheckForgedChars(WBLOCK text) {
  constexpr auto isLetter = [](uint8_t c) { return (BitChars[c] & bitAlpha) != 0; };
  // Holds '!' and the first byte of each shape in kForgedLetters. A shape that begins with another
  // byte would never be looked up.
  constexpr auto marks = chartab::classes<uint8_t>({{1, {'!', ':', ';', '\\', '<', '|'}}});
  uint8_t* const end = text.end();
  // Just behind the last replacement, where a '!' stays as it is: ":D!a" becomes \xAF, then "D!a",
  // though D is a letter. Starting at the beginning of the text, it also keeps p[-1] from reading
  // before the first byte.
  const uint8_t* behindForged = text.begin();
  for (uint8_t* p = text.begin(); (p = std::find_if(p, end, [&](uint8_t c) { return marks[c]; })) != end;) {
    if (*p == '!') {
      if (p != behindForged && p + 1 != end && isLetter(p[-1]) && isLetter(p[1])) *p = '|';
      ++p;
    } else if (const ForgedLetter* const forged = findForgedLetter(TBLOCK::between(p, end))) {
      std::ranges::copy(forged->letter, p);
      behindForged = p += forged->shape.size();
    } else {
      ++p;
    }
  }
}

uint32_t CountHiddenWords(TBLOCK text) {
  uint32_t count = 0;
  for (TBLOCK word; !(word = nextWord(text, bitWhiteSpace | bitComma | bitDot)).empty();)
    count += word.len > 1 &&
             std::ranges::all_of(word, [](uint8_t c) { return BitChars[c] & bitLetter || kMarkers.has(c); });
  return count;
}
