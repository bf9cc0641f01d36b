/*
 * Checks that points move score, subtotals, state and cause together, and that a saved Scoring
 * brings them back.
 */
#include "message/evidence.h"

#include <gtest/gtest.h>

namespace {

TEST(Scoring, EvidenceMovesTheScoreAndIsTold) {
  // 49 is just below heavy evidence and counts ten times, 50 counts four times. A count of 0 is
  // still told, while 0 points are not.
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
  for (const auto& c : cases) {
    Evidence evidence;
    EXPECT_EQ(evidence.add(c.points, "x", c.count), c.total) << c.cause;
    EXPECT_EQ(evidence.score, c.total) << c.cause;
    EXPECT_EQ(evidence.cause, c.cause);
  }
}

TEST(Scoring, SpamStaysSpam) {
  Evidence evidence;
  evidence.add(99, "a");
  EXPECT_EQ(evidence.spamState, QX_CLEAN);
  // 99 + 1 reaches kSpamScore exactly.
  evidence.add(1, "b");
  EXPECT_EQ(evidence.spamState, QX_SPAM);
  evidence.subtotalSelect = true;
  // The score falls to 40, yet the state holds.
  evidence.add(-60, "c");
  EXPECT_EQ(evidence.spamState, QX_SPAM);
  EXPECT_EQ(evidence.cause, "a (99);b (1);c (-60)");
  EXPECT_EQ(evidence.subtotalA, -60);
  EXPECT_EQ(evidence.subtotalB, 100);

  evidence.spamState = QX_VIRUS;
  evidence.add(100, "d");
  EXPECT_EQ(evidence.spamState, QX_VIRUS);
}

TEST(Scoring, CanBeTakenBack) {
  Evidence evidence;
  // The length is given so that the NUL and "b" are in the label; the cause must end at "a".
  evidence.add(40, std::string_view("a\0b", 3));
  const Scoring before = evidence;
  evidence.subtotalSelect = true;
  evidence.add(70, "c");
  // 40 + 70, with the 70 in subtotalA because the switch was set in between.
  EXPECT_EQ(evidence.scoreText().view(), "0110;0070;0040");
  evidence.restore(before);
  EXPECT_EQ(evidence.cause, "a (40)");
  EXPECT_EQ(evidence.scoreText().view(), "0040;0000;0040");
  EXPECT_EQ(evidence.spamStateText().view(), "0");
}

}  // namespace
