// Case- and accent-blind comparison and search.
#include "core/compare.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "core/byteset.h"
#include "core/purse.h"
#include "core/tblock.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace {

constexpr auto& fold = TBLOCK::LowerConvTable;

bool isHexDigit(uint8_t c) {
  return BitChars[c] & bitHexa;
}

// Finds, without a table look-up, the bytes that may fold to a given byte: an ASCII byte c can only when
// (c | ignored) == value, a byte from 0x80 up only when `high` is set.
struct Probe {
  uint8_t ignored = 0, value = 0, high = 0;
};

constexpr std::array<Probe, 256> makeProbes(const CharTable<uint8_t>& fold) {
  std::array<Probe, 256> probes{};
  std::array<bool, 256> seen{};
  for (int c = 0; c < 128; ++c) {
    Probe& probe = probes[fold[c]];
    if (seen[fold[c]]) probe.ignored = static_cast<uint8_t>(probe.ignored | (probe.value ^ c));
    probe.value = static_cast<uint8_t>(c | probe.ignored);
    seen[fold[c]] = true;
  }
  for (int c = 128; c < 256; ++c) probes[fold[c]].high = 0x80;
  return probes;
}

#ifdef __SSE2__
// For 16 bytes from p, a bit for each that the probe lets through.
class Probe16 {
 public:
  explicit Probe16(Probe probe)
      : ignored_(_mm_set1_epi8(static_cast<char>(probe.ignored))),
        value_(_mm_set1_epi8(static_cast<char>(probe.value))),
        high_(_mm_set1_epi8(static_cast<char>(probe.high))) {}
  __m128i operator()(const uint8_t* p) const {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(p));
    return _mm_or_si128(_mm_cmpeq_epi8(_mm_or_si128(bytes, ignored_), value_), _mm_and_si128(bytes, high_));
  }

 private:
  __m128i ignored_, value_, high_;
};
#endif

// The search under one fold.
template <const CharTable<uint8_t>& fold>
class Search {
 public:
  static int64_t find(TBLOCK b, TBLOCK needle) {
    if (b.empty() || needle.empty() || needle.len > b.len) return -1;
    uint64_t work = 0;
    const int64_t found = search(b, needle, work);
    Purse::payForSearch((found < 0 ? b.len : static_cast<uint32_t>(found)) + 4 * work);
    return found;
  }

 private:
  static constexpr std::array<Probe, 256> probes = makeProbes(fold);

  // `work` grows by the bytes that were equal in vain.
  static int64_t search(TBLOCK b, TBLOCK needle, uint64_t& work) {
    const uint32_t n = needle.len, starts = b.len - n + 1;
    const uint8_t first = fold[needle.front()], last = fold[needle.back()];
    uint32_t i = 0;
#ifdef __SSE2__
    const Probe16 probeFirst(probes[first]), probeLast(probes[last]);
    for (; starts >= 16 && i < starts; i += 16) {
      i = std::min(i, starts - 16);  // the last places are looked at together with some before them
      auto hits = static_cast<uint32_t>(
          _mm_movemask_epi8(_mm_and_si128(probeFirst(b.ptr + i), probeLast(b.ptr + i + n - 1))));
      for (; hits; hits &= hits - 1) {
        const uint32_t at = i + static_cast<uint32_t>(std::countr_zero(hits));
        const uint32_t common = commonLength(b.ptr + at, needle.ptr, n);
        if (common == n) return at;
        work += common;
      }
      if (work > 4096 + uint64_t{i} * 4) return findLinear(b, needle, i);
    }
#endif
    for (; i < starts; ++i) {
      if (fold[b[i]] != first || fold[b[i + n - 1]] != last) continue;
      const uint32_t common = commonLength(b.ptr + i, needle.ptr, n);
      if (common == n) return i;
      work += common;
      if (work > 4096 + uint64_t{i} * 4) return findLinear(b, needle, i);
    }
    return -1;
  }

