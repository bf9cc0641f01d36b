/*
 * Table tests for the judging of last words and single tokens, and for the counting of tokens in a
 * text. Each row runs leniently and strictly, so a row with two different kinds shows what
 * strictness adds.
 */
#include "shapes/signaturetokens.h"

#include <gtest/gtest.h>

namespace {

// A length tag gives the number of letters in front of its "l": "abcdel5" has five and counts,
// "abcdel6" doesn't.
TEST(IsBlockSpamSignature, TellsKind) {
  const struct {
    const char* text;
    int kind, strictKind;
  } cases[] = {
      {"id RzneX77", 1, 1},
      {"id rznex77!", 1, 1},
      {"abcdefghijl10 RzneX", 1, 1},  // the last word tells
      {"RzneX abcdefghijl10", 2, 2},
      {"abcdefghij-10", 0, 0},  // the dash ends the word
      {"ab-2", 0, 0},
      {"abcdel5", 2, 2},
      {"abcdel6", 0, 0},
      {"abcdeL5", 0, 0},
      {"hello qzxwvk", 0, 3},
      {"1234567890123456", 0, 4},
      {"123456789012345", 0, 0},
      {"a1b2c3d4e5", 0, 5},
      {"a1b2c3d4e", 0, 0},
      {"www.x.example RzneX", 0, 0},
      {"mailto:RzneX", 0, 0},
      {"a/b/c/d/RzneX", 0, 0},
      {"a\\b\\c\\d\\RzneX", 0, 0},
      {"\xE9t\xE9 RzneX", 0, 0},
      {"--RzneX", 0, 0},
      {"a//RzneX", 0, 0},
      {" . ", 0, 0},
      {"", 0, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(IsBlockSpamSignature(toBlock(c.text), false), c.kind) << c.text;
    EXPECT_EQ(IsBlockSpamSignature(toBlock(c.text), true), c.strictKind) << c.text;
  }
}

// Here a dash may stand in front of the number too, and dashes aren't counted: "ab-cd-4" has four
// letters.
TEST(IsBlockRandomSignature, KnowsMachineMadeTokens) {
  for (const char* s : {"\"qzxwvk\"", "abcdefghijl10", "abcdefghij-10", "abcde-5", "ab-cd-4", "ab-2",
                        "1234567890123456", "a1b2c3d4e5", "RzneX", "xJK9^x", "a@qzxwvk", "a.qzxwvk"})
    EXPECT_TRUE(IsBlockRandomSignature(toBlock(s))) << s;
  for (const char* s : {"hello", "qzx", "ab/qzxwvk", "qzxwvk@x.example", "qzxwvk.html", "qzxwvk.pdf",
                        "smtp-qzxwvk", "abcde-6", "ab-1", "room12floor3b", "--qzxwvk", "....", ""})
    EXPECT_FALSE(IsBlockRandomSignature(toBlock(s))) << s;
}

TEST(RandomStringCount, CountsTokens) {
  // Starts at 9 to show that the count is reset even without a dictionary.
  int chars = 9;
  EXPECT_EQ(RandomStringCount(nullptr, toBlock("qzxwvk"), chars), 0);
  EXPECT_EQ(chars, 0);
  EXPECT_EQ(RandomStringCount(HSTUFF::none().get(), toBlock("  see qzxwvk  and \"qzxwvk\" "), chars), 2);
  // The quotes belong to the token: 6 bytes for the first and 8 for the second make 14.
  EXPECT_EQ(chars, 14);
  EXPECT_EQ(RandomStringCount(HSTUFF::none().get(), toBlock("   "), chars), 0);
}

}  // namespace
