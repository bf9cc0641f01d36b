#include "core/secrethash.h"

#include <random>

// A polynomial modulo 2^31 - 1 over the text, at a point that nobody outside this process knows.
uint32_t secretHash(TBLOCK b, const CharTable<uint8_t>& fold) {
  constexpr uint64_t prime = 0x7FFFFFFF;
  static const uint64_t point = 256 + std::random_device{}() % ((1 << 30) - 256);
  uint64_t h = 1;
  for (uint8_t c : b) {
    h = h * point + fold[c];
    h = (h & prime) + (h >> 31);  // below 2^32, as point is below 2^30: the next round can't overflow
  }
  return static_cast<uint32_t>(h % prime);
}
