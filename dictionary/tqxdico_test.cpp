/*
 * Checks the sums, reports and clearing of line counters, the compiled patterns, and the answers
 * without a dictionary. The fixture loads a small dictionary with keywords, texts, rules and a
 * list of sections. Its helpers set counters by hand instead of matching texts, and the tests then
 * ask for scores or clear some of the counters.
 */
#include "dictionary/tqxdico.h"

#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"

namespace {

class TQXDICOTest : public testing::Test {
 protected:
  // The list All names itself as well, so a walk through it has to end and must not count a
  // section twice. Rules isn't in it.
  TQXDICO dico_{HSTUFF::load(testImage(
      "[Words]\n(~+)<10>free\n<&5>money\n<-3>gift\n[#Strings]\n<7>abc\n[^Rules]\n<300>Forged: From=x\n"
      "<20>Quiet: From=y\n[&All]\nWords\nStrings\nAll\n"))};

  KwCounters& line(const SectionName& section, uint32_t i) {
    return dico_.counters(dico_->lines(dico_->sectionByName(section)).first[i]);
  }
  void set(const SectionName& section, uint32_t i, KwCounters counters) {
    // Match starts at 0 because addMatch adds to it. It isn't written directly, since the
    // dictionary also keeps a list of the lines that matched, which has to agree with the
    // counters.
    line(section, i) = {0, counters.use, counters.tip};
    dico_.addMatch(dico_->lines(dico_->sectionByName(section)).first[i], counters.match);
  }
};

TEST_F(TQXDICOTest, SumsAndReportsMatchedLines) {
  set("Words", 0, {2, 2, 1});
  set("Words", 1, {3, 3, 0});
  set("Strings", 0, {1, 0, 0});
  set("Rules", 0, {4, 1, 0});
  EXPECT_EQ(dico_.sectionScore("Words"), 35);
  EXPECT_EQ(dico_.sectionScore("Other"), 0);

  // With factor 2, free gives 2 x 10 x 2 = 40 and money 3 x 5 = 15, together 55. Forged gives 300
  // despite its 4, which for a rule is a remembered result and no number of matches.
  const struct {
    SectionName section;
    const char *label, *tag;
    int32_t points;
    const char* report;
  } cases[] = {
      {"Words", nullptr, nullptr, 55, "10x2 : (~+)free\n&5 : money\n"},
      {"Words", "group", "Subject", 55, "[group] (Subject) 10x2 : (~+)free\n[group] (Subject) &5 : money\n"},
      {"Strings", nullptr, nullptr, 7, "7 : ()abc\n"},
      {"Rules", "group", "Subject", 300, "[group] 300 : Forged\n"},
      {"Rules", nullptr, nullptr, 300, "[] 300 : Forged\n"},
      {"All", "group", nullptr, 62, "[Words] 10x2 : (~+)free\n[Words] &5 : money\n[Strings] 7 : ()abc\n"},
      {"All", nullptr, nullptr, 62, "10x2 : (~+)free\n&5 : money\n7 : ()abc\n"},
      {"Other", nullptr, nullptr, 0, ""},
  };
  for (const auto& c : cases) {
    STR report, label(c.label);
    EXPECT_EQ(
        dico_.getSectionScore(dico_->sectionByName(c.section), 2, &report, c.label ? &label : nullptr, c.tag)
            .sum(),
        c.points);
    EXPECT_EQ(report, c.report);
  }
}

TEST_F(TQXDICOTest, ClearsCounters) {
  const auto setAll = [&] {
    for (SectionName section : {SectionName("Words"), SectionName("Strings"), SectionName("Rules")})
      set(section, 0, {1, 1, 1});
  };
  // Packs the counters into digits for match, use and tip: 110 means that only the tips were
  // cleared. This works because setAll sets each to 1.
  const auto state = [&](const SectionName& section) {
    const KwCounters& c = line(section, 0);
    return c.match * 100 + c.use * 10 + c.tip;
  };
  setAll();
  dico_.clearMatchCount(dico_->sectionByName("All"));
  EXPECT_EQ(state("Words"), 10);
  EXPECT_EQ(state("Strings"), 10);
  EXPECT_EQ(state("Rules"), 111);
  dico_.clearMatchCount(dico_->sectionByName("Rules"));
  EXPECT_EQ(state("Rules"), 10);
  setAll();
  dico_.clearTipCount(dico_->sectionByName("Words"));
  dico_.clearUseCount(dico_->sectionByName("Strings"));
  EXPECT_EQ(state("Words"), 110);
  EXPECT_EQ(state("Strings"), 101);
  dico_.clearUseCount(nullptr);
  EXPECT_EQ(state("Rules"), 101);
  dico_.clearcounts();
  EXPECT_EQ(state("Rules"), 0);
}

TEST_F(TQXDICOTest, PatternsAreThoseOfItsDictionary) {
  // Both dictionaries have their only line in the same place, so a pattern still kept from the
  // first would be taken for money and not fit.
  for (const std::string word : {"free", "money"}) {
    dico_.Init(HSTUFF::load(testImage(("[!Patterns]\n" + word + "\n").c_str())), nullptr);
    const TQKSECTION* section = dico_->sectionByName("Patterns");
    EXPECT_TRUE(dico_.compiled(*section, *dico_->lines(section).begin()).matches(toBlock(word)));
  }
}

TEST_F(TQXDICOTest, AnswersNegativelyWithoutADictionary) {
  dico_.Init(nullptr, nullptr);
  EXPECT_TRUE(dico_.empty());
  EXPECT_FALSE(dico_->sectionByName("Words"));
  EXPECT_EQ(dico_.sectionScore("Words"), 0);
  dico_.clearcounts();
  dico_.clearUseCount(nullptr);
}

}  // namespace
