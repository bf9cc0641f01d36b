/*
 * Runs the filters and the whole verdict on small messages with dictionaries written in the test,
 * and compares causes, state and subtotals. Several rules get points at or next to the thresholds
 * of 100 and 300, so that the text of the causes shows which checks ran and which were ended or
 * undone.
 */
#include "checks/filters.h"

#include "checks/testcheck.h"
#include "checks/verdict.h"

namespace {

constexpr const char* subjectX = "Subject: x\r\n\r\n";

TEST(Filters, SwitchSectionsUndoWhatAFilterScored) {
  // The last case has a No- section that doesn't hold and an Only- section that doesn't either;
  // the second alone is enough to undo.
  const struct {
    const char* switches;
    bool counts;
  } cases[] = {
      {"", true},
      {"[^No-Regex]\non: (Version=.)\n", false},
      {"[^No-Regex]\non: (Subject=y)\n", true},
      {"[^Only-Regex]\non: (Subject=x)\n", true},
      {"[^Only-Regex]\non: (Subject=y)\n", false},
      {"[^No-Regex]\non: (Subject=y)\n[^Only-Regex]\non: (Subject=y)\n", false},
  };
  for (const auto& c : cases) {
    TestMessage message(std::string("[^=SpamRegex]\n<150>rule: (Subject=x)\n") + c.switches);
    message.read(subjectX);
    // Points from before the filter must survive: undoing returns to the earlier state, not to
    // zero.
    message.evidence.add(10, "before");
    checkBlack(message, message.evidence);
    EXPECT_EQ(message.causes(), c.counts ? "before (10);^rule (150)" : "before (10)") << c.switches;
    // 10 and 150 make 160, which is spam; after the undoing the state has to be clean again, not
    // just the score.
    EXPECT_EQ(message.evidence.spamState, c.counts ? QX_SPAM : QX_CLEAN);
    EXPECT_EQ(message.evidence.subtotalB, message.evidence.score);
  }
}

TEST(Filters, WhiteChecksAreForMailBetweenTheThresholds) {
  const struct {
    const char* score;
    bool full;
    const char* causes;
  } cases[] = {
      {"99", false, "^black (99)"},
      {"100", false, "^black (100);^white (-50)"},
      {"299", false, "^black (299);^white (-50)"},
      {"300", false, "^black (300)"},
      {"99", true, "^black (99);^white (-50)"},
      {"300", true, "^black (300);^white (-50)"},
  };
  for (const auto& c : cases) {
    TestMessage message("[^=SpamRegex]\n<" + std::string(c.score) +
                        ">black: (Subject=x)\n[^=WhiteRegex]\n<-50>white: (Subject=x)\n");
    message.read(subjectX);
    message.scan.fullCheck = c.full;
    checkSpam(message, message.evidence);
    EXPECT_EQ(message.causes(), c.causes);
    // The score is below that of the black rule just when the white rule ran, and its -50 must
    // then stand in subtotalA.
    EXPECT_EQ(message.evidence.subtotalA, message.evidence.score < std::atoi(c.score) ? -50 : 0);
  }
}

TEST(Filters, ThresholdEndsRulesUnlessAllAreWanted) {
  // HeaderRegex belongs to the header filters and the other two to checkBlack; calling both in
  // that order lets one expectation serve all three.
  for (const char* section : {"HeaderRegex", "SpamRegex", "UceRegex"})
    for (const bool full : {false, true}) {
      TestMessage message(std::string("[^=") + section + "]\n<300>a: (Subject=x)\n<10>b: (Subject=x)\n");
      message.read(subjectX);
      message.scan.fullCheck = full;
      checkHeaderFilters(message, message.evidence);
      checkBlack(message, message.evidence);
      EXPECT_EQ(message.causes(), full ? "^a (300);^b (10)" : "^a (300)") << section;
    }
}

TEST(Filters, HonestMailIsKnownByWordsAndProgramsAndLists) {
  // Ten unrelated words beside the one that counts: the subject then looks padded, and
  // NoAntiBayesWhiteWords must give nothing.
  const std::string random = "river stone window garden table PENCIL yellow house bridge carpet";
  // The last case expects points with an empty name: the silent section scores without telling
  // why.
  const struct {
    std::string text, dictionary;
    const char* causes;
  } cases[] = {
      {"List-Id: <talk.a.com>\r\nX-BeenThere: talk@a.com\r\nPrecedence: list\r\nList-Unsubscribe: "
       "<x>\r\n\r\n",
       "", "MailingList (-100)"},
      {"Subject: minutes\r\n\r\nThe minutes", "[WhiteWords]\n<-10>minutes\n",
       "minutes in subject (-30);minutes (-10)"},
      {"Subject: minutes\r\n\r\nThe minutes", "[NoAntiBayesWhiteWords]\n<-10>minutes\n",
       "minutes in subject (-30);minutes (-10)"},
      {"Subject: minutes " + random + "\r\n\r\nHi", "[NoAntiBayesWhiteWords]\n<-10>minutes\n", ""},
      {"Content-Type: text/html\r\n\r\n<html><head><meta name=generator content=Good></head><body>Hi",
       "[#WhiteHtmlMetaSilent]\n<-20>generator=Good\n", " (-20)"},
  };
  for (const auto& c : cases) EXPECT_EQ(causesOf(checkWhite, c.text, c.dictionary), c.causes) << c.text;
}

TEST(Filters, RulesCanEndTheChecksEarly) {
  const struct {
    const char *sections, *causes;
  } cases[] = {
      {"[^EverWhiteRegex]\n<-300>friend: (Subject=x)\n", "EverWhite--friend (-300)"},
      {"[^No-Spam]\non: (Subject=x)\n", ""},
      {"[^=SpamRegexBeforeWhite]\n<300>first: (Subject=x)\n", "^first (300)"},
      {"[^=SpamRegexBeforeWhite]\n<299>first: (Subject=x)\n", "^first (299);^last (10)"},
  };
  for (const auto& c : cases) {
    // The rule named last is in every dictionary, so its absence shows that the checks ended
    // before it. A score of 300 ends them, 299 doesn't.
    TestMessage message(std::string("[^=SpamRegex]\n<10>last: (Subject=x)\n") + c.sections);
    message.read(subjectX);
    checkSpam(message, message.evidence);
    EXPECT_EQ(message.causes(), c.causes);
  }
}

}  // namespace
