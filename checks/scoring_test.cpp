/*
 * Checks how rule and keyword sections of a small dictionary, written into each test, score a
 * message. A test runs a function on the message and its own evidence, then compares the return
 * value and the causes, which list each label with its points. Evidence stays in the message
 * between calls, and some tests rely on that.
 */
#include "checks/scoring.h"

#include "checks/checks.h"
#include "message/testmessage.h"

namespace {

struct ScoredMessage : TestMessage {
  explicit ScoredMessage(const char* dictionary) : TestMessage(dictionary) {
    header.hdrSubject = toBlock("cheap pills");
  }
};

TEST(RuleSections, SectionsScoreUpToTheThreshold) {
  const char* const dictionary =
      "[^Test]\n<60>a: (Subject=cheap)\n<10>b: (Subject=none)\n<240>c: (Subject=pills)\n<5>d: (Subject=p)\n";
  ScoredMessage all(dictionary);
  EXPECT_EQ(checkRuleSection(all, all.evidence, "Test", false), 3);
  EXPECT_EQ(all.causes(), "^a (60);^c (240);^d (5)");

  ScoredMessage stopping(dictionary);
  EXPECT_EQ(checkRuleSection(stopping, stopping.evidence, "Test", true), 2);
  EXPECT_EQ(stopping.causes(), "^a (60);^c (240)");
  // The score is still 300 from the first run (60 + 240), so the threshold is reached before a
  // rule is tried.
  EXPECT_EQ(checkRuleSection(stopping, stopping.evidence, "Test", true), 0);
  EXPECT_EQ(checkRuleSection(stopping, stopping.evidence, "Other", true), 0);
}

TEST(RuleSections, ARuleCanOpenASection) {
  // "@Inner" holds and adds its 45 to the 5 of the rule inside. Each "@Test" leads back to a
  // section that is already running and adds nothing, and "@Closed" doesn't hold, so b is never
  // reached.
  ScoredMessage message(
      "[^Test]\n<45>@Inner: (Subject=cheap)\n<1>@Test: (Subject=cheap)\n<2>@Closed: (Subject=none)\n"
      "[^Inner]\n<5>a: (Subject=pills)\n<7>@Test: (Subject=pills)\n[^Closed]\n<1>b: (Subject=pills)\n");
  EXPECT_EQ(checkRuleSection(message, message.evidence, "Test", false), 1);
  EXPECT_EQ(message.causes(), "^Inner--a (50)");
}

TEST(RuleSections, BothRegexSectionsRun) {
  ScoredMessage message("[^=SpamRegex]\n<10>a: (Subject=cheap)\n[^=UceRegex]\n<10>b: (Subject=cheap)\n");
  checkRegex(message, message.evidence);
  EXPECT_EQ(message.causes(), "^a (10);^b (10)");
}

TEST(KeywordSections, KeywordsFoundScoreFurtherFromZero) {
  TestMessage message("[Words]\n<&100>money\n<-100>invoice\n<0>offer\n<9>other\n");
  const TBLOCKVECT words(toBlock("money\ninvoice\noffer\nmoney"), true, false);
  const TQKSECTION* section = message.dico->sectionByName("Words");
  // Nothing has been searched yet, so no line has a match to score.
  EXPECT_EQ(addSectionScore(message, message.evidence, section, -20, ""), 0);
  message.dico.findKeywords(section, words);
  // "money" is there twice: 2 * (100 + 20) = 240. "other" isn't among the words and adds nothing.
  EXPECT_EQ(addSectionScore(message, message.evidence, section, -20, " here"), 240 - 120 + 20);
  EXPECT_EQ(message.causes(), "money here2x (240);invoice here (-120);offer here (20)");
  EXPECT_EQ(addSectionScore(message, message.evidence, nullptr, 0, ""), 0);
}

}  // namespace
