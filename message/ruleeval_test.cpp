/*
 * Evaluates small dictionaries against one fixed message and checks joins, remembered answers,
 * scoring, nested sections and profile words. The message's fields are filled directly instead of
 * being parsed, so a test knows exactly which values a criterion sees. Rules run unfiltered until
 * buildProfils() settles the filter. Since answers are remembered, a test that changes the message
 * must also have the use counts cleared to see an effect.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/testing.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A message whose Subject words, Tokens and headers are set by hand.
struct RuleMessage : TestMessage {
  explicit RuleMessage(const char* dictionary) : TestMessage(dictionary) {
    for (const char* token : {"one", "two", "three"}) tokens.append(toBlock(token));
    hdrSubject = toBlock("cheap pills");
    msg.headerLines.append(toBlock("X-A: red"));
    msg.headerLines.append(toBlock("X-B: blue"));
  }
};

TEST(Rules, CriteriaAreJoined) {
  const struct {
    const char* rule;
    bool holds;
  } cases[] = {
      {"r: (Subject=cheap)", true},
      {"r: (Subject=none)", false},
      {"r: (Subject=none)|(Subject=cheap)", true},
      {"r: (Subject=cheap)&(Subject=none)", false},
      {"r: (Subject=cheap)+(Subject=pills)", true},
      {"r: (Subject=none)&(Subject=cheap)|(Subject=cheap)", false},
      {"r: ((Subject=none)|(Subject=cheap))+(Subject=pills)", true},
      // "&" asks about the values that the criterion before matched, "+" about all.
      {"r: (Tokens=^t)&(Tokens=^o)", false},
      {"r: (Tokens=^t)+(Tokens=^o)", true},
      {"r: (Tokens=^t)&(Tokens=o$)", true},
      {"r: (Tokens=^t)&(Subject=cheap)&(Tokens=^o)", true},
      {"r: (Tokens,Subject=^one)&(Tokens=^t)", true},
      {"r: (@X-A=red)&(@X-B=blue)", true},
      {"r: (@X-A=red)&(@X-A=blue)", false},
      {"r: (Counted$=*)", true},
      {"r: (2<Counted$=*)", true},
      {"r: (3<Counted$=*)", false},
      {"r: (2=Counted$=a*)", true},
      {"r: (Counted$=c)", false},
      {"r: (Counted$=*)&(Subject=cheap)", true},
  };
  for (const auto& c : cases) {
    // In Counted the rules a, b and ab hold and c doesn't. That makes three matches, so "2<" holds
    // and "3<" fails, and a* finds exactly two.
    const std::string dictionary = std::string("[^Test]\n") + c.rule +
                                   "\n[^Counted]\na: (Subject=cheap)\nb: (Subject=pills)\n"
                                   "c: (Subject=none)\nab: (Subject=p)\n";
    RuleMessage message(dictionary.c_str());
    EXPECT_EQ(message.testRuleSection("Test"), c.holds) << c.rule;
    message.buildProfils();  // from here on rules are filtered
    // The use counts are cleared because the answer from the first call would otherwise be
    // returned without asking the filter. The filter may save work but must not change a result.
    EXPECT_EQ(message.testRuleSection("Test", nullptr, nullptr, true), c.holds) << c.rule;
    message.setDictionary(HSTUFF::load(testImage(dictionary.c_str())));  // not compiled beforehand
    EXPECT_EQ(message.testRuleSection("Test"), c.holds) << c.rule;
  }
}

TEST(Rules, AnswersAreRememberedForTheMessage) {
  RuleMessage message("[^Test]\n<5>first: (Subject=none)\n<7>second: (Subject=cheap)\n");
  TBLOCK name;
  int32_t points = 1;
  EXPECT_TRUE(message.testRuleSection("Test", &name, &points));
  EXPECT_EQ(name.view(), "second");
  EXPECT_EQ(points, 7);

  // The first rule would hold from here on, but both its refusal and the second rule's success are
  // remembered until the call that resets them.
  message.hdrSubject = toBlock("none");
  EXPECT_TRUE(message.testRuleSection("Test", &name));
  EXPECT_EQ(name.view(), "second");
  EXPECT_TRUE(message.testRuleSection("Test", &name, &points, true));
  EXPECT_EQ(name.view(), "first");

  EXPECT_FALSE(message.testRuleSection("Other", &name, &points));
  // A section that doesn't exist still sets the points to 0, so the 7 from before can't be
  // mistaken for a result.
  EXPECT_EQ(points, 0);
}

TEST(Rules, SectionsScoreUpToTheThreshold) {
  const char* const dictionary =
      "[^Test]\n<60>a: (Subject=cheap)\n<10>b: (Subject=none)\n<240>c: (Subject=pills)\n<5>d: (Subject=p)\n";
  RuleMessage all(dictionary);
  EXPECT_EQ(all.checkRuleSection("Test", false), 3);
  EXPECT_EQ(all.causes(), "^a (60);^c (240);^d (5)");

  RuleMessage stopping(dictionary);
  // The run ends after c, at 60 + 240 = 300 points, and d isn't asked.
  EXPECT_EQ(stopping.checkRuleSection("Test", true), 2);
  EXPECT_EQ(stopping.causes(), "^a (60);^c (240)");
  // The score is already at the threshold, so the section returns 0 before it looks at a rule,
  // although a and c still hold.
  EXPECT_EQ(stopping.checkRuleSection("Test", true), 0);
  EXPECT_EQ(stopping.checkRuleSection("Other", true), 0);
}

TEST(Rules, ARuleCanOpenASection) {
  RuleMessage message(
      "[^Test]\n<45>@Inner: (Subject=cheap)\n<1>@Test: (Subject=cheap)\n<2>@Closed: (Subject=none)\n"
      "[^Inner]\n<5>a: (Subject=pills)\n<7>@Test: (Subject=pills)\n[^Closed]\n<1>b: (Subject=pills)\n");
  // Just a counts, with 45 + 5 = 50 points. Both @Test rules hold, but Test is already open and so
  // adds nothing, and Closed is never entered because its opening rule fails.
  EXPECT_EQ(message.checkRuleSection("Test", false), 1);
  EXPECT_EQ(message.causes(), "^Inner--a (50)");
}

TEST(Rules, TheFirstRuleThatHoldsIsNamed) {
  RuleMessage message(
      "[^Test]\n<-1>white: (Subject=cheap)\n<1>black: (Subject=cheap)\n<1>c: (Subject=cheap)\n"
      "[^None]\n<1>a: (Subject=none)\n");
  STR name = "old";
  // After white the sum is -1, after black it is 0, which ends the run with two matches. The rule
  // c isn't reached.
  EXPECT_EQ(message.matchRuleSection("Test", name), 2);
  EXPECT_EQ(name, "black");
  // The name from the call before must be gone when nothing holds.
  EXPECT_EQ(message.matchRuleSection("None", name), 0);
  EXPECT_EQ(name, "");
}

TEST(Rules, ProfilesComeFromTheHostAndFromRules) {
  RuleMessage message(
      "[^AutoProfils]\nA: (Subject=cheap)\na: (Subject=cheap)\nC: (Subject=none)\n"
      "[^Profils]\nD: (Profil=^a$)\n");
  message.profiles = " A , ,B,A ";
  message.buildProfils();
  // The host's second A stays. The rule A adds nothing, while a counts as a different word, and D
  // holds only because AutoProfils has already added that a.
  EXPECT_THAT(texts(message.profil), ElementsAre("A", "B", "A", "a", "D"));
  message.hdrSubject = {};
  message.profiles.clear();
  // With no host words and an empty Subject nothing may remain, which also shows that the
  // remembered answers were dropped.
  message.buildProfils();
  EXPECT_THAT(texts(message.profil), IsEmpty());
}

TEST(Rules, BothRegexSectionsRun) {
  RuleMessage message("[^=SpamRegex]\n<10>a: (Subject=cheap)\n[^=UceRegex]\n<10>b: (Subject=cheap)\n");
  EXPECT_TRUE(message.checkRegex(true));
  EXPECT_EQ(message.causes(), "^a (10);^b (10)");
}

}  // namespace
