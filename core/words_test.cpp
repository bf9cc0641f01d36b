/*
 * Runs the scanners over short literal texts and compares what they return and what they leave in
 * their arguments. FindEmail is called in a row on one text, as the moved text is part of its
 * result. The word tests start from lists that already have entries, as the limits count these
 * too.
 */
#include "core/words.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(FindEmail, WalksAllAddresses) {
  // "x@host" has no dot in its host, so it isn't reported but ends up in the text before the next
  // address. "5%4" has a percent sign that doesn't begin "%40".
  TBLOCK text = toBlock("write to ann.b@mail.example now, x@host or (c%40d.example.) a@b@c.d 5%4 end");
  const struct {
    const char *before, *email;
  } found[] = {
      {"write to ", "ann.b@mail.example"}, {" now, x@host or (", "c%40d.example."}, {") a@", "b@c.d"}};
  TBLOCK before, email;
  for (const auto& f : found) {
    ASSERT_TRUE(FindEmail(text, before, email));
    EXPECT_EQ(before.view(), f.before);
    EXPECT_EQ(email.view(), f.email);
  }
  EXPECT_FALSE(FindEmail(text, before, email));
  EXPECT_EQ(before.view(), " 5%4 end");
  EXPECT_TRUE(text.empty());
  // A text used up gives false again, so a loop may call once too often.
  EXPECT_FALSE(FindEmail(text, before, email));
}

TEST(FindEmail, NeedsLocalPartAndDot) {
  TBLOCK before, email;
  for (const char* s : {"@a.b", "a@b", "a@ b.c", "a b", "a%41b.c", ""}) {
    TBLOCK text = toBlock(s);
    EXPECT_FALSE(FindEmail(text, before, email)) << s;
  }
  TBLOCK text = toBlock("a@.");  // any dot will do
  EXPECT_TRUE(FindEmail(text, before, email));
}

TEST(IsMailAddress, WantsHostWithDot) {
  for (const char* s : {"a.b@c.d", "@c.d", "\xE4g@c.d", "\"a (b) @\"@c.d"})
    EXPECT_TRUE(IsMailAddress(toBlock(s))) << s;
  for (const char* s : {"", "a@b@c.d", "a", "a@", "a@localhost", "a b@c.d", "\"a@c.d", "a@c.d>", "a@c_d.e"})
    EXPECT_FALSE(IsMailAddress(toBlock(s))) << s;
  TBLOCK local, domain;
  ASSERT_TRUE(IsMailAddress(toBlock("\"x@y\".z@c.d"), &local, &domain));
  EXPECT_EQ(local.view(), "\"x@y\".z");
  EXPECT_EQ(domain.view(), "c.d");
}

TEST(BlockToWords, LimitCountsWhatIsThere) {
  TBLOCKVECT words;
  BlockToWords(toBlock(" ,;- "), words, 0);
  EXPECT_THAT(texts(words), IsEmpty());
  BlockToWords(toBlock("one, two;three four"), words, 2);
  EXPECT_THAT(texts(words), ElementsAre("one", "two"));
  // Two entries are there already, so a limit of 2 lets no more in.
  BlockToWords(toBlock("(five)"), words, 2);
  EXPECT_EQ(words.count(), 2u);
  BlockToWords(toBlock("(five)"), words, 0);
  EXPECT_THAT(texts(words), ElementsAre("one", "two", "five"));
}

TEST(ParseDashWords, AddsParts) {
  const struct {
    const char* word;
    std::vector<std::string> added;
  } cases[] = {
      {"e-mail", {"/", "mail"}},
      {"porte-monnaie", {"/", "porte", "monnaie"}},
      {"l'homme", {"/", "homme"}},
      {"l'avant-garde", {"/", "avant-garde", "/", "avant", "garde"}},
      {"a.b-cd", {}},
      {".ab-cd", {"/", ".ab", "cd"}},
      {"-xx-yy", {}},
      {"a-b", {}},
      {"l'", {}},
  };
  for (const auto& c : cases) {
    TBLOCKVECT words;
    words.append(toBlock(c.word));
    ParseDashWords(words, 0);
    auto expected = c.added;
    expected.insert(expected.begin(), c.word);
    EXPECT_EQ(texts(words), expected);
    // The texts show the separator as "/"; its pointer tells that it is sepBlock itself and not a
    // word spelled alike.
    if (words.count() > 1) {
      EXPECT_EQ(words[1].ptr, TBLOCKVECT::sepBlock.ptr);
    }
  }
}

TEST(ParseDashWords, StopsAtLimit) {
  TBLOCKVECT words;
  words.append(toBlock("aa-bb-cc-dd"));
  words.append(toBlock("ee-ff"));
  // The two given words count towards the 4, which leaves room for the separator and one part.
  ParseDashWords(words, 4);
  EXPECT_THAT(texts(words), ElementsAre("aa-bb-cc-dd", "ee-ff", "/", "aa"));
}

}  // namespace