  // How many of the first n bytes are equal.
  static uint32_t commonLength(const uint8_t* a, const uint8_t* b, uint32_t n) {
    uint32_t i = 0;
    while (i < n && fold[a[i]] == fold[b[i]]) ++i;
    return i;
  }

  // Knuth, Morris and Pratt: linear whatever the texts hold, but slower than the search by first and last
  // byte.
  static int64_t findLinear(TBLOCK b, TBLOCK needle, uint32_t start) {
    Purse::payForSearch(2 * (uint64_t{b.len} - start) + 4 * uint64_t{needle.len});
    std::vector<uint32_t> borders(needle.len);
    for (uint32_t i = 1, k = 0; i < needle.len; ++i) {
      while (k && fold[needle[i]] != fold[needle[k]]) k = borders[k - 1];
      if (fold[needle[i]] == fold[needle[k]]) ++k;
      borders[i] = k;
    }
    for (uint32_t i = start, k = 0; i < b.len; ++i) {
      while (k && fold[b[i]] != fold[needle[k]]) k = borders[k - 1];
      if (fold[b[i]] == fold[needle[k]]) ++k;
      if (k == needle.len) return int64_t{i} + 1 - k;
    }
    return -1;
  }
};

// The next place from `at` on that holds a letter; the text's length when none does. One that is near is found
// without the start of a search, so that texts that are full of it cost no more than others.
uint32_t findLetter(TBLOCK b, uint32_t at, uint8_t letter) {
  constexpr uint32_t kNear = 16;
  const uint32_t near = at + std::min(kNear, b.len - at);
  for (; at < near; ++at)
    if (fold[b[at]] == fold[letter]) return at;
  const int64_t found = TBLOCK::FindFolded(b.from(at), {1, &letter});
  return found < 0 ? b.len : at + static_cast<uint32_t>(found);
}

// The letters of needle written at one distance from each other, filler bytes between. One filler may stand
// in a letter's place; the letters from there on then follow one place later.
bool containsSpread(TBLOCK b, TBLOCK needle) {
  constexpr uint32_t maxDistance = 149;
  if (needle.len < 2) return false;
  uint32_t second = 0;  // the first place of the second letter behind the start

  const auto matches = [&](uint64_t start, uint32_t shift) {
    if (start + needle.len > b.len) return false;
    if (second <= start) second = findLetter(b, static_cast<uint32_t>(start + 1), needle[1]);
    const uint64_t distance = second - start;
    if (distance < 2 || distance > maxDistance || start + needle.len + distance > b.len) return false;
    for (uint32_t i = 1; i < needle.len; ++i) {
      uint64_t at = start + (i + shift) * distance;
      if (at >= b.len) return false;
      if (fold[b[static_cast<uint32_t>(at)]] == fold[needle[i]]) continue;
      if (shift || isHexDigit(b[static_cast<uint32_t>(at)])) return false;
      shift = 1;
      at += distance;
      if (at >= b.len || fold[b[static_cast<uint32_t>(at)]] != fold[needle[i]]) return false;
    }
    return true;
  };

  for (uint32_t at = 0; (at = findLetter(b, at, needle[0])) < b.len; ++at) {
    const bool fillerBefore = at > 0 && !isHexDigit(b[at - 1]) && fold[b[at - 1]] != fold[needle[0]];
    if ((fillerBefore && matches(at - 1, 1)) || matches(at, 0)) return true;
  }
  return false;
}

// Hexadecimal digits with up to 19 bytes of junk behind each.
bool containsBrokenHex(TBLOCK b, TBLOCK needle) {
  constexpr uint32_t maxRun = 20;
  const auto matches = [&](uint32_t start) {
    uint64_t skipped = 0;
    for (uint32_t i = 0; i < needle.len; ++i) {
      const uint64_t at = start + i + skipped;
      const uint64_t end = start + needle.len + skipped;
      if (end + 1 > b.len || fold[b.ptr[at]] != fold[needle[i]]) return false;
      uint32_t run = 1;
      while (run < maxRun && !isHexDigit(b.ptr[at + run]))
        if (end + ++run > b.len) return false;
      skipped += run - 1;
    }
    return skipped > 0;
  };
  for (uint32_t at = 0; (at = findLetter(b, at, needle[0])) < b.len; ++at)
    if (matches(at)) return true;
  return false;
}

