/*
 * Tests merging and patching by compiling small source texts to images, feeding them to a TKwObj
 * and reading the written image back. A helper turns a patched section into a short string that
 * the table of cases compares. Further tests cover the order of patches and sections, a copy that
 * must equal its source, the limit on growth, and randomly damaged images, which may be refused
 * but must not lead to an unusable result. The last one looks at the signs that begin patch lines.
 */
#include "dictionary/tkwobj.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "dictionary/testimage.h"

namespace {

const TQKFILE* view(const BLOCK& image) {
  return reinterpret_cast<const TQKFILE*>(image.data());
}

// Section "S" with these lines, patched with others: its lines as scores and texts, or "fails".
std::string patched(const std::string& name, const std::string& lines, const std::string& patch) {
  // The tested section stands between two others, so an edit that spills over its borders would
  // show in its own lines or in the last line of the image.
  const BLOCK image = testImage(
      ("[#Before]\nx\n[" + name + "]\n" + lines + "[#After]\ny\n[patch " + name + "]\n" + patch).c_str());
  TKwObj merger;
  if (!merger.AddKwFile(view(image))) return "doesn't merge";
  if (!merger.ApplyPatch()) return "fails";
  BLOCK out;
  merger.WriteToStream(out);
  const TQKFILE* result = setupKeywords(out);
  if (!result) return "no image";
  // Three sections, not four: the patch itself must be gone from the result.
  EXPECT_EQ(result->sectionCount, 3u);
  EXPECT_TRUE(result->lineText(result->lines()[result->lineCount - 1]).equals(toBlock("y")));
  std::string text;
  const TQKSECTION& section = result->sections()[1];
  // Digests can't be turned back into texts, so their order is checked here and their number
  // stands for the content.
  if (section.hasDigests()) {
    EXPECT_TRUE(std::is_sorted(
        reinterpret_cast<const MD5::Digest*>(result->text(section.firstLine, 0).ptr),
        reinterpret_cast<const MD5::Digest*>(result->text(section.firstLine, 0).ptr) + section.lineCount));
    return std::to_string(section.lineCount);
  }
  for (uint32_t i = 0; i < section.lineCount; ++i) {
    const TQKLINE& line = result->lines()[section.firstLine + i];
    EXPECT_EQ(line.patchAction, 0);
    if (line.score) text += std::to_string(line.score);
    if (line.flags & KWLINEFLAGSTRING) {
      text.append(result->lineText(line).view());
    } else {
      // Shows just the first word of the first alternative of each term, so "buy > later" with its
      // score reads "100buylater".
      for (uint32_t t = 0; t < line.count; ++t)
        text.append(
            result->word(result->words()[result->alternatives()[result->terms()[line.first + t].first].first])
                .view());
    }
    text += '/';
  }
  return text;
}

// In the third case "-one" has no score and so takes the first of the two equal texts, the one
// with 50; "+new" then fills its place. In the fourth "--<60>one" names a score and passes over
// the first line.
TEST(TKwObj, PatchesLines) {
  // Keyword lines written without a score carry 100, as the results show. So "-buy now" doesn't
  // fit a line of 50, whereas "-<0>buy now" accepts any score.
  const struct {
    const char *name, *lines, *patch, *result;
  } cases[] = {
      {"#S", "one\ntwo\nthree\n", "=two\n+new\n+newer\n", "one/two/new/newer/three/"},
      {"#S", "one\ntwo\n", "+new\n++last\n", "new/one/two/last/"},
      {"#S", "<50>one\n<60>one\n", "-one\n+new\n", "new/60one/"},
      {"#S", "<50>one\n<60>one\n", "--<60>one\n", "50one/"},
      {"#S", "<50>one\n", "-<60>one\n", "fails"},
      {"#S", "<&50>one\n", "-one\n", "fails"},  // the multi mark must be the same
      {"#S", "one\n", "-missing\n", "fails"},
      {"#S", " one\n", "- one\n+two\n", "two/"},
      {"$S", "one\n", "++two\n", "one/two/"},
      {"S", "<50>buy now\nbuy+now\nbuy > later\n", "-<50>buy now\n++<7>free\n",
       "100buynow/100buylater/7free/"},
      {"S", "<50>buy now\n", "-buy now\n", "fails"},
      {"S", "<50>buy now\n<60>other\n", "-<0>buy now\n", "60other/"},
      {"S", "buy+now\n", "-buy,now\n", "fails"},
      {"@S", "a\nb\n", "+c\n++d\n-a\n=b\n", "3"},
      {"@S", "a\nb\n", "+a\n", "fails"},
      {"@S", "a\nb\n", "-c\n", "fails"},
      {"@S", "a\nb\n", "=c\n", "fails"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.lines) + c.patch);
    EXPECT_EQ(patched(c.name, c.lines, c.patch), c.result);
  }
}

