/*
 * Checks how matching texts raises the counters of a dictionary's lines. Both tests read the
 * counters back as the section's score, so a line that counted twice shows as twice its points.
 */
#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"
#include "dictionary/tqxdico.h"

namespace {

TEST(Counting, CountsLinesOnceUnlessMulti) {
  // The same steps run for star patterns and for regexes, as both must count alike.
  for (const char* source : {"[#S]\n<5>*pdf\n<&7>*zip\n", "[!S]\n<5>pdf$\n<&7>zip$\n"}) {
    TQXDICO dico(testDictionary(source));
    const TQKSECTION* section = dico->sectionByName("S");
    const auto scan = [&](const char* text, bool reset) {
      const TQKLINE* line = section->kind == kwStrings ? dico.compareString(section, toBlock(text), reset)
                                                       : dico.compareRegex(section, toBlock(text), reset);
      return line ? line->score : 0;
    };
    EXPECT_EQ(scan("a.pdf", false), 5);
    EXPECT_EQ(scan("b.pdf", false), 0);
    EXPECT_EQ(scan("a.zip", false), 7);
    EXPECT_EQ(scan("b.zip", false), 7);
    // 5 + 7 + 7: b.pdf added nothing, since its line had matched before and lacks the multi mark.
    EXPECT_EQ(dico.sectionScore("S"), 19);
    EXPECT_EQ(scan("b.pdf", true), 5);
    EXPECT_EQ(dico.sectionScore("S"), 5);
    EXPECT_EQ(scan("", false), 0);
    // Questions to the index leave the counters alone.
    EXPECT_TRUE(dico->matchSection(section, toBlock("a.zip")));
    EXPECT_EQ(dico.sectionScore("S"), 5);
  }
}

TEST(Counting, ScanStringCountsEveryLine) {
  TQXDICO dico(testDictionary("[#S]\n<1>*a*\n<&2>*b*\n<4>*c*\n"));
  EXPECT_TRUE(dico.scanString("S", toBlock("abc"), false));
  EXPECT_EQ(dico.sectionScore("S"), 7);
  // The lines for a and c have counted already, and the multi line needs a b.
  EXPECT_FALSE(dico.scanString("S", toBlock("ac"), false));
  EXPECT_TRUE(dico.scanString("S", toBlock("ab"), false));
  // 7 + 2, as only the multi line may count again.
  EXPECT_EQ(dico.sectionScore("S"), 9);
  EXPECT_TRUE(dico.scanString("S", toBlock("a"), true));
  EXPECT_EQ(dico.sectionScore("S"), 1);
}

}  // namespace