// The letters of a text; all other bytes and those of `ignore` are passed over.
class Letters {
 public:
  Letters(TBLOCK text, const ByteSet& ignore) : rest_(text), ignore_(ignore) {}
  // Moves to the next letter; false at the end.
  bool skip() {
    for (; !rest_.empty(); rest_.advance(1)) {
      const bool ignored = ignore_.has(rest_.front());
      if (!ignored && BitChars[rest_.front()] & bitAlpha) return true;
      skippedIgnored_ |= ignored;
    }
    return false;
  }
  uint8_t front() const { return rest_.front(); }
  void next() { rest_.advance(1); }
  TBLOCK rest() const { return rest_; }
  bool skippedIgnored() const { return skippedIgnored_; }

 private:
  TBLOCK rest_;
  const ByteSet& ignore_;
  bool skippedIgnored_ = false;
};

// Patterns are written in folded form.
bool matchesLetter(uint8_t c, uint8_t pattern) {
  return c == pattern || fold[c] == pattern;
}

bool beginsWithLetters(TBLOCK text, TBLOCK pattern, const ByteSet& ignore) {
  if (pattern.empty()) return false;
  if (text.empty()) return true;
  Letters a(text, ignore), b(pattern, ignore);
  for (;;) {
    const bool more = a.skip();
    if (!b.skip()) return a.skippedIgnored();
    if (!more || !matchesLetter(a.front(), b.front())) return false;
    a.next();
    b.next();
    if (b.rest().empty()) return a.skippedIgnored();
  }
}

template <const CharTable<uint8_t>& letters>
bool matchStars(TBLOCK text, TBLOCK pattern) {
  if (pattern.empty()) return false;
  if (pattern.len == 1 && pattern.front() == '*') return true;
  if (text.empty()) return false;
  const bool anyStart = pattern.front() == '*', anyEnd = pattern.back() == '*';
  const TBLOCK part{pattern.len - anyStart - anyEnd, pattern.ptr + anyStart};
  if (anyStart && anyEnd) return Search<letters>::find(text, part) >= 0;
  if (part.len > text.len) return false;
  if (anyStart) return TBLOCK::EqualFolded(text.from(text.len - part.len), part, letters);
  return TBLOCK::EqualFolded(anyEnd ? text.first(part.len) : text, part, letters);
}

template <const CharTable<uint8_t>& letters>
bool matchOneStar(TBLOCK text, TBLOCK pattern) {
  text = text.trimmed();
  pattern = pattern.trimmed();
  const bool beginsAlike =
      !text.empty() && !pattern.empty() && letters[text.front()] == letters[pattern.front()];
  if (!beginsAlike && !pattern.empty() && pattern.front() != '*') return false;
  if (pattern.equals(toBlock("*")) || pattern.equals(toBlock("**"))) return true;
  if (pattern.empty() || text.empty()) return pattern.empty() && text.empty();
  const int64_t star = pattern.find('*');
  if (star < 0) return TBLOCK::EqualFolded(text, pattern, letters);
  const TBLOCK before = pattern.first(static_cast<uint32_t>(star));
  const TBLOCK after = pattern.from(before.len + 1);
  if (before.empty() && after.find('*') == int64_t{after.len} - 1)
    return Search<letters>::find(text, after.first(after.len - 1)) >= 0;
  return text.len >= before.len && text.len >= after.len &&
         TBLOCK::EqualFolded(text.first(before.len), before, letters) &&
         TBLOCK::EqualFolded(text.from(text.len - after.len), after, letters);
}

}  // namespace

