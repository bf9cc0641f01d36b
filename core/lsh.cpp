/*
 * Slides a 64-bit rolling value over the text; after each byte its low six bits choose one of 64
 * buckets, whose permutation and mask turn it into a number, and the bucket keeps the largest. The
 * low halves of these maxima are the fingerprint. The computation reads the process-wide tables,
 * so LshInitFastPermuts() or qw_lsh_fastpermut_init() has to run before the first fingerprint.
 */
#include "core/lsh.h"

#include <algorithm>
#include <cstdio>
#include <mutex>

namespace {

constexpr uint32_t maxLength = 1 << 20;

// For each of the 64 buckets a permutation of the 8 bytes of a value, and a mask.
struct Tables {
  uint8_t matrix[64][8];      // byte j moves to matrix[row][j]
  uint8_t matrix_inv[64][8];  // and back
  uint64_t mask[64];
};
Tables tables;

// Marsaglia's xorshift128.
struct Generator {
  uint32_t x, y, z = 0, w = 0;

  uint64_t next() {
    const uint32_t t = x ^ (x << 11);
    x = y, y = z, z = w;
    w = w ^ (w >> 19) ^ t ^ (t >> 8);
    return uint64_t{x} << 32 | y;
  }
};

template <typename T, size_t N>
void printRows(const char* title, const T (&rows)[N]) {
  std::puts(title);
  for (uint64_t row : rows) std::printf("%016llx\n", static_cast<unsigned long long>(row));
}

void printColumns(const char* title, const uint8_t (&matrix)[64][8]) {
  std::puts(title);
  for (int j = 0; j < 8; ++j) {
    std::printf("%d |", j);
    for (const auto& row : matrix) std::printf(" %d", row[j]);
    std::printf("\n");
  }
}

}  // namespace

void qw_lsh_fastpermut_init(uint32_t seedLow, uint32_t seedHigh) {
  Generator random{seedLow ^ kLshLowMix, seedHigh ^ kLshHighMix};
  for (int i = 0; i < 10; ++i) random.next();
  for (int row = 0; row < 64; ++row) {
    uint8_t(&permutation)[8] = tables.matrix[row];
    for (uint8_t i = 0; i < 8; ++i) {
      // Inserts i at a random place of the permutation so far, moving the rest up: {1, 0} with i =
      // 2 and at = 0 becomes {2, 1, 0}. The order of the draws, eight for the bytes and then one
      // for the mask, settles the tables: changing it changes the fingerprints.
      const uint64_t at = (random.next() >> 1) % (i + 1u);
      std::copy_backward(permutation + at, permutation + i, permutation + i + 1);
      permutation[at] = i;
    }
    for (uint8_t j = 0; j < 8; ++j) tables.matrix_inv[row][permutation[j]] = j;
    tables.mask[row] = random.next();
  }
}

void LshInitFastPermuts(uint64_t) {
  // qw_lsh_fastpermut_init() doesn't set this flag, so the first call here overwrites tables that
  // a direct call has filled.
  static std::once_flag once;
  std::call_once(once, [] {
    qw_lsh_fastpermut_init(static_cast<uint32_t>(kLshSeed), static_cast<uint32_t>(kLshSeed >> 32));
  });
}

void qw_lsh_fingerprint_gen(const uint8_t* data, uint32_t length, uint32_t out[64]) {
  // Where the top byte of a permuted value comes from, and its mask: it alone rules out nearly every value.
  uint8_t topShift[64], topMask[64];
  for (int k = 0; k < 64; ++k) {
    topShift[k] = static_cast<uint8_t>(8 * tables.matrix_inv[k][7]);
    topMask[k] = static_cast<uint8_t>(tables.mask[k] >> 56);
  }
  uint64_t maxima[64] = {};
  uint8_t topMaxima[64] = {};
  uint64_t h = 0;
  for (const uint8_t* end = data + std::min(length, maxLength); data != end; ++data) {
    // Two bits per byte: a byte has left the 64 bits after 32 more steps, so a change in the text
    // disturbs only the values close behind it.
    h = h << 2 ^ *data;
    const uint32_t k = h & 63;
    const uint8_t top = static_cast<uint8_t>(h >> topShift[k]) ^ topMask[k];
    // A smaller top byte means a smaller value; an equal one still needs the full comparison.
    if (top < topMaxima[k]) continue;
    uint64_t value = 0;
    for (int j = 0; j < 8; ++j) value |= (h >> (8 * j) & 0xFF) << (8 * tables.matrix[k][j]);
    value ^= tables.mask[k];
    if (value > maxima[k]) maxima[k] = value, topMaxima[k] = top;
  }
  std::copy(maxima, maxima + 64, out);
}

char* getLshFromBlock(TBLOCK b, STR& s) {
  uint32_t fingerprint[64];
  qw_lsh_fingerprint_gen(b.ptr, b.empty() ? 0 : b.len, fingerprint);
  for (uint32_t word : fingerprint) {
    for (int shift = 28; shift >= 0; shift -= 4) s += "0123456789abcdef"[word >> shift & 15];
  }
  return s.data();
}

void qw_lsh_fingerprint_dump(const uint32_t fingerprint[64]) {
  for (int i = 0; i < 64; ++i) std::printf(i < 63 ? "%08x " : "%08x", fingerprint[i]);
}

void qw_lsh_fastpermut_dump() {
  uint64_t base[8];
  for (int i = 0; i < 8; ++i) base[i] = uint64_t{0xFF} << (8 * i);
  printRows("Base :", base);
  printRows("Mask :", tables.mask);
  printColumns("Matrix :", tables.matrix);
  printColumns("Matrix inv:", tables.matrix_inv);
}
