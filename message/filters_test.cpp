/*
 * Checks the order and the conditions in which filters score a message. Each case builds a
 * dictionary from text, parses the same short message and compares the causes, which list the
 * rules that scored in their order. One test calls a single filter directly, the others go through
 * checkSpam.
 */
#include "message/filters.h"

#include "message/testmessage.h"

namespace {

constexpr const char* subjectX = "Subject: x\r\n\r\n";

TEST(Filters, SwitchSectionsUndoWhatAFilterScored) {
  // "No-" cancels when its rule holds, "Only-" when its rule doesn't. In the last case "No-"
  // allows the points, but "Only-" still takes them away.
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
    TestMessage message((std::string("[^=SpamRegex]\n<150>rule: (Subject=x)\n") + c.switches).c_str());
    message.load(subjectX);
    message.parse(false);
    // These 10 points come from before the filter and must survive when its 150 are undone.
    message.addToSpamScore(10, "before");
    EXPECT_EQ(message.checkFilter(fRegex, nullptr, nullptr, false), c.counts ? 150 : 0) << c.switches;
    EXPECT_EQ(message.causes(), c.counts ? "before (10);^rule (150)" : "before (10)");
    EXPECT_EQ(message.spamState, c.counts ? QX_SPAM : QX_CLEAN);
    EXPECT_EQ(message.subtotalB, message.score);
  }
  TestMessage message;
  // The numbers just outside the table on either side.
  EXPECT_EQ(message.checkFilter(0, nullptr, nullptr, false), 0);
  EXPECT_EQ(message.checkFilter(fLoSeHa + 1, nullptr, nullptr, false), 0);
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
    TestMessage message(("[^=SpamRegex]\n<" + std::string(c.score) +
                         ">black: (Subject=x)\n[^=WhiteRegex]\n<-50>white: (Subject=x)\n")
                            .c_str());
    message.load(subjectX);
    message.parse(false);
    message.fullCheck = c.full;
    message.checkSpam({}, {});
    EXPECT_EQ(message.causes(), c.causes);
    // A final score below the black rule's points shows that the white rule ran, and then its -50
    // must be in the white subtotal.
    EXPECT_EQ(message.subtotalA, message.score < std::atoi(c.score) ? -50 : 0);
  }
}

TEST(Filters, RulesCanEndTheChecksEarly) {
  // With 300 points the first rule bails out before "last" is tried. With 299 the content filters
  // still run and add 10.
  const struct {
    const char *sections, *causes;
  } cases[] = {
      {"[^EverWhiteRegex]\n<-300>friend: (Subject=x)\n", "EverWhite--friend (-300)"},
      {"[^No-Spam]\non: (Subject=x)\n", ""},
      {"[^=SpamRegexBeforeWhite]\n<300>first: (Subject=x)\n", "^first (300)"},
      {"[^=SpamRegexBeforeWhite]\n<299>first: (Subject=x)\n", "^first (299);^last (10)"},
  };
  for (const auto& c : cases) {
    TestMessage message((std::string("[^=SpamRegex]\n<10>last: (Subject=x)\n") + c.sections).c_str());
    message.load(subjectX);
    message.parse(false);
    message.checkSpam({}, {});
    EXPECT_EQ(message.causes(), c.causes);
  }
}

}  // namespace
