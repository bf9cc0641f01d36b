/*
 * Cuts, trims and measures text through views, mostly by returning a narrower view of the caller's
 * bytes. Functions that take `rest` by reference move it past what they return, so a caller can
 * loop until it is empty. BlockClearSpace and BlockSort write into the viewed buffer, while
 * GetBlockWordList and AppendBlockToStr add to a container passed in. The quote test in isQuoted
 * is shared by unquoted, BlockToken and BlockUnquote.
 */
#include "core/tblock.h"

#include <algorithm>
#include <bitset>

#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"
#include "core/str.h"
#include "core/tblockvect.h"
#include "core/wblock.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace {

bool isQuoted(TBLOCK b) {
  // The length test keeps a lone quote from serving as both ends of a pair.
  return !b.empty() && b.len >= 2 && b.front() == b.back() && (b.front() == '"' || b.front() == '\'');
}

}  // namespace

TBLOCK TBLOCK::unquoted() const {
  return isQuoted(*this) ? TBLOCK{len - 2, ptr + 1} : *this;
}

uint32_t TBLOCK::count(uint8_t c) const {
  const uint8_t *p = begin(), *const stop = end();
  uint32_t count = 0;
#ifdef __SSE2__
  const __m128i wanted = _mm_set1_epi8(static_cast<char>(c)), one = _mm_set1_epi8(1),
                zero = _mm_setzero_si128();
  __m128i sums = zero;  // of both halves
  for (; stop - p >= 16; p += 16) {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(p));
    // A match is 0xFF, masked to 1; the sum of absolute differences from zero then adds up eight
    // such bytes into each half, so no byte counter can overflow.
    sums = _mm_add_epi32(sums, _mm_sad_epu8(_mm_and_si128(_mm_cmpeq_epi8(bytes, wanted), one), zero));
  }
  count = static_cast<uint32_t>(_mm_cvtsi128_si32(sums) + _mm_cvtsi128_si32(_mm_srli_si128(sums, 8)));
#endif
  // Counts the last 0 to 15 bytes, or the whole text without SSE2.
  return count + static_cast<uint32_t>(std::count(p, stop, c));
}

int64_t TBLOCK::findUnquoted(uint8_t c) const {
  int64_t found = find(c);
  // In `"a;b";c` the first semicolon is at 2, but a quote opens at 0 and closes at 4. The search
  // resumes at 5, finds the semicolon there and no quote before it, and returns 5. A quote that
  // never closes hides everything behind it.
  for (uint32_t start = 0; found >= 0;) {
    const int64_t open = first(static_cast<uint32_t>(found)).find('"', start);
    if (open < 0) return found;
    const int64_t close = find('"', static_cast<uint32_t>(open) + 1);
    if (close < 0) return -1;
    start = static_cast<uint32_t>(close) + 1;
    if (found < start) found = find(c, start);
  }
  return -1;
}

TBLOCK TBLOCK::BlockNextLine(TBLOCK& rest) {
  const int64_t lf = rest.find('\n');
  if (lf < 0) {
    const TBLOCK line = rest.empty() ? TBLOCK{0, rest.ptr} : rest;
    rest.advance(line.len);
    return line;
  }
  TBLOCK line = rest.first(static_cast<uint32_t>(lf));
  rest.advance(line.len + 1);
  // Drops one CR only: "a\r\r\n" gives "a\r".
  if (!line.empty() && line.back() == '\r') --line.len;
  return line;
}

TBLOCK TBLOCK::BlockBeforeChar(TBLOCK& rest, char c, bool trim, bool keep) {
  TBLOCK before = rest;
  const int64_t at = rest.find(static_cast<uint8_t>(c));
  if (at < 0) {
    rest = {};
  } else {
    before.len = static_cast<uint32_t>(at);
    // !keep adds 1 to step over the separator.
    rest.advance(before.len + !keep);
  }
  if (trim) {
    before = before.trimmed();
    rest = rest.trimmed();
  }
  return before;
}

TBLOCK TBLOCK::BlockBeforeUnquotedChar(TBLOCK& rest, char c) {
  const int64_t at = rest.findUnquoted(static_cast<uint8_t>(c));
  const TBLOCK before = at < 0 ? rest : rest.first(static_cast<uint32_t>(at));
  rest = at < 0 ? TBLOCK{} : rest.from(before.len + 1).trimmed();
  return before.trimmed();
}

bool TBLOCK::BlockBeforeSetOfChars(TBLOCK& rest, TBLOCK& before, const char* set, bool trim) {
  const ByteSet members(set);
  const uint8_t* stop = std::find_if(rest.begin(), rest.end(), [&](uint8_t c) { return members.has(c); });
  const bool found = stop != rest.end();
  before = {static_cast<uint32_t>(stop - rest.begin()), rest.ptr};
  // rest stops on the member found. The caller must step over it, or the next call with this set
  // returns an empty `before`.
  rest.advance(before.len);
  if (trim) before = before.trimmed();
  return found;
}

