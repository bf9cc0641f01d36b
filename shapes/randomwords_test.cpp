/*
 * Checks the word tests and the percentages on short texts placed at the limits of length and
 * alphabet.
 */
#include "shapes/randomwords.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(IsRussianWord, WantsHighLetters) {
  EXPECT_TRUE(IsRussianWord(toBlock("\xC0\xC1\xC2\xC3\xC4")));
  // In turn: too short, 21 bytes and so too long, one letter repeated, an ASCII letter, a no-break
  // space, an ellipsis, and empty.
  for (const std::string& s :
       {std::string("\xC0\xC1\xC2\xC3"), std::string(20, '\xC0') + '\xC1',
        std::string("\xE0\xE0\xE0\xE0\xE0"), std::string("\xC0\xC1\xC2\xC3z"),
        std::string("\xC0\xC1\xC2\xC3\xA0"), std::string("\xC0\xC1\xC2\xC3\x85"), std::string()})
    EXPECT_FALSE(IsRussianWord(toBlock(s))) << s;
}

TEST(CharacterStatistics, ArePercentages) {
  // Divisions round down and y is a vowel: rhythm has 1 of 6, so 16. Accented letters count
  // neither as vowels nor as letters.
  const struct {
    const char* text;
    int vowels, high;
  } cases[] = {{"rhythm", 16, 0},
               {"aeiou", 100, 0},
               {"", 50, 0},
               {"123", 50, 0},
               {"\xE9t\xE9", 0, 0},
               {"ABCDEFGHIJK", 27, 0},
               {"abcde\xC0\xC1\xC2\xC3\xC4", 40, 0},  // too short for an alphabet
               {"abcde\xC0\xC1\xC2\xC3\xC4\xC4", 40, 50},
               {"12345678901", 50, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(CharFreq(toBlock(c.text)), c.vowels) << c.text;
    EXPECT_EQ(HighCharCount(toBlock(c.text)), c.high) << c.text;
  }
}

TEST(RandomWords, AreFound) {
  for (const char* s : {"qzxwvk", "hello qzxwvk", "hello,qzxwvk!"})
    EXPECT_TRUE(CheckRandomWords(toBlock(s))) << s;
  // 12qzxw! keeps four letters once its ends are trimmed, and six are needed.
  for (const char* s : {"12qzxw!", "strength", "xylophone", "bzzzzt", "hello world", ""})
    EXPECT_FALSE(CheckRandomWords(toBlock(s))) << s;
  EXPECT_TRUE(IsRandomBlock(toBlock("12qzxwvk!")));
}

}  // namespace
