/*
 * Compares digests with the published ones, pieces with wholes and the object with the static
 * function, and checks that an object refuses to go on once finalized.
 */
#include "core/md5.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <span>
#include <string>

namespace {

std::string hex(std::string_view text, uint32_t piece) {
  MD5 md5;
  // substr() and min() both stop at the end, so the last piece may be short; an empty text goes to
  // finalize() without an add().
  for (; !text.empty(); text.remove_prefix(std::min<size_t>(piece, text.size()))) {
    EXPECT_TRUE(md5.add(toBlock(text.substr(0, piece))));
  }
  EXPECT_TRUE(md5.finalize());
  return md5.toString();
}

TEST(MD5, DigestsOfTheStandard) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "D41D8CD98F00B204E9800998ECF8427E"},
      {"a", "0CC175B9C0F1B6A831C399E269772661"},
      {"abc", "900150983CD24FB0D6963F7D28E17F72"},
      {"message digest", "F96B697D7CB7938D525A2F31AAF161D0"},
      {"abcdefghijklmnopqrstuvwxyz", "C3FCD3D76192E4007DFB496CCA67E13B"},
      {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", "D174AB98D277D9F5A5611C2C9F419D9F"},
      {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
       "57EDF4A22BE3C955AC49DA2E2107B67A"}};
  for (auto [text, digest] : cases) EXPECT_EQ(hex(text, 1000), digest) << text;
}

TEST(MD5, PiecesGiveTheDigestOfTheWhole) {
  // Lengths on both sides of the places where the padding changes: 55 bytes still share their
  // block with the length, 56 don't, and 119 and 120 repeat this one block later.
  for (uint32_t length : {54, 55, 56, 63, 64, 65, 119, 120, 500}) {
    std::string text(length, 'x');
    for (uint32_t i = 0; i < length; ++i) text[i] = static_cast<char>(i);
    MD5 whole;
    whole.add(toBlock(text));
    whole.finalize();
    for (uint32_t piece : {1, 63, 64, 65}) EXPECT_EQ(hex(text, piece), whole.toString()) << length;
    // The static function has its own padding code, so it is held against the object's.
    EXPECT_TRUE(std::ranges::equal(MD5::digest(toBlock(text)), std::span(whole.get(), 16))) << length;
  }
}

TEST(MD5, ServesForOneDigest) {
  MD5 md5;
  EXPECT_EQ(md5.get(), nullptr);
  EXPECT_EQ(md5.toString(), nullptr);
  EXPECT_TRUE(md5.add(nullptr, 0));
  EXPECT_TRUE(md5.finalize());
  EXPECT_FALSE(md5.add(toBlock("a")));
  EXPECT_FALSE(md5.finalize());
  EXPECT_STREQ(md5.toString(), "D41D8CD98F00B204E9800998ECF8427E");
  EXPECT_EQ(std::string_view(MD5::GetSignature()).size(), 90u);
}

}  // namespace
