/*
 * Builds sets of literals, searches texts and compares the marks, written as a string of 0 and 1.
 * Sets of different sizes are needed because up to eight literals are searched one by one and
 * larger sets go through the table.
 */
#include "dictionary/literalset.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// There is one byte for each literal, so marks must be below count().
std::string found(const LiteralSet& set, const std::string& text) {
  std::string marks(set.count(), 0);
  set.find(toBlock(text), reinterpret_cast<uint8_t*>(marks.data()));
  for (char& c : marks) c = c ? '1' : '0';
  return marks;
}

TEST(LiteralSet, FindsAllThatATextHolds) {
  for (const int others : {0, 50}) {
    LiteralSet set;
    // count() is read before the literal is added, so marks run from 0; the two "pills" have marks
    // 0 and 5, and both must be set.
    for (const char* literal : {"pills", "cheap pills", "pill", "aaaab", "caf\xE9s", "pills"})
      set.add(literal, set.count());
    for (int i = 0; i < others; ++i) set.add("other" + std::to_string(i), set.count());
    set.build();
    const std::string none(others, '0');
    EXPECT_EQ(found(set, "CHEAP PILLS"), "111001" + none);
    EXPECT_EQ(found(set, "pill"), "001000" + none);
    EXPECT_EQ(found(set, "pil"), "000000" + none);
    // "aaaab" begins only at the fourth a, after windows that look alike.
    EXPECT_EQ(found(set, "aaaaaaab caf\xE9s"), "000110" + none);
    EXPECT_EQ(found(set, "eap pills"), "101001" + none);
    EXPECT_EQ(found(set, ""), "000000" + none);
  }
}

TEST(LiteralSet, IgnoresTheCaseOfLettersOnly) {
  for (int c = 0; c < 256; ++c) {
    // Capitals are left out because literals must be given in lower case.
    if (c >= 'A' && c <= 'Z') continue;
    LiteralSet set;
    set.add(std::string("ab") + static_cast<char>(c) + "d", 0);
    set.build();
    EXPECT_EQ(found(set, std::string("AB") + static_cast<char>(c) + "D"), "1") << c;
  }
}

TEST(LiteralSet, ThousandsOfLiterals) {
  LiteralSet set;
  for (int i = 0; i < 5000; ++i) set.add("word" + std::to_string(i) + ".", i);
  set.build();
  // The last literal is "word4999.", so "word5000." sets nothing.
  const std::string marks = found(set, "word17. Word4999. word5000.");
  EXPECT_EQ(std::ranges::count(marks, '1'), 2);
  EXPECT_EQ(marks[17], '1');
  EXPECT_EQ(marks[4999], '1');
  EXPECT_EQ(found(LiteralSet(), "word"), "");
}

}  // namespace
