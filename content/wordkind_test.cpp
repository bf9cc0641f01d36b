#include "content/wordkind.h"

#include <gtest/gtest.h>

#include <string>

#include "dictionary/testimage.h"

namespace {

TEST(CheckWordMail, WantsKnownHost) {
  const auto dictionary = testDictionary("[$Tld]\ncom\n");
  TBLOCK text = toBlock("xy@garden.com., hello"), word;
  ASSERT_TRUE(CheckWordMail(text, word, dictionary.get()));
  EXPECT_EQ(word.view(), "xy@garden.com");
  EXPECT_EQ(text.view(), "., hello");

  for (const char* s : {"x@garden.com", "xy@garden.xyz", "xy@a.com", "xy@garden", "xy@.garden.com",
                        "xy@-garden.com", "xy@zz@garden.com", "xy garden.com", " xy@garden.com", "xy@", ""}) {
    text = toBlock(s);
    EXPECT_FALSE(CheckWordMail(text, word, dictionary.get())) << s;
    EXPECT_EQ(text.view(), s);
  }
  text = toBlock("xy@garden.xyz");
  EXPECT_TRUE(CheckWordMail(text, word, nullptr));
}

TEST(CheckWordUrl, WantsSchemeOrKnownHost) {
  const struct {
    const char *text, *word, *rest;
  } cases[] = {{"www.AB.com. x", "www.AB.com", " x"},
               {"http://ab.xyz/c\"", "http://ab.xyz/c", "\""},
               {"ab.org", "ab.org", ""},
               {"mailto:xy@ab.com", "mailto:xy@ab.com", ""}};
  TBLOCK word;
  for (const auto& c : cases) {
    TBLOCK text = toBlock(c.text);
    ASSERT_TRUE(CheckWordUrl(text, word)) << c.text;
    EXPECT_EQ(word.view(), c.word);
    EXPECT_EQ(text.view(), c.rest);
  }
  for (const char* s : {"AB.xyz", "note:ab.com", "http", "...", ""}) {
    TBLOCK text = toBlock(s);
    EXPECT_FALSE(CheckWordUrl(text, word)) << s;
    EXPECT_EQ(text.view(), s);
  }
}

}  // namespace
