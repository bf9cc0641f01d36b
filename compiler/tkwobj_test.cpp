/*
 * Compiles small source texts into images, merges and patches them with TKwObj, writes the result
 * and reads it back. The patch tests compare resulting lines and reported problems with a table,
 * or just count them. Others check that merging one image reproduces it byte for byte, that long
 * patches are handled, and that an accepted image with damaged bytes never merges into an
 * unreadable one.
 */
#include "compiler/tkwobj.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "compiler/testimage.h"

namespace {

// Reads the bytes as an image without checking them, which suits images just compiled; the damaged
// ones go through setupKeywords.
const TQKFILE* view(const BLOCK& image) {
  return reinterpret_cast<const TQKFILE*>(image.data());
}

// Section "S" with these lines, patched with others: its lines as scores and texts, then what didn't fit.
std::string patched(const std::string& name, const std::string& lines, const std::string& patch) {
  // The neighbours show whether a change in the middle section shifts the references of the
  // others. Three sections must remain, because the patch itself disappears, and the last line
  // must still be y.
  const BLOCK image = testImage(
      ("[#Before]\nx\n[" + name + "]\n" + lines + "[#After]\ny\n[patch " + name + "]\n" + patch).c_str());
  TKwObj merger;
  if (!merger.AddKwFile(view(image))) return "doesn't merge";
  if (!merger.ApplyPatch()) return "fails";
  std::string problems;
  // Keeps just the fault, which follows the last colon of the message.
  for (const TKwObj::Problem& problem : merger.problems())
    problems += " " + problem.text.substr(problem.text.rfind(": ") + 2);
  BLOCK out;
  merger.WriteToStream(out);
  const TQKFILE* result = setupKeywords(out);
  if (!result) return "no image";
  EXPECT_EQ(result->sectionCount, 3u);
  EXPECT_TRUE(result->lineText(result->lines()[result->lineCount - 1]).equals(toBlock("y")));
  std::string text;
  const TQKSECTION& section = result->sections()[1];
  if (section.hasDigests()) {
    EXPECT_TRUE(std::is_sorted(
        reinterpret_cast<const MD5::Digest*>(result->text(section.firstLine, 0).ptr),
        reinterpret_cast<const MD5::Digest*>(result->text(section.firstLine, 0).ptr) + section.lineCount));
    // Digests can't be shown as text, so their number stands for them; the check above makes sure
    // that they are still sorted.
    return std::to_string(section.lineCount) + problems;
  }
  for (uint32_t i = 0; i < section.lineCount; ++i) {
    const TQKLINE& line = result->lines()[section.firstLine + i];
    EXPECT_EQ(line.patchAction, 0);
    if (line.score) text += std::to_string(line.score);
    if (line.flags & KWLINEFLAGSTRING) {
      text.append(result->lineText(line).view());
    } else {
      // Shows the first word of the first alternative of each term, without the operators between
      // them: "buy > later" becomes buylater.
      for (uint32_t t = 0; t < line.count; ++t)
        text.append(
            result->word(result->words()[result->alternatives()[result->terms()[line.first + t].first].first])
                .view());
    }
    text += '/';
  }
  return text + problems;
}

TEST(TKwObj, PatchesLines) {
  // A line without a score reads as <0> in a string section and then matches any score: "-one"
  // removes "<50>one". In a keyword section it reads as <100>, so "-buy now" misses "<50>buy now",
  // and "-<0>buy now" is needed to remove it. Among digests "+c", "++d" and "-a" turn two into
  // three, while "=b" changes nothing.
  const struct {
    const char *name, *lines, *patch, *result;
  } cases[] = {
      {"#S", "one\ntwo\nthree\n", "=two\n+new\n+newer\n", "one/two/new/newer/three/"},
      {"#S", "one\ntwo\n", "+new\n++last\n", "new/one/two/last/"},
      {"#S", "<50>one\n<60>one\n", "-one\n+new\n", "new/60one/"},
      {"#S", "<50>one\n<60>one\n", "--<60>one\n", "50one/"},
      {"#S", "<50>one\n", "-<60>one\n++two\n", "50one/two/ no line <60>one, but <50>one"},
      {"#S", "<&50>one\n", "-one\n",
       "50one/ no line <0>one, but <&50>one"},  // the multi mark must be the same
      {"#S", "one\n", "-missing\n", "one/ no line <0>missing"},
      {"#S", " one\n", "- one\n+two\n", "two/"},
      {"$S", "one\n", "++two\n", "one/two/"},
      {"#S", "a\nb\na\n", "=b\n+a\n-a\n-a\n+c\n", "b/c/a/"},
      {"S", "<50>buy now\nbuy+now\nbuy > later\n", "-<50>buy now\n++<7>free\n",
       "100buynow/100buylater/7free/"},
      {"S", "<50>buy now\n", "-buy now\n", "50buy/ no line <100>buy now, but <50>buy now"},
      {"S", "<50>buy now\n<60>other\n", "-<0>buy now\n", "60other/"},
      {"S", "buy+now\n", "-buy,now\n", "100buynow/ no line <100>buy,now"},
      {"@S", "a\nb\n", "+c\n++d\n-a\n=b\n", "3"},
      {"@S", "a\nb\n", "+a\n+c\n", "3 a digest that is there already"},
      {"@S", "a\nb\n", "-c\n", "2 a digest to remove that isn't there"},
      {"@S", "a\nb\n", "=c\n", "2 a digest that isn't there"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.lines) + c.patch);
    EXPECT_EQ(patched(c.name, c.lines, c.patch), c.result);
  }
}

