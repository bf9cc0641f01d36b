#include "dictionary/patternlist.h"

#include <gtest/gtest.h>

namespace {

TEST(PatternList, FindsTheFirstThatFits) {
  const char* patterns[] = {"x", "Ab*", "*c\xE9", "*BCD*", "a", "abcd", "*"};
  const struct {
    const char* text;
    int first;
  } cases[] = {{"abcd", 1}, {"AB", 1}, {"a", 4}, {"Xce", 2}, {"xbcdx", 3}, {"x", 0}, {"xx", 6}, {"", 6}};
  PatternList list;
  for (const char* pattern : patterns) list.append(toBlock(pattern));
  for (const auto& c : cases) EXPECT_EQ(list.find(toBlock(c.text)).view(), patterns[c.first]) << c.text;
  list.empty();
  EXPECT_TRUE(list.find(toBlock("x")).empty());
  list.append(toBlock("y"));
  EXPECT_TRUE(list.find(toBlock("x")).empty());
}

}  // namespace
