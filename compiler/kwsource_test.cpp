/*
 * Checks KwSource from source text to reports and finished image. A table of small sources is
 * compared with the reports as one string, so their number, order and severity matter as well as
 * their words. The other tests join two sources, open the image with setupKeywords and compare
 * sections, scores and places with what was written.
 */
#include "compiler/kwsource.h"

#include <gtest/gtest.h>

namespace {

// The reports on a source text, one a line; warnings begin with "?".
std::string reports(const char* text) {
  KwSource source;
  source.addText(toBlock(text), "t");
  BLOCK image;
  source.compile(image);
  std::string all;
  bool error = false;
  for (const KwReport& r : source.reports()) {
    all += (r.error ? "" : "?") + r.place + ": " + r.text + "\n";
    error |= r.error;
  }
  // Checked in every case: failed() must agree with the flags of the single reports.
  EXPECT_EQ(source.failed(), error);
  return all;
}

TEST(KwSource, ReportsFaultsWithTheirPlace) {
  const struct {
    const char *text, *reports;
  } cases[] = {
      {"[#A]\na\n[B]\n<5>b\n[patch #A]\n+b\n[patch #A]\n-a\n", ""},
      {"a\n[#A]\n", "t:1: line outside of a section\n"},
      {"[#A\na\n", "t:1: not a section's name\n"},
      {"[#A]\na\n\n[^a]\nb\n", "t:4: section ^a is also in t:1\n"},
      {"[A]\n<5O>a\n", "?t:2: score not read, it stays in the text\n"},
      {"[#A]\n\xE9t\xE9\n", "?t:2: not ASCII: only Windows-1252 would be understood\n"},
      {"[%A]\n1\n300\n", "t:3: malformed bytes\n"},
      {"[#A]\n[patch #A]\nb\n", "t:3: a patch line begins with +, ++, -, -- or =\n"},
      {"[patch #A]\n", "t:1: patch section without lines\n"},
      {"[A]\n$ifdef X\n$ifndef Y\n\n$endif\n", "t:2: missing $endif\n"},
      {"[A]\n<60cheap pills\n(~cheap pills\n <60>cheap\n  # our words\n<50>\n (a) b\n",
       "?t:2: score not read, it stays in the text\n?t:3: options not read, they stay in the text\n"
       "?t:4: a blank in front makes it text\n?t:5: a blank in front makes it text\n?t:6: nothing to look "
       "for\n"},
      {"[Patch Notes]\na\n", ""},
      {"[A]\n$include no.txt\na\n", "t:2: can't read no.txt\n"},
      {"\xEF\xBB\xBF[A]\r\nkey;note ; note\r\n[B];note\r\n<5>(~)b\r\n",
       "?t:2: a comment begins at the \";\": write \\; for the character\n"
       "?t:4: the letters in parentheses stand before the score\n"},
      {"\xFF\xFE[", "t: is in UTF-16, not in UTF-8\n"},
      {"[A]\n$foo\n", "t:2: unknown directive $foo; \\$ is the character itself\n"},
      {"[A]\na\nb\n[points A]\n<5>a\n<5>gone\nc\n",
       "t:7: no points\n?t:3: has no points: write some in front of it, or have them learned\n"},
      {"[A]\n(~)a\n(~)<5>b\n[points A]\n<5>a\n<6>a\n[points Aa]\n<5>a\n[patch B]\n+b\n[points B]\n<5>b\n",
       "?t:6: has points in t:5 already\n?t:7: no section Aa in these sources\n"
       "?t:11: no section B in these sources\n"
       "?t:2: has no points: write some in front of it, or have them learned\n"},
  };
  for (const auto& c : cases) {
    // Shows the source text when a case fails, as all cases share one expectation.
    SCOPED_TRACE(c.text);
    EXPECT_EQ(reports(c.text), c.reports);
  }
}

TEST(KwSource, JoinsSourcesAndPutsPatchesLast) {
  KwSource source;
  // The patch stands before its section and even in an earlier source. The 300 is malformed and
  // will be dropped.
  source.addText(toBlock("$set High=70\n[patch #B]\n++b\n[%A]\n1\n300\n2\n"), "one");
  source.addText(toBlock("\n[#B]\n<High>x\n"), "two");
  BLOCK bytes;
  source.compile(bytes);
  const TQKFILE* image = setupKeywords(bytes);
  ASSERT_TRUE(image);
  ASSERT_EQ(image->sectionCount, 3u);
  // The order is now [%A], [#B], [patch #B].
  EXPECT_EQ(image->sections()[2].flags, kwPatch);
  // The lines are 1 and 2 of [%A], then x, then the patch's b.
  ASSERT_EQ(image->lineCount, 4u);
  // High was set in the first source and is used in the second.
  EXPECT_EQ(image->lines()[2].score, 70);
  EXPECT_EQ(source.placeOfLine(1), "one:7");
  // The empty first line is not put out but still counts in the numbering.
  EXPECT_EQ(source.placeOfLine(2), "two:3");
  EXPECT_EQ(source.placeOfLine(3), "one:3");
}

// Whatever comes first; points that stand in a line hold.
TEST(KwSource, GivesPointsToLinesOfOtherSources) {
  KwSource source;
  source.addText(
      toBlock(
          "[points A]\n<5>cheap meds\n<6>own\n[points ^R]\n<-7>One\n[points B]\n<8>#+meds\n<9>(~+)meds\n"),
      "points");
  // Each line tests one way to find points: past a comment, with a score of its own, by a rule's
  // name, behind a backslash, and with a blank after the options.
  source.addText(
      toBlock("[A]\ncheap meds; a note\n<60>own\n[^R]\nOne: Subject=a:b\n[B]\n\\#+meds\n(~+) meds\n"),
      "lines");
  BLOCK bytes;
  source.compile(bytes);
  // Points that go unused, like "<6>own", are no fault either.
  EXPECT_TRUE(source.reports().empty());
  const TQKFILE* image = setupKeywords(bytes);
  ASSERT_TRUE(image);
  ASSERT_EQ(image->sectionCount, 3u);
  // The 60 is the line's own score, which wins over the 6.
  const std::vector scores = {5, 60, -7, 8, 9};
  ASSERT_EQ(image->lineCount, scores.size());
  for (size_t i = 0; i < scores.size(); ++i) EXPECT_EQ(image->lines()[i].score, scores[i]) << i;
  // The options survive having the score put in behind them.
  EXPECT_EQ(image->lines()[4].flags, moNear | moUseless);
  EXPECT_EQ(source.placeOfLine(2), "lines:5");
}

}  // namespace
