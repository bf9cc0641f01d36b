/*
 * Packs sample blocks with QXLZMA and unpacks them again, at several levels and with the header in
 * the other byte order. The remaining tests give it content that it must refuse, and check that a
 * refusal leaves the block as it was.
 */
#include "compiler/qxlzma.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

BLOCK blockOf(std::string_view text) {
  BLOCK b;
  b.add(toBlock(text));
  return b;
}

std::string sampleText() {
  std::string text;
  for (int i = 0; i < 500; ++i) text += "line " + std::to_string(i * i) + " of a text that packs\n";
  return text;
}

BLOCK container() {
  BLOCK b = blockOf(sampleText());
  EXPECT_EQ(QXLZMA::Encode(b), QXLZMA::kOk);
  return b;
}

void reverseField(BLOCK& b, uint32_t offset) {
  std::reverse(b.data() + offset, b.data() + offset + 4);
}

TEST(QXLZMA, UnpacksWhatItPacked) {
  for (int level : {-1, 0, 1, 9}) {
    BLOCK b = blockOf(sampleText());
    ASSERT_EQ(QXLZMA::Encode(b, level), QXLZMA::kOk) << level;
    // The header size 24 is 0x18, with its low byte first on a little-endian machine.
    EXPECT_EQ(b.block().first(8).view(), std::string_view("QXKZ\x18\0\0\0", 8));
    EXPECT_LT(b.length(), sampleText().size() / 2);
    ASSERT_EQ(QXLZMA::Decode(b), QXLZMA::kOk) << level;
    EXPECT_EQ(b.block().view(), sampleText());
  }
}

TEST(QXLZMA, KeepsWhatItCannotPack) {
  BLOCK shorter = blockOf("abc");
  EXPECT_EQ(QXLZMA::Encode(shorter), QXLZMA::kNoContainer);
  EXPECT_EQ(shorter.block().view(), "abc");

  std::string noise;
  // The top byte of each generator step looks random, so the packed stream can't fit into the
  // space of the 4,096 bytes less the header.
  for (uint32_t i = 0, x = 1; i < 4096; ++i) noise += static_cast<char>((x = x * 1664525 + 1013904223) >> 24);
  BLOCK dense = blockOf(noise);
  EXPECT_GT(QXLZMA::Encode(dense), 0);
  EXPECT_EQ(dense.block().view(), noise);
}

TEST(QXLZMA, ReadsTheOtherByteOrder) {
  BLOCK b = container();
  // These are the offsets of the header size, the packed size and the unpacked size.
  for (uint32_t field : {4, 16, 20}) reverseField(b, field);
  EXPECT_EQ(QXLZMA::Decode(b), QXLZMA::kOk);
  EXPECT_EQ(b.block().view(), sampleText());
}

TEST(QXLZMA, RefusesDamagedContainers) {
  // Offset 20 is the low byte of the unpacked size, so adding one there asks for a little more
  // than the stream holds. Offset 23 is its high byte: 0xFF makes the size at least 0xFF000000,
  // far above kMaxUnpacked.
  const struct {
    const char* what;
    void (*damage)(BLOCK&);
    int result;  // 1: any code of the library
  } cases[] = {
      {"another magic", [](BLOCK& b) { b.data()[3] = 'Y'; }, QXLZMA::kNoContainer},
      {"a header cut short", [](BLOCK& b) { b.removeEnd(b.length() - 23); }, QXLZMA::kNoContainer},
      {"another header size", [](BLOCK& b) { b.data()[4] = 25; }, QXLZMA::kBadHeader},
      {"a stream cut short", [](BLOCK& b) { b.removeEnd(1); }, 1},
      {"more unpacked bytes than the stream has", [](BLOCK& b) { ++b.data()[20]; }, 1},
      {"an unpacked size beyond reason", [](BLOCK& b) { b.data()[23] = 0xFF; }, 1},
      {"a broken stream", [](BLOCK& b) { b.data()[40] ^= 0x55, b.data()[60] ^= 0x55; }, 1},
  };
  for (const auto& c : cases) {
    BLOCK b = container();
    c.damage(b);
    const std::string before(b.block().view());
    const int result = QXLZMA::Decode(b);
    // Folds the library's positive codes into 1, while the class's own negative ones stay
    // distinct.
    EXPECT_EQ(std::min(result, 1), c.result) << c.what;
    EXPECT_EQ(b.block().view(), before) << c.what;
  }
}

}  // namespace
