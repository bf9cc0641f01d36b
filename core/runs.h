// Runs of bytes that fit a test.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/tblock.h"

// Whether a byte is in one of these classes of BitChars.
inline bool isAny(uint8_t c, uint32_t classes) {
  return (BitChars[c] & classes) != 0;
}

// The start of a text, up to the first c; all of it without one.
inline TBLOCK textBefore(TBLOCK text, char c) {
  return TBLOCK::BlockBeforeChar(text, c);
}

// Cuts off the start of a text, up to the first byte that fits.
template <class Test>
TBLOCK cutBefore(TBLOCK& text, Test stop) {
  const TBLOCK before = TBLOCK::between(text.begin(), std::find_if(text.begin(), text.end(), stop));
  text.advance(before.len);
  return before;
}

// Cuts off the next word, a run of bytes that are in none of these classes of BitChars; empty when there is
// none.
inline TBLOCK nextWord(TBLOCK& text, uint32_t separators) {
  cutBefore(text, [=](uint8_t c) { return !isAny(c, separators); });
  return cutBefore(text, [=](uint8_t c) { return isAny(c, separators); });
}

// The two below serve cursors that ask again and again on their way through a text: asked in rising order
// they read each byte once, however hostile the text.

// Finds the next fitting byte.
template <class Test>
class NextByte {
 public:
  explicit NextByte(Test test) : test_(test) {}
  // The first fitting byte from `place` on; `limit` or a later place when there is none before it.
  const uint8_t* operator()(const uint8_t* place, const uint8_t* limit) {
    if (!from_ || place < from_ || place > next_) from_ = next_ = place;
    while (next_ < limit && !test_(*next_)) ++next_;
    return next_;
  }

 private:
  [[no_unique_address]] Test test_;
  const uint8_t *from_ = nullptr, *next_ = nullptr;  // no byte between them fits
};

// Finds the start of the run of fitting bytes that ends at a place. Must be asked in rising order.
template <class Test>
class RunStart {
 public:
  RunStart(const uint8_t* begin, Test test) : test_(test), start_(begin), end_(begin) {}
  const uint8_t* operator()(const uint8_t* end) {
    const uint8_t* start = end;
    while (start > end_ && test_(start[-1])) --start;
    if (start > end_) start_ = start;
    end_ = end;
    return start_;
  }

 private:
  [[no_unique_address]] Test test_;
  const uint8_t *start_, *end_;  // the last answer and its question
};
