/*
 * Compares whole address texts with their patterns, using a small dictionary of two top-level
 * domains and one user, and then tries a very long text.
 */
#include "shapes/emailpattern.h"

#include <gtest/gtest.h>

#include <string>

#include "dictionary/testdictionary.h"

namespace {

std::string pattern(std::string_view text) {
  // Built at the first call and shared by all later ones.
  static const auto dictionary = testDictionary("[$Tld]\ncom\nexample\n[$AdnEmailUsers]\ninfo\n");
  STR result("old");
  GetEmailRegex(toBlock(text), *dictionary, result);
  return result;
}

TEST(GetEmailRegex, KeepsTheFormOfAnAddress) {
  const struct {
    const char *text, *pattern;
  } cases[] = {
      {"John.Smith123@gardens.com", "mL.mLD@L.com"},
      {"  A bc DE f1 g23 h456 IJK ", "m l u cn cd cD U"},
      {"John <john@gardens.COM>", "mL <w0@L.com>"},
      {"John <John@gardens.com>", "mL <W0@L.com>"},
      {"John <JOHN@gardens.com>", "mL <w0@L.com>"},
      {"john <john@gardens.com>", "L <w0@L.com>"},
      {"John Smith <johnxsmith@a.example>", "mL mL <w0cw1@c.example>"},
      {"John Smith <smithjohn@a.example>", "mL mL <w1w0@c.example>"},
      {"42 <42@a.com>", "d <W0@c.com>"},
      {"a a@a.com", "c c@c.com"},
      {"INFO@a.com.b", "info@c.L.c"},
      {"info x", "L c"},
      {"\xE9t\xE9 \xC9t\xE9", "l l"},
      {"a-b_c'd", "cccc"},
      {"a\xA0", "c"},
      {" \t", ""},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(pattern(c.text), c.pattern) << c.text;
}

TEST(GetEmailRegex, TakesLinearTime) {
  std::string text;
  // All words differ but begin and end in "aa", so the quick comparison of ends rules none of them
  // out and every seen word has to be compared in full.
  for (int i = 0; text.size() < 1000000; ++i) text += "aa" + std::to_string(i) + "aa ";
  EXPECT_EQ(pattern(text).substr(0, 8), "lnl lnl ");
}

}  // namespace