TBLOCK TBLOCK::BlockNextToken(TBLOCK b, char open, char close, bool escape, bool nest) {
  const auto opening = static_cast<uint8_t>(open), closing = static_cast<uint8_t>(close);
  if (b.empty() || b.front() != opening) return b;
  // In "(a(b)c)d" with nest, depth goes 1, 2, 1 and reaches 0 at index 6, which gives the five
  // bytes "a(b)c". Nesting needs two different brackets, because the opening test comes first and
  // would count an equal closing byte as one more level.
  uint32_t depth = 1;
  for (uint32_t i = 1; i < b.len; ++i) {
    if (escape && b[i - 1] == '\\') continue;
    if (nest && b[i] == opening) {
      ++depth;
    } else if (b[i] == closing && --depth == 0) {
      return {i - 1, b.ptr + 1};
    }
  }
  // Without a closing byte the token is everything after the opening one.
  return b.from(1);
}

bool TBLOCK::BlockToken(TBLOCK& b, const char* name, uint8_t sep, bool* quoted) {
  if (quoted) *quoted = false;
  TBLOCK t = b.leftTrimmed();
  if (t.empty() || !name) return false;
  const TBLOCK wanted = toBlock(name);
  if (!syntax::equal(t.first(wanted.len), wanted)) return false;
  t = t.from(wanted.len).leftTrimmed();
  // For "charset", the text "charsetx=1" passes the prefix test and fails here on the x. b is not
  // written before this point, so a failure leaves it unchanged.
  if (t.empty() || t.front() != sep) return false;
  b = t.from(1).trimmed();
  if (isQuoted(b)) {
    BlockUnquote(b);
    if (quoted) *quoted = true;
  }
  return true;
}

bool TBLOCK::BlockLeftTrimChars(TBLOCK& b, const char* set) {
  const ByteSet members(set);
  const TBLOCK old = b;
  while (!b.empty() && members.has(b.front())) b.advance(1);
  return b.len != old.len;
}

bool TBLOCK::BlockRightTrimChars(TBLOCK& b, const char* set) {
  const ByteSet members(set);
  const TBLOCK old = b;
  while (!b.empty() && members.has(b.back())) --b.len;
  return b.len != old.len;
}

bool TBLOCK::BlockTrimChars(TBLOCK& b, const char* set) {
  const bool left = BlockLeftTrimChars(b, set);
  // The right trim stands before the || so that it runs even when the left one removed something.
  return BlockRightTrimChars(b, set) || left;
}

bool TBLOCK::BlockUnquote(TBLOCK& b) {
  if (b.empty()) return false;
  bool removed = false;
  // White space goes even when there is no pair to remove and the result is false.
  for (b = b.trimmed(); isQuoted(b); b = b.unquoted().trimmed()) removed = true;
  return removed;
}

TBLOCK TBLOCK::BlockClearSpace(WBLOCK b, bool lineEndsAsSpace) {
  if (b.empty()) return b;
  uint8_t* out = b.ptr;
  // Starting as true drops leading blanks; a trailing run still leaves one. At most one byte is
  // written for each byte read, so out never overtakes the reading.
  bool spaced = true;
  for (const uint8_t c : b) {
    const bool lineEnd = c == '\r' || c == '\n';
    if (lineEnd && !lineEndsAsSpace) continue;
    const bool space = lineEnd || c == ' ' || c == '\t';
    if (!space) {
      *out++ = c;
    } else if (!spaced) {
      *out++ = ' ';
    }
    spaced = space;
  }
  return {static_cast<uint32_t>(out - b.ptr), b.ptr};
}

int32_t TBLOCK::BlockToInt(TBLOCK b, int32_t def) {
  if (b.empty()) return def;
  const bool negative = b.front() == '-';
  if (negative || b.front() == '+') b.advance(1);
  if (b.empty() || !(BitChars[b.front()] & bitDigit)) return def;
  // Unsigned, because overflow must wrap: 4294967299 gives 3. Signed overflow would be undefined.
  uint32_t value = 0;
  for (const uint8_t c : b) {
    if (!(BitChars[c] & bitDigit)) break;
    value = value * 10 + (c - '0');
  }
  return static_cast<int32_t>(negative ? 0 - value : value);
}

uint32_t TBLOCK::BlockCountChars(TBLOCK b) {
  std::bitset<256> seen;
  for (const uint8_t c : b) seen.set(c);
  return static_cast<uint32_t>(seen.count());
}

void TBLOCK::BlockSort(WBLOCK b) {
  constexpr uint32_t longest = 8191;
  if (b.empty() || b.len > longest) return;
  // A count is at most 8,191, so 16 bits hold it. Equal bytes can't be told apart, so writing each
  // value as often as it occurred sorts the text.
  uint16_t counts[256] = {};
  for (const uint8_t c : b) ++counts[c];
  uint8_t* out = b.ptr;
  for (int c = 0; c < 256; ++c) out = std::fill_n(out, counts[c], static_cast<uint8_t>(c));
}

void TBLOCK::GetBlockWordList(TBLOCK text, TBLOCKVECT& words, uint32_t sepMask, uint32_t max) {
  while (words.count() < max) {
    const TBLOCK word = nextWord(text, sepMask);
    if (word.empty()) break;
    words.append(word);
  }
}

void TBLOCK::AppendBlockToStr(TBLOCK b, STR& s) {
  if (!b.empty() && b.back() == 0) --b.len;
  // The replacement starts here, so NULs that s held before stay.
  const auto old = static_cast<std::ptrdiff_t>(s.size());
  s.add(b);
  std::replace(s.begin() + old, s.end(), '\0', '\xA7');
}
