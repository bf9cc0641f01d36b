#include "toolkit/vbadecompress.h"

#include <gtest/gtest.h>

#include "core/purse.h"

namespace {

using namespace std::string_literals;

std::string text(const std::string& chunks, VbaChunkFindings* findings = nullptr) {
  std::string out;
  const VbaChunkFindings found = decompressVbaChunks(chunks, out);
  if (findings) *findings = found;
  return out;
}

// Seven letters and a copy that fills the chunk: the last group of eight tokens is full.
const std::string kFullGroup = "\x80ZZZZZZZ\xF6\x0F"s;

TEST(VbaDecompress, Tokens) {
  EXPECT_EQ(text("\x2F\xB0\x00#aaabcde\x82"s
                 "f\0pagh"s
                 "ij\x01"
                 "8\x08"
                 "akl\0"s
                 "0mnop\x06q\x02p\x04\x10"
                 "rstuv\x10wxyz\0<"s),
            "#aaabcdefaaaaghijaaaaaklaaamnopqaaaaaaaaaaaarstuvwxyzaaa");
}

// Some writers close a chunk whose last group is full with one more, empty flag byte, some don't.
TEST(VbaDecompress, ChunksEndWhereTheirHeadersSay) {
  const std::string next = "\x03\xB0\0end"s;
  const std::string expected = std::string(4096, 'Z') + "end";
  EXPECT_EQ(text("\x09\xB0" + kFullGroup + next), expected);
  EXPECT_EQ(text("\x0A\xB0" + kFullGroup + "\0"s + next), expected);
}

TEST(VbaDecompress, PlainChunks) {
  VbaChunkFindings findings;
  const std::string plain(4096, 'p');
  EXPECT_EQ(text("\xFF\x3F" + plain + "\x01\xB0\0x"s, &findings), plain + "x");
  EXPECT_TRUE(findings.complete && !findings.badPlainSize && !findings.badSignature);
}

TEST(VbaDecompress, ZerosEndTheSource) {
  for (const size_t zeros : {1, 2, 3, 3000}) {
    VbaChunkFindings findings;
    EXPECT_EQ(text("\x03\xB0\0abc"s + std::string(zeros, '\0'), &findings), "abc");
    EXPECT_TRUE(findings.complete && !findings.badPlainSize && !findings.badSignature) << zeros;
  }
}

TEST(VbaDecompress, DamageKeepsWhatWasRead) {
  const std::string first = "\x03\xB0\0abc"s;
  const struct {
    std::string rest, expected;
  } cases[] = {
      {"\x03\xB0\x02x\x00\x10"s, "abcx"},  // a copy from before the chunk's start
      {"\x03\xB0\x02x\x00"s, "abcx"},      // half a token
      {"\x09\xB0\0xyz"s, "abcxyz"},        // the chunk is cut
      {"\x0C\xB0" + kFullGroup + "\0+"s, "abc" + std::string(4096, 'Z')},  // more than a chunk may hold
      {"\x01", "abc"},                                                     // half a header
      {"\x05\xB0\x02x\x00\x10!!"s + first, "abcxabc"},                     // more behind it
  };
  for (const auto& c : cases) {
    VbaChunkFindings findings;
    EXPECT_EQ(text(first + c.rest, &findings), c.expected);
    EXPECT_FALSE(findings.complete);
  }
}

TEST(VbaDecompress, PaysForTheText) {
  std::string bomb, out;
  for (int i = 0; i < 1000; ++i) bomb += "\x03\xB0\x02z\xFC\x0F";
  EXPECT_FALSE(Purse(1 << 20).spendOn([&] { decompressVbaChunks(bomb, out); }));
  EXPECT_EQ(out, std::string((1 << 20) / 8 - 4096, 'z'));
}

}  // namespace
