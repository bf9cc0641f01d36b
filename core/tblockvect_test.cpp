/*
 * Checks how an array of views cuts text into entries, changes them by index, refuses repeats,
 * sorts them and counts those that fit a pattern. The array holds pointers to bytes owned
 * elsewhere, so the texts, mostly literals, have to outlast it. texts() copies the entries into
 * strings, which lets a matcher compare a whole array at once. Repeats are first sought by
 * scanning and in longer lists through an index, hence one test with a thousand words.
 */
#include "core/tblockvect.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "core/strvect.h"
#include "core/testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Goes through append, which looks for no repeats and takes empty texts too.
TBLOCKVECT vectOf(std::initializer_list<const char*> entries) {
  TBLOCKVECT vect;
  for (const char* s : entries) vect.append(toBlock(s));
  return vect;
}

// A lone CR ends no line, so "c\rd" stays whole. With trim, the blank line counts as empty and
// goes unless keepEmpty is set. The last LF opens no further line, even with keepEmpty.
TEST(TBlockVect, CutsTextIntoLines) {
  const TBLOCK text = toBlock("a\r\n \nb\n\r c\rd\n");
  EXPECT_THAT(texts({text, true, false}), ElementsAre("a", "b", "c\rd"));
  EXPECT_THAT(texts({text, true, true}), ElementsAre("a", "", "b", "c\rd"));
  EXPECT_THAT(texts({text, false, false}), ElementsAre("a", " ", "b", " c\rd"));
  EXPECT_THAT(texts({toBlock("\r\n\r\n\rx"), false, true}), ElementsAre("", "", "\rx"));
}

// An index at or past the end makes ins append, set do nothing, and del and [] return a null view.
TEST(TBlockVect, EditsByIndex) {
  TBLOCKVECT vect = vectOf({"a", "b"});
  vect.ins(toBlock("0"), 0);
  vect.ins(toBlock("c"), 3);
  vect.ins(toBlock("d"), 9);
  vect.set(toBlock("B"), 2);
  vect.set(toBlock("x"), 5);
  EXPECT_THAT(texts(vect), ElementsAre("0", "a", "B", "c", "d"));
  EXPECT_EQ(vect.del(1).view(), "a");
  EXPECT_EQ(vect.del(4).ptr, nullptr);
  EXPECT_EQ(vect[9].ptr, nullptr);
  EXPECT_THAT(texts(vect), ElementsAre("0", "B", "c", "d"));
}

// A null view equals nothing, not even another null view, so both calls with {} append. An empty
// text with a pointer equals its like and is refused the second time.
TEST(TBlockVect, AddsUniqueEntries) {
  TBLOCKVECT vect = vectOf({"abc"});
  EXPECT_FALSE(vect.addUnique(toBlock("ABC")));
  EXPECT_TRUE(vect.addUnique(toBlock("ABC"), false, true));
  EXPECT_FALSE(vect.addUnique(toBlock("")));
  EXPECT_TRUE(vect.addUnique(toBlock(""), true));
  EXPECT_FALSE(vect.addUnique(toBlock(""), true));
  EXPECT_TRUE(vect.addUnique({}, true));
  EXPECT_TRUE(vect.addUnique({}, true));
  EXPECT_EQ(vect.count(), 5u);
  // Accents make another name, but no other word.
  EXPECT_TRUE(vect.addUnique(toBlock("Oslo")));
  EXPECT_FALSE(vect.addUnique(toBlock("\xD6slo")));
  EXPECT_TRUE(vect.addName(toBlock("\xD6slo")));
  EXPECT_FALSE(vect.addName(toBlock("\xD6SLO")));
}

TEST(TBlockVect, NoticesWhatWasRemovedFromALongList) {
  // The words are complete before views of them are taken: a growing vector moves its strings, and
  // the views would dangle.
  std::vector<std::string> words;
  for (int i = 0; i < 1000; ++i) words.push_back("w" + std::to_string(i));
  TBLOCKVECT vect;
  for (const auto& word : words) ASSERT_TRUE(vect.addUnique(toBlock(word)));
  EXPECT_FALSE(vect.addUnique(toBlock("W500")));
  vect.del(500);
  EXPECT_TRUE(vect.addUnique(toBlock("W500")));
  vect.set(toBlock("new"), 0);
  EXPECT_TRUE(vect.addUnique(toBlock("w0")));
  EXPECT_FALSE(vect.addUnique(toBlock("new")));
  // The list gets back to the 1001 entries it had, so its length alone doesn't show that w999,
  // then at index 998, was cut off.
  vect.resize(900);
  vect.resize(1001);
  EXPECT_TRUE(vect.addUnique(toBlock("w999")));
}

TEST(TBlockVect, SplitsAtSeparators) {
  TBLOCKVECT vect;
  const auto split = [&](const char* text, bool trim) {
    vect.fillFromBigBlock(toBlock(text), ',', trim);
    return texts(vect);
  };
  EXPECT_THAT(split("a,,b", false), ElementsAre("a", "", "b"));
  EXPECT_THAT(split(",a,", false), ElementsAre("", "a"));
  EXPECT_THAT(split("a, ", false), ElementsAre("a", " "));
  EXPECT_THAT(split(" a , b, ", true), ElementsAre("a", "b"));
  EXPECT_THAT(split("", true), IsEmpty());
}

// The NUL inside the first line arrives in the string list as \xA7. With unique set, "C" is
// dropped as a repeat of "c", but the empty string is kept.
TEST(TBlockVect, ExchangesTextsWithStringLists) {
  STRVECT strings;
  EXPECT_EQ((TBLOCKVECT{toBlock({"a\0b\nc", 5}), false, false}.fillStringList(strings)), 2u);
  strings.append("C");
  strings.append("");
  EXPECT_THAT(strings, ElementsAre("a\xA7"
                                   "b",
                                   "c", "C", ""));

  TBLOCKVECT vect;
  vect.loadFromStrings(strings, true);
  EXPECT_THAT(texts(vect), ElementsAre("a\xA7"
                                       "b",
                                       "c", ""));
  // Loading adds to what is there: 3 entries and 4 strings make 7.
  vect.loadFromStrings(strings, false);
  EXPECT_EQ(vect.count(), 7u);
}

TEST(TBlockVect, SortsWithoutCase) {
  TBLOCKVECT vect = vectOf({"b", "A", "a_"});
  vect.headsort();
  EXPECT_THAT(texts(vect), ElementsAre("A", "a_", "b"));
}

// Case and blanks around the pattern don't matter. The parts before and after a star may overlap
// in the entry: "abc*bc" fits "abc". A null pattern is read as "", which fits the empty entry
// alone.
TEST(TBlockVect, CountsEntriesThatFitAPattern) {
  const TBLOCKVECT vect = vectOf({"abc", " xabcx", "ABD", "", "a*c"});
  const struct {
    const char* pattern;
    uint32_t count;
  } cases[] = {{"ab*", 2},  {"*bc", 1},   {"*bc*", 2},  {"a*c", 2},    {"*", 5},   {"**", 5},
               {"", 1},     {nullptr, 1}, {" Abc ", 1}, {"abc*bc", 1}, {"***", 0}, {"**c", 1},
               {"a**c", 1}, {"abcd*", 0}, {"*abcd", 0}, {"*x*y", 0}};
  for (const auto& c : cases)
    EXPECT_EQ(vect.patternStrCount(c.pattern), c.count) << (c.pattern ? c.pattern : "null");
}

}  // namespace