TEST(TKwObj, PatchesNeedASectionOfTheirKind) {
  const BLOCK regular = testImage("[#R1]\na\n");
  const BLOCK other = testImage("[#R2]\nb\n");
  const BLOCK patch = testImage("[patch #R1]\n++c\n");
  const BLOCK keywordPatch = testImage("[patch R1]\n++c\n");
  // Returns the number of problems after merging the images in the given order. ApplyPatch must
  // succeed each time, since a patch that finds no section is a problem and not a failure.
  const auto problems = [](std::initializer_list<const BLOCK*> images) {
    TKwObj merger;
    for (const BLOCK* image : images) EXPECT_TRUE(merger.AddKwFile(view(*image)));
    EXPECT_TRUE(merger.ApplyPatch());
    return merger.problems().size();
  };
  // The same patch twice is no conflict: each one appends its line.
  EXPECT_EQ(problems({&regular, &other, &patch, &patch}), 0u);
  EXPECT_EQ(problems({&regular, &patch, &other}), 0u);
  EXPECT_EQ(problems({&other, &patch}), 1u);
  EXPECT_EQ(problems({&regular, &keywordPatch}), 1u);  // keywords don't fit among strings
}

// Long lists lose many lines when a host has its own.
TEST(TKwObj, LongPatchesTakeLinearTime) {
  std::string lines = "[$S]\n", patch = "[patch $S]\n";
  for (int i = 0; i < 100000; ++i) lines += "line" + std::to_string(i) + '\n';
  // Removes the 50,000 odd lines from the back to the front and puts a new one in for each, so the
  // count stays at 100,000. Searching the whole list for each removal would take up to 5 billion
  // comparisons.
  for (int i = 99999; i >= 0; i -= 2)
    patch += "-line" + std::to_string(i) + "\n+new" + std::to_string(i) + '\n';
  const BLOCK image = testImage((lines + patch).c_str());
  TKwObj merger;
  ASSERT_TRUE(merger.AddKwFile(view(image)) && merger.ApplyPatch());
  EXPECT_EQ(merger.lineCount(), 100000u);
  EXPECT_TRUE(merger.problems().empty());
}

TEST(TKwObj, MergesByCopy) {
  const BLOCK image = testImage("[Words]\n(~)<5>free > money|cash now\n[@Digests]\na\nb\n[^Rules]\nR: a=b\n");
  TKwObj merger;
  EXPECT_TRUE(merger.AddKwFile(view(image)));
  EXPECT_TRUE(merger.AddKwFile(view(image)));
  // One problem for each of the three sections, though AddKwFile still returns true.
  EXPECT_EQ(merger.problems().size(), 3u);  // same names
  EXPECT_FALSE(merger.AddKwFile(nullptr));
  // Also forgets the names taken, without which the next call would leave out all sections again.
  merger.Clean();
  EXPECT_TRUE(merger.AddKwFile(view(image)));
  BLOCK copy;
  merger.WriteToStream(copy);
  EXPECT_TRUE(copy.block().equals(image.block()));
}

TEST(TKwObj, DamagedImagesMergeOrAreRefused) {
  const BLOCK image = testImage(
      "[Words]\n<5>free > money|cash\nb\n[#S]\none\ntwo\n[@D]\na\nb\nc\n"
      "[patch Words]\n-<0>b\n+c\n[patch #S]\n=one\n+new\n[patch @D]\n-a\n+d\n");
  // The fixed seed gives the same damage in each run, so a failing round can be repeated.
  std::mt19937 random(1);
  int merged = 0;
  for (int round = 0; round < 10000; ++round) {
    BLOCK damaged;
    damaged.add(image.block());
    // Changes one to three bytes. About half of them get a value from 0 to 7, which is more likely
    // to pass for a real count, flag or action than a random byte.
    for (int i = round % 3; i >= 0; --i)
      damaged.data()[random() % damaged.length()] =
          static_cast<uint8_t>(random() % 2 ? random() % 8 : random());
    const TQKFILE* file = setupKeywords(damaged);
    TKwObj merger;
    if (!file || !merger.AddKwFile(file) || !merger.ApplyPatch()) continue;
    BLOCK out;
    merger.WriteToStream(out);
    ASSERT_TRUE(setupKeywords(out)) << "round " << round;
    ++merged;
  }
  // Guards against a test that proves nothing because nearly all images were refused.
  EXPECT_GT(merged, 100);
}

TEST(TKwObj, PatchActions) {
  // The actions stand as plain numbers, so renumbering PatchAction fails here. Text without an
  // action must come back whole, and a lone "+" leaves an empty rest.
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
