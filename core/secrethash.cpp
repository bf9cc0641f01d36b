#include "core/secrethash.h"

#include <random>

// A polynomial modulo 2^31 - 1 over the text, three bytes a term, at a point that nobody outside this process
// knows. It has no constant term: else texts that differ in their last bytes would lie side by side in a
// table.
uint32_t secretHash(TBLOCK b, const CharTable<uint8_t>& fold) {
  constexpr uint64_t prime = 0x7FFFFFFF;
  static const uint64_t point = 256 + std::random_device{}() % ((1 << 30) - 256);
  uint64_t h = b.len;
  const auto add = [&](uint32_t term) {
    h = (h + term) * point;
    h = (h & prime) + (h >> 31);  // below 2^33, as point is below 2^30: the next round can't overflow
  };
  const uint8_t* p = b.begin();
  for (; b.end() - p >= 3; p += 3) add(fold[p[0]] | uint32_t{fold[p[1]]} << 8 | uint32_t{fold[p[2]]} << 16);
  for (; p != b.end(); ++p) add(fold[*p]);
  return static_cast<uint32_t>(h % prime);
}
