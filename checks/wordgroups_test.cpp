/*
 * Tests how the words of a dictionary score against those of a message, first list by list and
 * then added up in word groups. The tests write a small dictionary into a message and fill its
 * word lists by hand, so no letter has to be read and parsed. They then run a search and compare
 * what it returns and, in part, the causes and fields it leaves behind. A group fires when the
 * hits of its sections reach 100, and what the evidence gets is the group's own score from the
 * list of groups, not that sum. Evidence gathers in the message, so the order of calls within a
 * test counts.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "checks/checks.h"
#include "checks/filters.h"
#include "checks/scoring.h"
#include "checks/verdict.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;

// Each place has words of its own, so a hit tells where it was found. "cheap" stands twice in the
// body to tell scores that count once from those that count each time.
struct GroupMessage : TestMessage {
  explicit GroupMessage(const char* dictionary) : TestMessage(dictionary) {
    for (const char* word : {"cheap", "pills", "cheap"}) body.words.append(toBlock(word));
    body.subjectWords.append(toBlock("offer"));
    body.aliasWords.append(toBlock("doctor"));
  }
};

TEST(KeywordLists, ScoreWordsAgainstSections) {
  GroupMessage message(
      "[&All]\nGood\nOff\nBad\nAll\nMissing\n[Good]\n<-150>pills\n[Bad]\n<&20>cheap\n[Off]\n<9>cheap\n"
      "[^No-Off]\nalways: (Version=.)\n");
  // `<-150>` counts once and `<&20>` for each "cheap": -150 + 2 * 20 = -110. Of the names in
  // `&All`, "Missing" has no section and "All" is the list itself; neither adds anything nor stops
  // the search.
  EXPECT_EQ(checkKeywordBlockList(message, message.evidence, "All", message.body.words, 0, false, " in body"),
            -110);
  EXPECT_EQ(message.causes(), "pills in body (-150);cheap in body2x (40)");
  EXPECT_EQ(findKeywords(message, "All", message.body.words, 0, false), 3);
  // The same three hits as above, but with 2 in place of 0 the result stays at 2.
  EXPECT_EQ(findKeywords(message, "All", message.body.words, 2, false), 2);
  EXPECT_EQ(checkKeywordBlockList(message, message.evidence, "Bad", message.body.subjectWords, 0, false, ""),
            0);
  // `Off` does list "cheap", but the rule in `^No-Off` holds and switches the section off, which
  // is also why its 9 points are missing in the sum above.
  EXPECT_EQ(checkKeywordBlockList(message, message.evidence, "Off", message.body.words, 0, false, ""), 0);
}

// "cheap" with `<60>` counts once though it stands twice, so the first two cases end at 60 + 40 =
// 100 and 60 + 39 = 99. In the last case the parts A and B of the group add up to 40 + 60, and the
// cause names those that hit; C has no sections and isn't named.
TEST(WordGroups, FireAboveNinetyNine) {
  const struct {
    const char* dictionary;
    const char* cause;
  } cases[] = {
      {"[G-Group]\n<60>cheap\n[G-Words]\n<40>pills\n", "old (80);*G (150)"},
      {"[G-Group]\n<60>cheap\n[G-Words]\n<39>pills\n", "old (80)"},
      {"[G-Words]\n<100>pills\n", "old (80)"},  // nothing made the group worth trying
      // Without sections of their own, words of the name and the subject count by the body's: twice in the
      // end.
      {"[G-Group]\n<1>doctor\n[G-Words]\n<50>offer\n", "old (80);*G (150)"},
      {"[G-Group]\n<1>doctor\n[G-Words]\n<50>offer\n[G-SubjectWords]\n<1>x\n", "old (80)"},
      {"[G-AliasGroup]\n<50>doctor\n[G-SubjectGroup]\n<50>offer\n", "old (80);*G (150)"},
      {"[^G-GroupRegex]\n<70>r: (Version=.)\n[^G-Regex]\n<30>r: (Version=.)\n", "old (80);*G (150)"},
      {"[G-Group]\n<100>cheap\n[^No-G-Regex]\nr: (Version=.)\n", "old (80)"},
      {"[&G]\nA\n+B\nC\n[G\\A-Group]\n<40>cheap\n[G\\B-Group]\n<60>pills\n", "old (80);*G-B-A (150)"},
  };
  for (const auto& c : cases) {
    GroupMessage message((std::string("[&Groups]\n<150>G\n") + c.dictionary).c_str());
    message.scan.fullCheck = true;
    // Earlier evidence must not help a group: 99 + 80 would be far above the limit, yet the second
    // case doesn't fire.
    message.evidence.add(80, "old");
    // A case whose cause is still only "old (80)" is one in which no group fired, so the table
    // needs no column for the result.
    EXPECT_EQ(checkWordGroups(message, message.evidence, "Groups"), std::string_view(c.cause) != "old (80)")
        << c.dictionary;
    EXPECT_EQ(message.causes(), c.cause) << c.dictionary;
  }
}

TEST(WordGroups, WhatPerhapsNobodySeesSpeaksOnlyAgainstAMessage) {
  GroupMessage message(
      "[&Groups]\n<150>G\n[G-Group]\n<&30>cheap\n<40>refill\n<-90>minutes\n[Bad]\n<&20>cheap\n<7>refill\n"
      "<-9>minutes\n");
  for (const char* word : {"minutes", "cheap", "refill", "refill"})
    message.body.unsureWords.append(toBlock(word));
  // Words that no list holds; so many of them must change neither the hits nor the scores below.
  for (uint32_t i = 0; i < 2000; ++i) message.body.unsureWords.append(toBlock("word"));
  const SoughtWords words(message.body);
  // "cheap" counts for its two places in the body and not again for the unsure one, "refill" once,
  // and the -9 of "minutes" is left out, as it stands only among the unsure words: 2 * 20 + 7 =
  // 47.
  EXPECT_EQ(checkKeywordBlockList(message, message.evidence, "Bad", words, 0, false, ""), 47);
  EXPECT_EQ(message.causes(), "cheap2x (40);refill (7)");
  // 2 * 30 + 40 = 100 just fires; had the -90 of "minutes" counted, 10 would be left.
  EXPECT_TRUE(checkWordGroups(message, message.evidence, "Groups"));
  EXPECT_THAT(message.field("WordGroup"),
              ElementsAre("[G-Group] (BodyWords) &30 : cheap", "[G-Group] (BodyWords) 40 : refill"));
}

// Letters of 300 words and more, of which one has something to hide.
TEST(WordGroups, NothingIsHiddenInALongText) {
  // Builds a body of `before` times "hello", then "cheap" and "pills", then `behind` times "word".
  // The two bad words give 120 and "hello" takes 40 off, once however often it stands there, so
  // the group fires only where a stretch of text has both bad words and no "hello".
  const auto fires = [](uint32_t before, uint32_t behind, const char* group) {
    TestMessage message(std::string("[&Groups]\n<150>") + group +
                        "\n[G-Group]\n<60>cheap\n<60>pills\n<-40>hello\n");
    const auto append = [&](uint32_t count, const char* word) {
      while (count--) message.body.words.append(toBlock(word));
    };
    append(before, "hello");
    append(1, "cheap");
    append(1, "pills");
    append(behind, "word");
    return checkWordGroups(message, message.evidence, "Groups");
  };
  EXPECT_TRUE(fires(0, 0, "G"));
  EXPECT_FALSE(fires(1, 0, "G"));
  // The second block of 300 words begins with "cheap", so it holds 60 + 60 and none of the praise
  // before it.
  EXPECT_TRUE(fires(300, 0, "G"));
  EXPECT_TRUE(fires(600, 3000, "G"));
  // The `+` before the name has the whole body judged at once: 120 - 40 = 80.
  EXPECT_FALSE(fires(600, 0, "+G"));  // as one text
  // "cheap" is the 300th word and "pills" the 301st: the first block gets 60 - 40, the second 60,
  // and the whole text 80.
  EXPECT_FALSE(fires(299, 0, "G"));   // parted between two blocks
}

// In the first two cases the praise comes to -360, but as 125 fires and 124 doesn't, it takes off
// just 25. A rule of the group counts in full: 150 - 60 = 90. Of the claims in one section only
// the strongest that holds counts, 150 - 50 = 100, but those of two sections add up: 150 - 50 - 1
// = 99.
TEST(WordGroups, PraiseAndClaimsDontAddUp) {
  const struct {
    const char* dictionary;
    bool fires;
  } cases[] = {
      {"[G-Group]\n<124>cheap\n<-30>pills\n<-30>offer\n<-300>doctor\n", false},
      {"[G-Group]\n<125>cheap\n<-30>pills\n<-30>offer\n<-300>doctor\n", true},
      {"[G-Group]\n<150>cheap\n[^G-GroupRegex]\n<-60>r: (Version=.)\n", false},
      {"[G-Group]\n<150>cheap\n[&G-Claims]\nA\n[^A]\n<-30>a: (Version=.)\n<-50>b: (Version=.)\n<-40>c: "
       "(Version=.)\n"
       "<-99>d: (Subject=.)\n",
       true},
      {"[G-Group]\n<150>cheap\n[&G-Claims]\nA\nB\n[^A]\n<-50>a: (Version=.)\n[^B]\n<-1>b: (Version=.)\n",
       false},
  };
  for (const auto& c : cases) {
    GroupMessage message((std::string("[&Groups]\n<150>G\n") + c.dictionary).c_str());
    EXPECT_EQ(checkWordGroups(message, message.evidence, "Groups"), c.fires) << c.dictionary;
  }
}

TEST(WordGroups, TheFirstOutweighsEarlierEvidence) {
  GroupMessage message(
      "[&Groups]\n<120>+G\n<180>H\n<5>G\n[G-Group]\n<100>cheap\n[^G-Regex]\n<5>r: "
      "(Version=.)\n[H-Group]\n(~)<100>cheap\n<-1>pills\n<1>"
      "offer\n");
  message.evidence.add(80, "old");
  EXPECT_TRUE(checkWordGroups(message, message.evidence, "Groups"));
  // The old 80 is gone from cause and score, and 120 + 180 = 300 ends the search, so the third
  // group, `G` with 5, isn't tried although its words are there. In the table of cases above,
  // where `fullCheck` is set and the group has no `+`, the old cause stays.
  EXPECT_EQ(message.causes(), "*+G (120);*H (180)");  // the threshold is reached
  EXPECT_EQ(message.evidence.score, 300);
  EXPECT_THAT(message.field("WordGroup"),
              ElementsAre("[G-Group] (BodyWords) 100 : cheap", "[G-Regex] 5 : r",
                          "[H-Group] (SubjectWords) 1 : offer", "[H-Group] (BodyWords) 100 : (~)cheap",
                          "[H-Group] (BodyWords) -1 : pills"));
  // What was displaced isn't lost: the notes keep it, with the cause and score it had.
  EXPECT_EQ(message.evidence.groupNotes, "G stands for what was found before, too:\nold (80)\n");
  // A list of groups that the dictionary doesn't have fires nothing.
  EXPECT_FALSE(checkWordGroups(message, message.evidence, "Other"));
}

}  // namespace
