/*
 * Pins down how evidence changes score, state, subtotals and cause text, each test on a
 * TestMessage of its own. Single pieces go straight to addToSpamScore; conditions and dictionary
 * sections reach it through checkCond and addSectionScore. The cause is compared as a whole
 * string, so the order of the pieces, the ";" between them and the absence of pieces that must not
 * score are checked along with the numbers.
 */
#include <gtest/gtest.h>

#include "message/testmessage.h"

namespace {

TEST(Scoring, EvidenceMovesTheScoreAndIsTold) {
  const struct {
    int32_t points;
    uint16_t count;
    int32_t total;
    const char* cause;
  } cases[] = {
      {7, 1, 7, "x (7)"},
      {10, 2, 20, "x2x (20)"},
      {49, 10, 490, "x10x (490)"},
      {50, 10, 200, "x4x (200)"},
      {-50, 10, -200, "x4x (-200)"},
      {5, 0, 0, "x (0)"},
      {0, 3, 0, ""},
      {INT32_MAX, 4, INT32_MAX, "x4x (2147483647)"},
  };
  // A fresh message for each case, so score and cause hold that one piece of evidence alone.
  for (const auto& c : cases) {
    TestMessage message;
    EXPECT_EQ(message.addToSpamScore(c.points, "x", c.count), c.total) << c.cause;
    EXPECT_EQ(message.score, c.total) << c.cause;
    EXPECT_EQ(message.causes(), c.cause);
  }
}

TEST(Scoring, SpamStaysSpam) {
  TestMessage message;
  message.addToSpamScore(99, "a");
  EXPECT_EQ(message.spamState, QX_CLEAN);
  // 99 + 1 reaches 100, the lowest score of spam.
  message.addToSpamScore(1, "b");
  EXPECT_EQ(message.spamState, QX_SPAM);
  // The 100 points so far went to subtotalB; from here on they go to subtotalA.
  message.subtotalSelect = true;
  message.addToSpamScore(-60, "c");
  EXPECT_EQ(message.spamState, QX_SPAM);
  EXPECT_EQ(message.causes(), "a (99);b (1);c (-60)");
  EXPECT_EQ(message.subtotalA, -60);
  EXPECT_EQ(message.subtotalB, 100);

  // The score goes from 40 to 140, past the threshold, and the virus verdict must still stand.
  message.spamState = QX_VIRUS;
  message.addToSpamScore(100, "d");
  EXPECT_EQ(message.spamState, QX_VIRUS);
}

TEST(Scoring, ConditionsScoreUnderTheirLabel) {
  TestMessage message;
  EXPECT_EQ(message.checkCond(7, 1, "plain"), 7);
  EXPECT_EQ(message.checkCond(0, 1, "plain"), 0);
  EXPECT_TRUE(message.checkCond(7, 1, "number", -3));
  EXPECT_TRUE(message.checkCond(7, 1, "detail", "of it"));
  EXPECT_TRUE(message.checkCond(7, 1, "all", 4, "of ", toBlock("them")));
  EXPECT_FALSE(message.checkCond(0, 1, "number", 3));
  // The conditions that were 0 have left nothing between the others.
  EXPECT_EQ(message.causes(), "plain (1);number-3 (1);detail of it (1);all4of them (1)");
}

TEST(Scoring, KeywordsFoundScoreFurtherFromZero) {
  TestMessage message("[Words]\n<&100>money\n<-100>invoice\n<0>offer\n<9>other\n");
  // "money" stands here twice, hence the "2x" and the doubled points below.
  const TBLOCKVECT words(toBlock("money\ninvoice\noffer\nmoney"), true, false);
  const TQKSECTION* section = message.dico->sectionByName("Words");
  // Nothing has been looked for yet, so no line has matches and the cause stays empty.
  EXPECT_EQ(message.addSectionScore(section, -20, ""), 0);
  message.dico.findKeywords(section, words);
  // 2 * (100 + 20) for money, -(100 + 20) for invoice and 0 + 20 for offer; "other" wasn't found.
  EXPECT_EQ(message.addSectionScore(section, -20, " here"), 240 - 120 + 20);
  EXPECT_EQ(message.causes(), "money here2x (240);invoice here (-120);offer here (20)");
  EXPECT_EQ(message.addSectionScore(nullptr, 0, ""), 0);
}

}  // namespace
