/*
 * Asks lists of star patterns for the first that fits and checks the answer for short and long
 * lists, for accents and against a budget. Length matters because the first 64 patterns are
 * compared with every text, while later ones stand in rows that a text reaches only by its
 * letters.
 */
#include "dictionary/patternlist.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/purse.h"

namespace {

TEST(PatternList, FindsTheFirstThatFits) {
  const char* patterns[] = {"x",           "Ab*",   "*c\xE9", "*BCD*",  "a", "abcd",
                            "*lo\xF1ger*", "long*", "*LONG",  "longer", "*"};
  const struct {
    const char* text;
    int first;
  } cases[] = {{"abcd", 1},     {"AB", 1},      {"a", 4},       {"Xce", 2}, {"xbcdx", 3}, {"x", 0},
               {"a longer", 6}, {"Longest", 7}, {"so long", 8}, {"xx", 10}, {"", 10}};
  PatternList list(TBLOCK::BlockMatchBuf);
  // Without others all patterns are in row 0; with 100 or 70,000 before them they come after
  // number 64, and the answers must stay the same.
  for (const int others : {0, 100, 70'000}) {  // before them
    list.empty();
    std::vector<std::string> texts;
    // The list keeps pointing to the caller's bytes, so all strings are made before the first is
    // appended: a growing vector would move them. The numbers at their ends keep them from
    // matching "Longest".
    for (int i = 0; i < others; ++i) texts.push_back("longest" + std::to_string(i));
    for (const std::string& text : texts) list.append(toBlock(text));
    for (const char* pattern : patterns) list.append(toBlock(pattern));
    for (const auto& c : cases) EXPECT_EQ(list.find(toBlock(c.text)).view(), patterns[c.first]) << c.text;
  }
  list.empty();
  EXPECT_TRUE(list.find(toBlock("x")).empty());
  list.append(toBlock("y"));
  EXPECT_TRUE(list.find(toBlock("x")).empty());
}

// The default match ignores case but tells \xE4 from a, unlike BlockMatchBuf in the first test.
TEST(PatternList, AddressesWithAccentsAreOthers) {
  PatternList list;
  list.append(toBlock("*@partner.example"));
  EXPECT_FALSE(list.find(toBlock("jo@PARTNER.example")).empty());
  EXPECT_TRUE(list.find(toBlock("jo@p\xE4rtner.example")).empty());
}

// Such as a house's own, which a page asks for each of its images.
TEST(PatternList, TextsPayForPatternsThatAreAlike) {
  std::vector<std::string> patterns;
  // The longest piece of each is ".example", so they crowd into the few rows of its letters, and
  // "x.example" reaches all of these. Each text thus pays for about 10,000 patterns: ten million
  // fit the budget, a hundred million don't.
  for (int i = 0; i < 10'000; ++i) patterns.push_back("*" + std::to_string(i) + "*.example");
  PatternList list(matchStarPattern);
  for (const std::string& pattern : patterns) list.append(toBlock(pattern));
  const auto isEnough = [&](int texts) {
    return Purse::forText(Purse::kForText).spendOn([&] {
      for (int i = 0; i < texts; ++i) list.find(toBlock("x.example"));
    });
  };
  EXPECT_TRUE(isEnough(1000));
  EXPECT_FALSE(isEnough(10'000));
}

}  // namespace
