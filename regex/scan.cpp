/*
 * Looks for bytes and literals by sifting places cheaply and checking closely what remains. With
 * SSE2, Probe compares 16 bytes at once and movemask makes bits of the result, of which the lowest
 * set one is the nearest place; plain loops finish a rest too short for that. scan_literal leaves
 * the comparison of whole literals to literal_at.
 */
#include "regex/scan.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "regex/element.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace {

// What to set in a byte of the text before it is compared, so that both cases of a letter are equal.
uint8_t ignored_bits(uint8_t c, bool folded) {
  return folded && has_case(c) ? 0x20 : 0;
}

#ifdef __SSE2__
class Probe {
 public:
  Probe(uint8_t c) : Probe(static_cast<char>(c), false) {}
  // For a folded letter both sides get the bit 0x20: with 'A' the value is 'a', and 'a' and 'A' in
  // the text both become 'a'.
  Probe(char c, bool folded)
      : ignored_(_mm_set1_epi8(static_cast<char>(ignored_bits(static_cast<uint8_t>(c), folded)))),
        value_(_mm_or_si128(_mm_set1_epi8(c), ignored_)) {}
  __m128i operator()(const uint8_t* p) const {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(p));
    return _mm_cmpeq_epi8(_mm_or_si128(bytes, ignored_), value_);
  }

 private:
  __m128i ignored_, value_;
};
#endif

}  // namespace

uint32_t scan_four(const uint8_t* text, uint32_t pos, uint32_t len, const std::array<uint8_t, 4>& bytes) {
#ifdef __SSE2__
  const Probe probes[] = {{bytes[0]}, {bytes[1]}, {bytes[2]}, {bytes[3]}};
  for (; pos + 16 <= len; pos += 16) {
    const uint8_t* const p = text + pos;
    const __m128i found =
        _mm_or_si128(_mm_or_si128(probes[0](p), probes[1](p)), _mm_or_si128(probes[2](p), probes[3](p)));
    if (const auto hits = static_cast<uint32_t>(_mm_movemask_epi8(found)))
      return pos + static_cast<uint32_t>(std::countr_zero(hits));
  }
#endif
  while (pos < len && std::find(bytes.begin(), bytes.end(), text[pos]) == bytes.end()) ++pos;
  return pos;
}

bool literal_at(const uint8_t* at, std::string_view literal, bool folded) {
  if (!folded) return std::memcmp(at, literal.data(), literal.size()) == 0;
  for (size_t i = 0; i < literal.size(); ++i) {
    if ((at[i] & zb_regex_fold_mask[at[i]]) != static_cast<uint8_t>(literal[i])) return false;
  }
  return true;
}

uint32_t scan_literal(const uint8_t* text, uint32_t pos, uint32_t len, std::string_view literal, bool folded,
                      uint64_t& steps) {
  const auto size = static_cast<uint32_t>(literal.size());
  // pos > len is tested first, else len - pos would wrap.
  if (pos > len || len - pos < size) return len;
  // With len 10 and size 3 this is 8, as the last place is 7.
  const uint32_t end = len - size + 1;  // behind the last possible place
  const uint8_t ignored = ignored_bits(static_cast<uint8_t>(literal.front()), folded);
  const uint8_t value = static_cast<uint8_t>(literal.front()) | ignored;
  const auto stands_at = [&](uint32_t at) {
    // Charges the full size even when the comparison ends early.
    steps += size;
    return literal_at(text + at, literal, folded);
  };
#ifdef __SSE2__
  const Probe first(literal.front(), folded), last(literal.back(), folded);
  constexpr uint32_t stretch = 1024;
#endif
  while (pos < end) {
    // memchr looks for a single value, so a folded letter, which has two, skips it.
    if (!ignored) {
      const void* next = std::memchr(text + pos, literal.front(), end - pos);
      if (!next) return len;
      pos = static_cast<uint32_t>(static_cast<const uint8_t*>(next) - text);
      if (size == 1) return pos;
    }
#ifdef __SSE2__
    // Where the first byte stands it may stand often: for a stretch, 16 places at a time, by first and last
    // byte.
    if (end - pos >= 16) {
      // The load for the last byte reads up to pos + size + 14. From place end - 16 that is len -
      // 1, so the blocks stop there. A longer rest is done in stretches of 1024, after which
      // memchr may jump ahead again.
      const uint32_t stop = end - pos > stretch + 16 ? pos + stretch : end - 15;
      for (; pos < stop; pos += 16) {
        auto hits = static_cast<uint32_t>(
            _mm_movemask_epi8(_mm_and_si128(first(text + pos), last(text + pos + size - 1))));
        // Clears the lowest bit each round: 0b0110 tries pos + 1, then pos + 2, so the leftmost
        // place wins.
        for (; hits; hits &= hits - 1) {
          const uint32_t at = pos + static_cast<uint32_t>(std::countr_zero(hits));
          if (stands_at(at)) return at;
        }
      }
      continue;
    }
#endif
    if ((text[pos] | ignored) == value && stands_at(pos)) return pos;
    ++pos;
  }
  return len;
}
