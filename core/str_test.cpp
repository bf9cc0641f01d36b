/*
 * Pins the edges of STR and STRTOKEN: null and empty input, bytes above 0x7F, places at and behind
 * the end, and separators at either end of a text.
 */
#include "core/str.h"

#include <gtest/gtest.h>

namespace {

TEST(Str, TakesNullAsEmptyAndNeverAppendsItselfToItself) {
  STR s(static_cast<const char*>(nullptr));
  EXPECT_EQ(s, "");
  s = "ab";
  s += static_cast<const char*>(nullptr);
  s.add(nullptr, 5);
  s += s;
  EXPECT_EQ(s, "ab");
  // The source lies in the string itself, which assign allows.
  s = s.c_str();
  EXPECT_EQ(s, "ab");
  s.addLeft("01", 2);
  s += 'c';
  EXPECT_EQ(s, "01abc");
  s = static_cast<const char*>(nullptr);
  EXPECT_EQ(s, "");
}

TEST(Str, ComparesWithoutCase) {
  EXPECT_TRUE(STR("abc").streq("ABC"));
  EXPECT_FALSE(STR("abc").streq("abcd"));
  EXPECT_FALSE(STR("").streq(nullptr));
  // In Latin-1 these bytes are one letter in two cases, but folding stops at ASCII.
  EXPECT_FALSE(STR("\xE9").streq("\xC9"));

  const struct {
    const char *a, *b;
    bool before;
  } cases[] = {{"abc", "ABC", true}, {"ab", "abc", true}, {"abc", "ab", false}, {"", "", true},
               {"a", "B", true},     {"B", "a", false},   {"a", "\xE9", true},  {"a", nullptr, false}};
  // "a" before "B" needs the folding, as 'B' is the smaller byte; "a" before 0xE9 needs unsigned
  // bytes.
  for (const auto& c : cases) EXPECT_EQ(STR(c.a) < c.b, c.before) << c.a;
}

TEST(Str, FindsTextsAndCharacters) {
  const STR s("xxABxAB");
  EXPECT_EQ(s.hasin("ab"), -1);
  EXPECT_EQ(s.hasin("ab", 0, true), 2);
  EXPECT_EQ(s.hasin("AB", 3), 5);
  // 7 is the size, the last place from which a search may start.
  EXPECT_EQ(s.hasin("", 7, true), 7);
  EXPECT_EQ(s.hasin("", 8), -1);
  EXPECT_EQ(s.hasin("A longer text than it"), -1);
  EXPECT_EQ(s.hasin('b'), -1);
  EXPECT_EQ(s.hasin('b', 4, true), 6);
  EXPECT_EQ(s.hasin('\0'), 7);
  EXPECT_EQ(s.hasin('x', 8), -1);
}

TEST(Str, EditsInPlace) {
  STR s(" \t\r\nAb 1\xC9\v\f ");
  s.noFrontSpace();
  EXPECT_EQ(s, "Ab 1\xC9\v\f ");
  s.noTrailSpace();
  EXPECT_EQ(s, "Ab 1\xC9");
  s.toUpper();
  EXPECT_EQ(s, "AB 1\xC9");
  s.toLower();
  EXPECT_EQ(s, "ab 1\xC9");
  s.reverse();
  // In one literal the 1 would be read as a further digit of \xC9.
  EXPECT_EQ(s,
            "\xC9"
            "1 ba");
  s = " \n";
  s.noTrailSpace();
  EXPECT_EQ(s, "");
}

TEST(StrToken, SplitsAtTheWholeSeparator) {
  const struct {
    const char *text, *sep;
    std::vector<std::string> tokens;
  } cases[] = {
      {";a;;b;", ";", {"a", "", "b"}},
      {"a;b, c", ", ", {"a;b", "c"}},
      {";", ";", {}},
      {nullptr, ";", {}},
      {"a b", "", {"a b"}},
  };
  for (const auto& c : cases) {
    STRTOKEN tokens(c.text, c.sep);
    EXPECT_EQ(tokens.count(), static_cast<int32_t>(c.tokens.size()));
    // The first call gives the first token although the constructor has already counted them all.
    for (const auto& token : c.tokens) EXPECT_STREQ(tokens.next(), token.c_str());
    EXPECT_EQ(tokens.next(), nullptr);
  }
}

}  // namespace
