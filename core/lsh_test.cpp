/*
 * Reads the tables back from the printed dump, as they are private to their source, and recomputes
 * a fingerprint from them the slow way. Further tests check the length limit and that a small edit
 * leaves most words alone. The fixture's constructor asks for the tables before each test, and
 * only the first request fills them.
 */
#include "core/lsh.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

namespace {

// The tables as the dump shows them.
struct Dump {
  uint64_t base[8], mask[64];
  int matrix[64][8], inverse[64][8];

  Dump() {
    testing::internal::CaptureStdout();
    qw_lsh_fastpermut_dump();
    std::istringstream in(testing::internal::GetCapturedStdout());
    std::string line;
    std::getline(in, line);
    EXPECT_EQ(line, "Base :");
    for (uint64_t& row : base) in >> std::hex >> row;
    // Skips the line end that the last number left, else getline would return an empty line.
    std::getline(in >> std::ws, line);
    EXPECT_EQ(line, "Mask :");
    for (uint64_t& row : mask) in >> std::hex >> row;
    readColumns(in, "Matrix :", matrix);
    readColumns(in, "Matrix inv:", inverse);
  }

  static void readColumns(std::istream& in, const char* title, int (&rows)[64][8]) {
    std::string line, bar;
    std::getline(in >> std::ws, line);
    EXPECT_EQ(line, title);
    for (int j = 0; j < 8; ++j) {
      int column = -1;
      in >> std::dec >> column >> bar;
      EXPECT_EQ(column, j);
      for (auto& row : rows) in >> row[j];
    }
  }
};

struct Lsh : testing::Test {
  Lsh() { LshInitFastPermuts(); }

  static std::string fingerprint(const std::string& text) {
    STR s;
    getLshFromBlock(toBlock(text), s);
    return s;
  }
  static std::string someText(size_t n) {
    std::string text;
    // The fixed start value gives the same text in each run; the top byte modulo 95 gives
    // printable characters from space to '~'.
    for (uint32_t x = 1; text.size() < n; x = x * 1664525 + 1013904223)
      text += static_cast<char>(' ' + (x >> 24) % 95);
    return text;
  }
};

TEST_F(Lsh, TablesArePermutations) {
  const Dump dump;
  EXPECT_EQ(dump.base[7], 0xFF00000000000000);
  for (int row = 0; row < 64; ++row) {
    // Coming back to j for all eight bytes is possible only if no two of them share a place.
    for (int j = 0; j < 8; ++j) EXPECT_EQ(dump.inverse[row][dump.matrix[row][j]], j);
  }
  EXPECT_FALSE(std::equal(dump.matrix[0], dump.matrix[0] + 8, dump.matrix[1]));
}

TEST_F(Lsh, EachBucketKeepsItsLargestPermutedValue) {
  const Dump dump;
  const std::string text = someText(3000);
  uint64_t maxima[64] = {}, h = 0;
  for (uint8_t byte : text) {
    h = h << 2 ^ byte;
    const int row = h % 64;
    // Starting from the mask equals applying it last: XOR works in any order, and the moved bytes
    // don't overlap.
    uint64_t value = dump.mask[row];
    for (int j = 0; j < 8; ++j) value ^= (h >> (8 * j) & 0xFF) << (8 * dump.matrix[row][j]);
    maxima[row] = std::max(maxima[row], value);
  }
  uint32_t words[64];
  qw_lsh_fingerprint_gen(toBlock(text).ptr, 3000, words);
  for (int i = 0; i < 64; ++i) EXPECT_EQ(words[i], static_cast<uint32_t>(maxima[i])) << i;

  testing::internal::CaptureStdout();
  qw_lsh_fingerprint_dump(words);
  std::string dumped = testing::internal::GetCapturedStdout();
  // 64 words of 8 digits with 63 spaces between them make 575.
  EXPECT_EQ(dumped.size(), 64u * 9 - 1);
  std::erase(dumped, ' ');
  EXPECT_EQ(dumped, fingerprint(text));
}

TEST_F(Lsh, OnlyTheFirstMegabyteCounts) {
  EXPECT_EQ(fingerprint(""), std::string(512, '0'));
  const std::string text = someText(1 << 20);
  EXPECT_EQ(fingerprint(text + "more"), fingerprint(text));
}

TEST_F(Lsh, SimilarTextsAgreeInMostWords) {
  std::string text = someText(20000);
  const std::string before = fingerprint(text);
  // Five bytes replace five, so the rolling value can differ at 36 positions at most: these 5 and
  // the 31 behind them.
  text.replace(10000, 5, "other");
  const std::string after = fingerprint(text);
  int same = 0;
  for (size_t i = 0; i < 512; i += 8) same += before.compare(i, 8, after, i, 8) == 0;
  EXPECT_GE(same, 56);
}

}  // namespace
