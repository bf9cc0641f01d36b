/*
 * Asks small dictionaries about a message with hand-set fields, through its `rules` member. The
 * cases cover joined criteria, unsure text, remembered answers, the naming of rules and profile
 * words. Several tests ask twice, before and after settleFacts(), because the filter must give the
 * same answers as full evaluation. Between the two, forget() has to drop the remembered answer, or
 * the second question would prove nothing.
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
  // The three tokens are chosen so that ^t fits two of them and ^o one, which tells "&" from "+"
  // in the cases below.
  explicit RuleMessage(const char* dictionary) : TestMessage(dictionary) {
    for (const char* token : {"one", "two", "three"}) body.tokens.append(toBlock(token));
    header.hdrSubject = toBlock("cheap pills");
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
    // Three rules of Counted hold: a, b and ab. So "2<" is met and "3<" isn't, "2=" fits a* with a
    // and ab, and the name c finds nothing because its rule fails.
    const std::string dictionary = std::string("[^Test]\n") + c.rule +
                                   "\n[^Counted]\na: (Subject=cheap)\nb: (Subject=pills)\n"
                                   "c: (Subject=none)\nab: (Subject=p)\n";
    RuleMessage message(dictionary.c_str());
    EXPECT_EQ(message.rules.hold("Test"), c.holds) << c.rule;
    message.settleFacts();  // from here on rules are filtered
    message.rules.forget(message.dico->sectionByName("Test"));
    EXPECT_EQ(message.rules.hold("Test"), c.holds) << c.rule;
    // The new dictionary brings its own counters, so the rule is evaluated once more, this time
    // compiled on demand.
    message.setDictionary(HSTUFF::load(testImage(dictionary.c_str())));  // not compiled beforehand
    EXPECT_EQ(message.rules.hold("Test"), c.holds) << c.rule;
  }
}

// The word viagra occurs only in the unsure text. Rules with a positive score find it, even inside
// a group, while those with 0 or -1 don't. Criteria that more values could spoil or distort go by
// the sure content: "<>hello" must fail, and the length 12 of "cheap\nviagra" (5 + 1 + 6) must not
// be measured.
TEST(Rules, SeeWhatPerhapsNobodySeesWhenTheySpeakAgainstAMessage) {
  const struct {
    const char* rule;
    bool holds;
  } cases[] = {
      {"<1>r: Content=viagra", true},
      {"<1>r: Lines=^viagra$", true},
      {"<1>r: (Subject=cheap)+((Subject=none)|(Content=viagra))", true},
      {"<0>r: Content=viagra", false},
      {"<-1>r: Content=viagra", false},
      {"<1>r: 0=Content=viagra", true},
      {"<1>r: Content<>hello", false},
      {"<1>r: len(Content)=^12$", false},
  };
  for (const auto& c : cases) {
    RuleMessage message((std::string("[^Test]\n") + c.rule + "\n").c_str());
    message.body.content = toBlock("hello");
    message.body.unsure = "cheap\nviagra";
    EXPECT_EQ(message.rules.hold("Test"), c.holds) << c.rule;
    message.settleFacts();
    message.rules.forget(message.dico->sectionByName("Test"));
    // The filter has to search the unsure text as well, or it would refuse the first rule for want
    // of its literal.
    EXPECT_EQ(message.rules.hold("Test"), c.holds) << c.rule;
  }
}

TEST(Rules, AnswersAreRememberedForTheMessage) {
  RuleMessage message("[^Test]\n<5>first: (Subject=none)\n<7>second: (Subject=cheap)\n");
  const auto first = [&] { return std::string(message.rules.first("Test").name.view()); };
  EXPECT_EQ(first(), "second");
  EXPECT_EQ(message.rules.first("Test").line->score, 7);

  // Now the first rule would hold, yet the old answers for both rules stand until the section is
  // forgotten.
  message.header.hdrSubject = toBlock("none");
  EXPECT_EQ(first(), "second");
  message.rules.forget(message.dico->sectionByName("Test"));
  EXPECT_EQ(first(), "first");
  // A section that doesn't exist gives an empty match, not an error.
  EXPECT_FALSE(message.rules.first("Other"));
}

TEST(Rules, TheFirstRuleThatHoldsIsNamed) {
  RuleMessage message(
      "[^Test]\n<-1>white: (Subject=cheap)\n<1>black: (Subject=cheap)\n<1>c: (Subject=cheap)\n"
      "[^None]\n<1>a: (Subject=none)\n"
      "[^Sum]\n<-5>white: (Subject=cheap)\n<1>black: (Subject=cheap)\n<1>c: (Subject=cheap)\n"
      "[^Nested]\n<1>@None: (Subject=cheap)\n<-1>a: (Subject=cheap)\n<1>@None: (Subject=cheap)\n");
  EXPECT_EQ(message.rules.name("Test"), "black");
  // Judged alone, black has 1 point and ends the search. Summed with the -5 of white it would
  // stand at -4, and c would be named instead.
  EXPECT_EQ(message.rules.name("Sum"), "black");
  // None is opened twice without a match. The rule a has -1 point, so the search goes on past it,
  // and its name must survive the second opening.
  EXPECT_EQ(message.rules.name("Nested"), "a");
  EXPECT_EQ(message.rules.name("None"), std::nullopt);
}

TEST(Rules, ProfilesComeFromTheHostAndFromRules) {
  RuleMessage message(
      "[^AutoProfils]\nA: (Subject=cheap)\na: (Subject=cheap)\nC: (Subject=none)\n"
      "[^Profils]\nD: (Profil=^a$)\n");
  message.host.profiles = " A , ,B,A ";
  message.settleFacts();
  // The host's repeated A is kept and the blank entry dropped. The rule word a differs from A by
  // case and is added, and D depends on that a, so AutoProfils has to run before Profils.
  EXPECT_THAT(texts(message.host.profil), ElementsAre("A", "B", "A", "a", "D"));
  message.header.hdrSubject = {};
  message.host.profiles.clear();
  // Settling again must start from an empty list and fresh answers; with no Subject and no host
  // words nothing is left.
  message.settleFacts();
  EXPECT_THAT(texts(message.host.profil), IsEmpty());
}

}  // namespace
