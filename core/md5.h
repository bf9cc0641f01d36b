// MD5 (RFC 1321), also of texts that are known when the program is compiled.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <string>

#include "core/tblock.h"

// Computes the digest in two ways that share transform() and bytes(): an object takes input in
// pieces through add() and closes with finalize(), while the static digest() pads and hashes one
// whole text and can run at compile time. transform() mixes one 64-byte block into the four state
// words by four calls of round(). An object serves for one digest; after finalize() its results
// stay readable and further input is refused.
class MD5 {
 public:
  using Digest = std::array<uint8_t, 16>;

  // False once finalized.
  bool add(const uint8_t* data, uint32_t n);
  bool add(TBLOCK b) { return add(b.ptr, b.len); }
  bool finalize();
  const uint8_t* get() const;    // 16 bytes; null before finalize()
  const char* toString() const;  // upper-case hexadecimal; null before finalize()

  static std::string hex(TBLOCK b);   // the digest of a text, as toString() gives it
  static const char* GetSignature();  // for other programs

  static constexpr Digest digest(const uint8_t* data, uint64_t n) {
    State state = kInitial;
    uint64_t done = 0;
    for (; n - done >= 64; done += 64) transform(state, data + done);
    std::array<uint8_t, 128> tail{};
    const uint64_t rest = n - done;
    // A loop over bytes also works in constant evaluation, where memcpy doesn't.
    for (uint64_t i = 0; i < rest; ++i) tail[i] = data[done + i];
    tail[rest] = 0x80;
    // The 0x80 and the 8 length bytes need 9 places: behind a rest of 55 they end at 64, behind 56
    // they need a second block.
    const uint32_t end = rest < 56 ? 64 : 128;
    for (uint32_t i = 0; i < 8; ++i) tail[end - 8 + i] = static_cast<uint8_t>(n * 8 >> (8 * i));
    for (uint32_t at = 0; at < end; at += 64) transform(state, tail.data() + at);
    return bytes(state);
  }
  static Digest digest(TBLOCK b) { return digest(b.ptr, b.empty() ? 0 : b.len); }

 private:
  using State = std::array<uint32_t, 4>;
  static constexpr State kInitial{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
  static constexpr uint8_t kShifts[4][4] = {
      {7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  static constexpr uint32_t kSines[64] = {
      0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
      0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
      0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
      0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
      0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
      0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
      0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
      0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

  // Sixteen steps: `mix` is the round's function, word (first + stride * i) goes into step i.
  template <int ROUND, typename Mix>
  static constexpr void round(State& s, const uint32_t* words, uint32_t first, uint32_t stride, Mix mix) {
    auto [a, b, c, d] = s;
#pragma GCC unroll 16
    for (uint32_t i = 0; i < 16; ++i) {
      const uint32_t sum = a + mix(b, c, d) + kSines[16 * ROUND + i] + words[(first + stride * i) % 16];
      // b keeps its old value here, since the rotated sum is then added to it.
      a = d, d = c, c = b;
      b += std::rotl(sum, kShifts[ROUND][i % 4]);
    }
    s = {a, b, c, d};
  }

  static constexpr void transform(State& state, const uint8_t* block) {
    uint32_t words[16] = {};
    for (uint32_t& word : words) {
      // Low byte first on whatever machine; the cast keeps the top byte from shifting into the
      // sign of an int.
      word = block[0] | block[1] << 8 | block[2] << 16 | static_cast<uint32_t>(block[3]) << 24;
      block += 4;
    }
    State s = state;
    // Takes the bits of c where b has ones and those of d elsewhere, without a NOT.
    round<0>(s, words, 0, 1, [](uint32_t b, uint32_t c, uint32_t d) { return d ^ (b & (c ^ d)); });
    // The same choice made by d, between b and c; the words go in as 1, 6, 11, 0 and so on.
    round<1>(s, words, 1, 5, [](uint32_t b, uint32_t c, uint32_t d) { return c ^ (d & (b ^ c)); });
    round<2>(s, words, 5, 3, [](uint32_t b, uint32_t c, uint32_t d) { return b ^ c ^ d; });
    round<3>(s, words, 0, 7, [](uint32_t b, uint32_t c, uint32_t d) { return c ^ (b | ~d); });
    for (uint32_t i = 0; i < 4; ++i) state[i] += s[i];
  }

  static constexpr Digest bytes(const State& state) {
    Digest out{};
    for (uint32_t i = 0; i < 16; ++i) out[i] = static_cast<uint8_t>(state[i / 4] >> (8 * (i % 4)));
    return out;
  }

  uint64_t count_ = 0;
  State state_ = kInitial;
  // Its first count_ % 64 bytes are input not yet hashed; the others mean nothing.
  std::array<uint8_t, 64> pending_{};
  Digest digest_{};
  // 32 digits and the NUL that the initializer leaves.
  char hex_[33] = {};  // its first character marks a finalized object
};
