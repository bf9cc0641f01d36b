/*
 * Runs the shape encoder over tables of texts and their expected shapes. The helper passes neither
 * known texts nor a dictionary, so the tests for those call the encoder directly. The tables cover
 * the kinds of words under different flags, time stamps with and without a reference, and kept
 * words; a long text and the two character counters follow.
 */
#include "shapes/blockshape.h"

#include <gtest/gtest.h>

#include <string>

#include "dictionary/testdictionary.h"

namespace {

constexpr mailtime_t kTime = 1710244800;  // 2024-03-12 12:00 UTC

std::string shape(std::string_view text, uint32_t flags = 0, mailtime_t reference = 0,
                  const char* keep = nullptr) {
  // The old content must be gone afterwards; the empty text in the first table would otherwise
  // give "old".
  STR result("old");
  AdnFromBlock(toBlock(text), result, keep, flags, reference, nullptr, nullptr);
  return result;
}

TEST(AdnFromBlock, WritesWordsByKind) {
  const struct {
    const char *text, *each, *plain, *split;  // for sfEachCharacter, no flag, sfRandomWords
  } cases[] = {
      {"hello HELLO Hello heLLo He", "lllll uuuuu cllll aaaaa aa", "l u c a a", "l u c a a"},
      {"\xE9t\xE9 \xC9t\xE9s", "lll clll", "l c", "l c"},
      {"12 cafe ab12 AB12 aB12 a1", "dd xxxx xxxx hhhh ssss mm", "d x x h s m", "d x x h s ld"},
      {"pq12 PQ12 Pq12 Pqrs12", "mmmm vvvv ssss ssssss", "m v s s", "ld ud ad cd"},
      {"pQr12 pQr1234", "sssss sssssss", "s s", "s ad"},
      {"12345pqr 1234pqr", "mmmmmmmm mmmmmmm", "m m", "dl m"},
      {"1234pqrstu", "mmmmmmmmmm", "m", "m"},
      {"a1b2c3d4e5fghijk", "mmmmmmmmmmmmmmmm", "m", "xl"},
      {"GHIJKa1b2c3", "sssssssssss", "s", "ux"},
      {"Qzxwvk q7zxwvk", "clllll mmmmmmm", "c m", "c r"},
      {"qzXwvk", "aaaaaa", "a", "r"},
      {"a-b\tc\r\n\x80.\x7F", "l-lle.\x7F", "l-lle.\x7F", "l-lle.\x7F"},
      {"", "", "", ""},
  };
  // Each text goes through three sets of flags. The last column shows the splitting: "12345pqr"
  // has five digits in front and becomes "dl", while "1234pqr" has one too few and stays "m".
  for (const auto& c : cases) {
    EXPECT_EQ(shape(c.text, sfEachCharacter), c.each) << c.text;
    EXPECT_EQ(shape(c.text), c.plain) << c.text;
    EXPECT_EQ(shape(c.text, sfRandomWords), c.split) << c.text;
  }
  // With both flags each part keeps its own length: five digits, then three letters.
  EXPECT_EQ(shape("12345pqr", sfRandomWords | sfEachCharacter), "dddddlll");
  EXPECT_EQ(shape("a b", sfNoBlanks), "ll");
}

TEST(AdnFromBlock, KnowsTimesNearTheReference) {
  // The rows are worked out from kTime, which is 65F043C0 in hexadecimal digits, so another
  // reference needs other rows. Several stand in pairs on either side of a limit.
  const struct {
    const char *text, *near, *none;  // with and without reference
  } cases[] = {
      {"65F043C0", "t", "h"},       // the reference in hexadecimal digits
      {"65f043c0", "x", "x"},       // only capital digits are one
      {"E215F440", "t", "h"},       // since 1904
      {"65F1953F", "t", "h"},       // 86,399 seconds later
      {"65F19540", "h", "h"},       // and 86,400
      {"1710244800", "b", "d"},     // in decimal digits
      {"1710244800123", "b", "d"},  // milliseconds
      {"1712836800", "d", "d"},     // 30 days later
      {"2403121500", "f", "d"},     // yymmddhhnn
      {"20240312", "f", "d"},       // yyyymmdd
      {"20240601", "f", "d"},       // within 90 days
      {"20241203", "g", "d"},       // yyyyddmm
      {"20241231", "d", "d"},       // too far
      {"202403", "f", "d"},         // year and month
      {"20240399999", "f", "d"},    // with anything behind
      {"sa8abc", "j", "m"},         // to the base of 36
      {"ta8abc", "m", "m"},         // years later
  };
  // The second check shows that each time letter comes from the reference alone: without it the
  // same text falls back to its plain kind.
  for (const auto& c : cases) {
    EXPECT_EQ(shape(c.text, 0, kTime), c.near) << c.text;
    EXPECT_EQ(shape(c.text), c.none) << c.text;
  }
}

TEST(AdnFromBlock, KeepsWords) {
  // In the second row "mailer" would also fit "*mail*", but it stands first in the list and wins.
  // The last rows show that "**" and an empty list keep nothing.
  const struct {
    const char *text, *keep, *shape;
  } cases[] = {{"<JavaMail.x@root>", "javamail,qmail,root", "<javamail.l@root>"},
               {"Hotmail mailer email", "mailer,*mail*", "*mail* mailer *mail*"},
               {"nextpart part parts", "*part", "*part *part l"},
               {"nextpart part parts", ",part*", "l part* part*"},
               {"any 12", "*", "* *"},
               {"any 12", "**", "l d"},
               {"any 12", "", "l d"}};
  for (const auto& c : cases) EXPECT_EQ(shape(c.text, 0, 0, c.keep), c.shape) << c.text;
}

TEST(AdnFromBlock, FindsKnownTextsAndAddresses) {
  const auto dictionary = testDictionary("[$Tld]\ncom\n");
  // The first text has no letter or digit and can never match, yet it holds index 0. So the second
  // is written as 1, without its leading dash, and the third as 2.
  const TBLOCK parts[] = {toBlock("..."), toBlock("-ann.b"), toBlock("b")};
  TBLOCKVECT known;
  for (const TBLOCK part : parts) known.append(part);
  STR result;
  AdnFromBlock(toBlock("Ann.B2 ann b"), result, nullptr, 0, 0, &known, nullptr);
  // "Ann.B" matches whatever its case and in the middle of a word, which leaves "2" to become 'd'.
  // The "ann" further on lacks the rest of the known text and is an ordinary word.
  EXPECT_EQ(result, "1d l 2");
  AdnFromBlock(toBlock("to ann@garden.com or http://www.garden.com/x, www.garden.com, https://garden.com!"),
               result, nullptr, sfEmails | sfLinks | sfNoBlanks, 0, nullptr, dictionary.get());
  EXPECT_EQ(result, "l@lwwz");

  EXPECT_EQ(shape("[192.168.1.30]:25", sfIpAddresses), "[i]:d");
  EXPECT_EQ(shape("1.2.3.4.5", sfIpAddresses), "i.d");
  // One has a group above 255, the other a group of four digits; both fall back to four plain
  // numbers.
  for (const char* s : {"192.168.1.300", "1.2.3.1234"}) EXPECT_EQ(shape(s, sfIpAddresses), "d.d.d.d");
  EXPECT_EQ(shape("1.2..3", sfIpAddresses), "d.d..d");
  EXPECT_EQ(shape("1-2-3-4", sfIpAddresses), "d-d-d-d");
}

TEST(AdnFromBlock, TakesLinearTime) {
  // The known text is the whole text and one letter more, so at every word it agrees up to the end
  // and then fails. Comparing it in full each time would take far too long.
  std::string text;
  while (text.size() < 1000000) text += "a.";
  const std::string local = text + "b";
  TBLOCKVECT known;
  known.append(toBlock(local));
  STR result;
  AdnFromBlock(toBlock(text), result, "x", sfRandomWords | sfIpAddresses, kTime, &known, nullptr);
  // Every "a" becomes one letter and every full stop stays, so the length must not change.
  EXPECT_EQ(result.size(), text.size());
}

TEST(CharacterCounts, FindRepetitions) {
  EXPECT_EQ(FollowingConsonnantCount(toBlock("strengths, why")), 5);
  EXPECT_EQ(FollowingConsonnantCount({}), 0);
  EXPECT_EQ(BlockCharStats(toBlock("aabbbc"), 1), 3);
  // The length is given because the literal would otherwise end at its zero byte.
  EXPECT_EQ(BlockCharStats(toBlock(std::string_view("\0a", 2)), 1), 1);
  EXPECT_EQ(BlockCharStats(toBlock("aab"), 2), 0);
}

}  // namespace
