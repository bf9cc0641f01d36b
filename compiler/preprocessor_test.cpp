/*
 * Feeds small texts to TPreProcessor and compares the lines it keeps, joined into one string, with
 * the expected ones. Conditions and failing directives are tried on plain texts, SetVar is called
 * directly to fill a score map, and includes are followed through files in a temporary folder.
 */
#include "compiler/preprocessor.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace {

// Processes a text: its lines joined by "/", with "!" behind them when a directive failed.
std::string process(TPreProcessor& preprocessor, TKwObj::Values& values, const std::string& text,
                    const std::string& path = "text") {
  BLOCK out;
  const bool done = preprocessor.ProcessText(toBlock(text), path, out, values);
  std::string lines;
  for (const TBLOCK line : TBLOCKVECT(out.block(), false, true)) lines.append(line.view()).append("/");
  return done ? lines : lines + "!";
}

TEST(TPreProcessor, KeepsAndDropsLines) {
  // In the fifth text $ifndef X stands inside an unmet $ifdef Y: the inner $endif closes just the
  // inner condition, so $unknown is skipped without failing and only c is left. Where a directive
  // does fail, the lines before it stay in the result.
  const struct {
    const char *text, *lines;
  } cases[] = {
      {"key word ; note\na\\;b ; note\n  indented\n# title\n;only a comment\n\n",
       "key word/a\\;b/  indented/"},
      {"  # title\r\n  $define X\n\rlast", "  # title/  $define X/last/"},
      {"$ifdef X\na\n$endif\n$define X\n$IFDEF x\nb\n$endif", "b/"},
      {"$define X\n$undef x\n$ifdef X\na\n$endif\n$ifndef X\nb\n$endif", "b/"},
      {"$ifdef Y\n$ifndef X\na\n$endif\n$unknown\nb\n$endif\nc", "c/"},
      {"a\n$endif\nb", "a/!"},
      {"a\n$unknown\nb", "a/!"},
      {"$ifdef\ta\nb", "!"},
      {"$set A=1\n$set A=2\nb", "!"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    TPreProcessor preprocessor;
    TKwObj::Values values;
    EXPECT_EQ(process(preprocessor, values, c.text), c.lines);
  }
}

TEST(TPreProcessor, CollectsScores) {
  TKwObj::Values values;
  const struct {
    const char* assignment;
    bool added;
  } cases[] = {{" Score = -25 ", true}, {"Score=30", false}, {"score=+30", true}, {"a=3a", false},
               {"a=", false},           {"=3", false},       {"a", false},        {"Sign=-", true},
               {"a=4294967296", false}};
  for (const auto& c : cases) EXPECT_EQ(SetVar(toBlock(c.assignment), values), c.added) << c.assignment;
  // Refused assignments leave no trace: Score keeps -25 after Score=30, and 4294967296, one more
  // than 32 bits hold, doesn't wrap to 0.
  EXPECT_EQ(values, (TKwObj::Values{{"Score", -25}, {"score", 30}, {"Sign", 0}}));
}

TEST(TPreProcessor, FollowsIncludes) {
  const std::string folder = testing::TempDir() + "preprocessor" + std::to_string(getpid());
  std::filesystem::create_directories(folder);
  std::ofstream(folder + "/sub.txt") << "$ifdef X\nsub\n";
  std::ofstream(folder + "/self.txt") << "self\n$include self.txt\n";
  std::ofstream(folder + "/bad.txt") << "bad\n$endif\n";
  // The test doesn't create this file; its path tells where the relative includes are looked for.
  const std::string main = folder + "/main.txt";

  TPreProcessor preprocessor;
  TKwObj::Values values;
  EXPECT_EQ(process(preprocessor, values, "a\n$include sub.txt\nb\n$endif\nc\n$include missing.txt\nd", main),
            "a/c/d/");  // the included file's condition stays open
  ASSERT_EQ(preprocessor.faults().size(), 1u);
  EXPECT_EQ(preprocessor.faults()[0].place.line, 6u);
  EXPECT_EQ(preprocessor.places().back().line, 7u);

  EXPECT_EQ(process(preprocessor, values, "a\n$include bad.txt\nb", main), "a/bad/!");
  EXPECT_EQ(preprocessor.files()[preprocessor.faults().back().place.file], folder + "/bad.txt");
  // A file that includes itself has to end in failure; the depth reached is left open.
  EXPECT_EQ(process(preprocessor, values, "$include self.txt\n", main).back(), '!');

  BLOCK out;
  EXPECT_TRUE(preprocessor.Process((folder + "/none.txt").c_str(), out, values));
  EXPECT_EQ(out.length(), 0u);
  std::filesystem::remove_all(folder);
}

}  // namespace