bool TBLOCK::EqualFoldedBytes(const uint8_t* a, const uint8_t* b, size_t n, const CharTable<uint8_t>& table) {
  constexpr size_t kLong = 24;
  size_t same = 0;
  if (n >= kLong)  // of which mostly all is the same
    while (n - same >= 8 && std::memcmp(a + same, b + same, 8) == 0) same += 8;
  return std::equal(a + same, a + n, b + same,
                    [&](uint8_t x, uint8_t y) { return x == y || table[x] == table[y]; });
}

int64_t TBLOCK::FindFolded(TBLOCK b, TBLOCK needle) {
  return Search<chartab::LowerConv>::find(b, needle);
}

int64_t findExact(TBLOCK text, TBLOCK needle) {
  return Search<TBLOCK::NoConvTable>::find(text, needle);
}

bool TBLOCK::BlockContainsStr(TBLOCK b, const char* s) {
  return s && FindFolded(b, toBlock(s)) >= 0;
}

bool TBLOCK::IsNoCaseBufContainedInBlock(TBLOCK b, const uint8_t* needle, uint32_t n, int mode) {
  const TBLOCK wanted{n, needle};
  if (b.empty() || wanted.empty() || b.len < n) return false;
  switch (mode) {
    case 1:
      return containsSpread(b, wanted);
    case 2:
      return containsBrokenHex(b, wanted);
    default:
      return FindFolded(b, wanted) >= 0;
  }
}

int TBLOCK::Blicmp(const TBLOCK& a, const TBLOCK& b) {
  const uint8_t *p = a.begin(), *q = b.begin();
  for (; p != a.end() && q != b.end(); ++p, ++q)
    if (UpperConvTable[*p] != UpperConvTable[*q]) return UpperConvTable[*p] < UpperConvTable[*q] ? -1 : 1;
  return (p != a.end()) - (q != b.end());
}

bool TBLOCK::BlockCompareWithoutChars(TBLOCK a, TBLOCK b, TBLOCK ignore) {
  if (a.empty() || b.empty()) return false;
  const ByteSet ignored(ignore);
  Letters left(a, ignored), right(b, ignored);
  for (;; left.next(), right.next()) {
    const bool more = left.skip();
    if (more != right.skip()) return false;
    if (!more) return true;
    if (!matchesLetter(left.front(), right.front())) return false;
  }
}

bool TBLOCK::BlockBeginWithoutChars(TBLOCK text, TBLOCK pattern, TBLOCK ignore) {
  return beginsWithLetters(text, pattern, ByteSet(ignore));
}

bool TBLOCK::BlockContainWithoutChars(TBLOCK text, TBLOCK pattern, TBLOCK ignore) {
  if (text.empty()) return false;
  const ByteSet ignored(ignore);
  Letters letters(pattern, ignored);
  if (!letters.skip()) return true;
  for (; !text.empty(); text.advance(1))
    if (matchesLetter(text.front(), letters.front()) && beginsWithLetters(text, letters.rest(), ignored))
      return true;
  return false;
}

// The pattern's star stands at its start, its end or both, for any bytes there; elsewhere it is itself.
bool TBLOCK::BlockMatchBuf(TBLOCK text, TBLOCK pattern) {
  return matchStars<chartab::LowerConv>(text, pattern);
}

bool matchStarPattern(TBLOCK text, TBLOCK pattern) {
  return matchOneStar<chartab::LowerConv>(text, pattern);
}

int64_t syntax::find(TBLOCK text, TBLOCK needle) {
  return Search<syntax::fold>::find(text, needle);
}

bool syntax::matchBuf(TBLOCK text, TBLOCK pattern) {
  return matchStars<syntax::fold>(text, pattern);
}

bool syntax::matchStarPattern(TBLOCK text, TBLOCK pattern) {
  return matchOneStar<syntax::fold>(text, pattern);
}
