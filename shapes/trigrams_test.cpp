/*
 * Checks the grading of trigrams, the counts built on it and the edges between letters and digits.
 * The whole table is covered by the number of trigrams in each class, and a few rows of it are
 * spelled out.
 */
#include "shapes/trigrams.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <string>

namespace {

using testing::ElementsAre;

constexpr char kAlphabet[] = "abcdefghijklmnopqrstuvwxyz";

// The classes of all trigrams that begin with two letters.
std::string classes(std::string pair) {
  // Each text has exactly three letters, so its score is the class of its one trigram and adds one
  // digit.
  std::string result;
  for (int i = 0; i < 26; ++i) result += std::to_string(DibitWordScore(toBlock(pair + kAlphabet[i])));
  return result;
}

TEST(Trigrams, AreGradedByRarity) {
  std::array<int, 4> sizes{};
  for (int i = 0; i < 676; ++i)
    for (const char c : classes({kAlphabet[i / 26], kAlphabet[i % 26]})) ++sizes[c - '0'];
  // The four sizes add up to 26 * 26 * 26 = 17576; a change of the table has to change them here
  // too.
  EXPECT_THAT(sizes, ElementsAre(4597, 1084, 2043, 9852));
  EXPECT_EQ(classes("qu"), "03330332033333033233233313");
  EXPECT_EQ(classes("zx"), std::string(26, '3'));
  EXPECT_EQ(classes("ee").find('3'), std::string::npos);
  EXPECT_EQ(classes("aa").substr(0, 5), "03222");
  // "qzxj" holds qzx and zxj, 3 each; the dash in "qz-xj" leaves no three letters in a row.
  const struct {
    const char* text;
    int score;
  } cases[] = {{"the", 0},  {"xylophone", 0}, {"strength", 0}, {"bzzzzt", 6}, {"qzxj", 6},
               {"QZxj", 6}, {"qz-xj", 0},     {"qz", 0},       {"", 0}};
  for (const auto& c : cases) EXPECT_EQ(DibitWordScore(toBlock(c.text)), c.score) << c.text;
}

TEST(BadSeqCount, CountsWhatNoWordHas) {
  const struct {
    const char* text;
    int count;
  } cases[] = {{"abc", 0},   {"qzx", 1},        {"qzxqzx", 4}, {"x7qzx", 1}, {"QZX", 1},
               {"zxzxz", 0}, {"q\xE9q\xE9", 0}, {"zx\xE9", 1}, {"qz", 0},    {"", 0}};
  for (const auto& c : cases) EXPECT_EQ(BadSeqCount(toBlock(c.text)), c.count) << c.text;

  HASHCOUNT counts;
  CountUnknownTrigramsInto(toBlock("qzxqzx"), counts);
  // "qzxqzx" has four unknown trigrams, but qzx comes twice, so three different ones are kept.
  EXPECT_EQ(counts.count(), 3);
  EXPECT_EQ(counts.stringCount(toBlock("qzx")), 2u);
}

TEST(EdgeCount, TellsLettersFromDigits) {
  const struct {
    const char* text;
    uint16_t digits, caseEdges, digitEdges;
  } cases[] = {{"aB3cD", 1, 2, 1}, {"ab-CD", 0, 1, 0}, {"12ab", 2, 0, 1}, {"a1", 1, 0, 0}, {"", 0, 0, 0}};
  for (const auto& c : cases) {
    // Values other than 0 show that the function resets all three.
    uint16_t digits = 9, caseEdges = 9, digitEdges = 9;
    EdgeCount(toBlock(c.text), digits, caseEdges, digitEdges);
    EXPECT_THAT((std::array{digits, caseEdges, digitEdges}), ElementsAre(c.digits, c.caseEdges, c.digitEdges))
        << c.text;
  }
}

}  // namespace