TEST(TKwObj, PatchesNeedTheirSectionBeforeThem) {
  const BLOCK regular = testImage("[#R1]\na\n");
  const BLOCK other = testImage("[#R2]\nb\n");
  const BLOCK patch = testImage("[patch #R1]\n++c\n");
  const BLOCK keywordPatch = testImage("[patch R1]\n++c\n");
  const auto merges = [](std::initializer_list<const BLOCK*> images) {
    TKwObj merger;
    for (const BLOCK* image : images) EXPECT_TRUE(merger.AddKwFile(view(*image)));
    return merger.ApplyPatch();
  };
  // The same patch may come twice: each time it appends another c, which a section of strings
  // allows.
  EXPECT_TRUE(merges({&regular, &other, &patch, &patch}));
  // Fails because R2 comes behind a patch, though the patch has its target.
  EXPECT_FALSE(merges({&regular, &patch, &other}));
  EXPECT_FALSE(merges({&other, &patch}));
  EXPECT_FALSE(merges({&regular, &keywordPatch}));  // keywords don't fit among strings
}

TEST(TKwObj, MergesByCopy) {
  const BLOCK image = testImage("[Words]\n(~)<5>free > money|cash now\n[@Digests]\na\nb\n[^Rules]\nR: a=b\n");
  TKwObj merger;
  EXPECT_TRUE(merger.AddKwFile(view(image)));
  EXPECT_FALSE(merger.AddKwFile(view(image)));  // same names
  EXPECT_FALSE(merger.AddKwFile(nullptr));
  // The refused second image calls for a fresh start before the comparison below.
  merger.Clean();
  EXPECT_TRUE(merger.AddKwFile(view(image)));
  BLOCK copy;
  merger.WriteToStream(copy);
  // Equal to the last byte, so merging a single image must keep the order of its tables, records
  // and texts.
  EXPECT_TRUE(copy.block().equals(image.block()));
}

// Lines that all share one long term: a megabyte of image, gigabytes when copied apart.
TEST(TKwObj, RefusesWhatGrowsWithoutBound) {
  std::string source = "[Words]\n";
  for (int i = 0; i < 20000; ++i) source += "a|";
  for (int i = 0; i < 20000; ++i) source += "\nb";
  BLOCK image = testImage(source.c_str());
  // Points all later lines to the term of the first. With about 20000 alternatives in it and 20000
  // lines, copies would come to some 400 million alternatives.
  auto* lines = reinterpret_cast<TQKLINE*>(image.data() + view(image)->lineOffset);
  for (uint32_t i = 1; i < view(image)->lineCount; ++i) lines[i].first = lines[0].first;
  // The image with shared records has to be accepted as such, so that the refusal below comes from
  // merging.
  ASSERT_TRUE(setupKeywords(image));
  TKwObj merger;
  EXPECT_FALSE(merger.AddKwFile(view(image)));
}

TEST(TKwObj, DamagedImagesMergeOrAreRefused) {
  const BLOCK image = testImage(
      "[Words]\n<5>free > money|cash\nb\n[#S]\none\ntwo\n[@D]\na\nb\nc\n"
      "[patch Words]\n-<0>b\n+c\n[patch #S]\n=one\n+new\n[patch @D]\n-a\n+d\n");
  // A fixed seed gives the same damage on each run, so the round number in a failure is enough to
  // repeat it.
  std::mt19937 random(1);
  int merged = 0;
  for (int round = 0; round < 10000; ++round) {
    BLOCK damaged;
    damaged.add(image.block());
    // Changes one to three bytes. Half of the new values are below 8, since small numbers get past
    // simple range checks more often than arbitrary bytes.
    for (int i = round % 3; i >= 0; --i)
      damaged.data()[random() % damaged.length()] =
          static_cast<uint8_t>(random() % 2 ? random() % 8 : random());
    const TQKFILE* file = setupKeywords(damaged);
    TKwObj merger;
    // Refusal at any step is a good outcome here; the check below is for the images that get
    // through.
    if (!file || !merger.AddKwFile(file) || !merger.ApplyPatch()) continue;
    BLOCK out;
    merger.WriteToStream(out);
    ASSERT_TRUE(setupKeywords(out)) << "round " << round;
    ++merged;
  }
  // Keeps the test from passing emptily, with nearly all damaged images turned away at the start.
  EXPECT_GT(merged, 100);
}

TEST(TKwObj, PatchActions) {
  const struct {
    const char* text;
    int action;
    const char* rest;
  } cases[] = {{"++a", 1, "a"},  {"+a", 2, "a"},  {"-a", 3, "a"}, {"--a", 5, "a"},
               {"==a", 4, "=a"}, {"a+", 0, "a+"}, {"+", 2, ""},   {"", 0, ""}};
  for (const auto& c : cases) {
    TBLOCK text = toBlock(c.text);
    EXPECT_EQ(GetPatchDicoAction(text), c.action) << c.text;
    EXPECT_EQ(text.view(), c.rest);
  }
}

}  // namespace
