/*
 * Checks the cutting of headers into lines and fields and of messages into parts, mostly with
 * tables of short texts and the views or offsets expected. Where a function unfolds in place, a
 * writable string is passed, and some tests compare its bytes afterwards. Two tests use texts of 4
 * million bytes, on which quadratic work would show as a very long run.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/tblock.h"
#include "core/tblockvect.h"
#include "core/testing.h"
#include "core/wblock.h"

namespace {

using testing::ElementsAre;

TEST(HeaderLines, LineEnds) {
  // Has CR LF, LF CR and a single LF as line ends; the CR between d and e is plain text.
  TBLOCK rest = toBlock("a\r\nb\n\rc\nd\re\r\n\r\nf");
  std::vector<std::string> lines;
  while (!rest.empty()) lines.emplace_back(TBLOCK::NextHeaderLine(rest).view());
  EXPECT_THAT(lines, ElementsAre("a", "b", "c", "d\re", "", "f"));
}

TEST(HeaderLines, GetBlockHeader) {
  const struct {
    const char *text, *header;
    // Lines that begin with "--" or the multipart sentence count. In the second case that makes 2,
    // as the last "--b" lies behind the empty line.
    int count;
  } cases[] = {
      {"--b\r\nA: 1\r\n\r\nbody", "--b\r\nA: 1\r\n\r\n", 1},
      {"This is a MULTIPART message\n--b\nA: 1\n\n--b", "This is a MULTIPART message\n--b\nA: 1\n\n", 2},
      {"A: 1\nB: 2", "A: 1\nB: 2", 0},
      {"A: 1\r\rB: 2\r\r\n\r\r\nbody", "A: 1\r\rB: 2\r\r\n\r\r\n", 0},
      {"\nbody", "\n", 0},
      {"", "", 0},
  };
  for (const auto& c : cases) {
    // Starts at -1 to show that the function sets it even when it finds nothing.
    int count = -1;
    EXPECT_EQ(TBLOCK::GetBlockHeader(toBlock(c.text), count).view(), c.header);
    EXPECT_EQ(count, c.count) << c.text;
  }
}

TEST(HeaderLines, ParseHeaderUnfoldsInPlace) {
  std::string text = "Subject: a\r\n  b\r\n\r\nbody";
  TBLOCKVECT fields;
  // 12 bytes for the first line, 5 for its continuation and 2 for the empty line make 19.
  EXPECT_EQ(TBLOCK::BlockParseHeader(writable(text), fields, true), 19u);
  EXPECT_THAT(texts(fields), ElementsAre("Subject: a b"));
  // The joined field is 12 bytes long and stood in 15, so three blanks fill the gap before the
  // line end.
  EXPECT_EQ(text, "Subject: a b   \r\n\r\nbody");

  // Begins with a continuation that has no field to join, and has a blank one in the middle that
  // must not add a second space.
  text = " dropped\nA:\tx \n\ty\n \n  z\nB: 1\n 2\n";
  EXPECT_EQ(TBLOCK::BlockParseHeader(writable(text), fields, true), text.size());
  EXPECT_THAT(texts(fields), ElementsAre("A: x y z", "B: 1 2"));
  EXPECT_EQ(text, " dropped\nA: x y z      \nB: 1 2 \n");

  text = "A: x\rB: y\n\rC: z\n\n";
  EXPECT_EQ(TBLOCK::BlockParseHeader(writable(text), fields, true), text.size());
  EXPECT_THAT(texts(fields), ElementsAre("A: x B: y", "C: z"));

  text = "A: x\n\ty\n";
  TBLOCK::BlockParseHeader(writable(text), fields, false);
  // Without unfolding the second line is a field of its own; its tab has still become a space.
  EXPECT_THAT(texts(fields), ElementsAre("A: x", " y"));
}

// The gap behind the joined text grows with each join; blanking it every time would take minutes here.
TEST(HeaderLines, ParseHeaderIsLinear) {
  std::string text = "A:";
  while (text.size() < 4'000'000) text += "\n   x";
  TBLOCKVECT fields;
  TBLOCK::BlockParseHeader(writable(text), fields, true);
  ASSERT_EQ(fields.count(), 1u);
  // Each continuation of 5 bytes adds a space and an x to the 2 bytes of "A:".
  EXPECT_EQ(fields[0].len, 2 + (text.size() - 2) / 5 * 2);
}

TEST(HeaderLines, HeaderToBlocks) {
  const struct {
    const char* text;
    // The offset at which the text after the header begins.
    uint32_t body;
    std::vector<std::string> lines;
  } cases[] = {
      {"A\n\nB", 3, {"A"}},
      {"A\r\n\nB", 4, {"A"}},
      {"A\n B\n\n", 6, {"A\n B"}},
      {"A\r\n\tB\r\nC\r\n\r\nD", 12, {"A   B", "C"}},
      {"A\nB\r\n", 5, {"A", "B"}},
      {"A\r\rB", 4, {"A\r", "B"}},
      {"", 0, {}},
  };
  for (const auto& c : cases) {
    // A copy for each case, since unfolding overwrites the text.
    std::string text = c.text;
    TBLOCKVECT lines;
    EXPECT_EQ(TBLOCK::HeaderToBlocks(writable(text), lines, true), c.body) << c.text;
    EXPECT_EQ(texts(lines), c.lines);
  }
}

TEST(Boundary, Find) {
  const struct {
    const char *text, *boundary;
    // The offset of the boundary's first dash, or -1. Text behind the boundary rules a line out,
    // as in "--b--x", and so does a start that follows a CR instead of an LF.
    int at;
  } cases[] = {
      {"x\r\n--b\r\ny", "b", 3},
      {"--b--", "b", 0},
      {"--b--x\n--b-", "b", -1},
      {"--b \n", "b", 0},
      {"--b", "b", 0},
      {"--bc\n--b", "b", 5},
      {"--B\n", "b", -1},
      {" --b\nx--b\n-b\n", "b", -1},
      {"--\n", "", -1},
      {"x\r--b\n--b--\t\r\n", "b", 6},
      {"--b\rx\n--b\r\r\n", "b", 6},
      {"-\n---\n-----\n", "---", 6},
      {"", "b", -1},
  };
  for (const auto& c : cases) {
    const TBLOCK text = toBlock(c.text);
    const uint8_t* const found = TBLOCK::BlockFindBoundary(text, toBlock(c.boundary));
    EXPECT_EQ(found ? found - text.ptr : -1, c.at) << c.text;
  }
}

TEST(Boundary, LinesThatCrsSeemToEndTakeLinearTime) {
  std::string text;
  while (text.size() < 4'000'000) text += "--b\r";
  TBLOCKVECT parts;
  TBLOCK::BlockFindParts(toBlock(text), toBlock("b"), parts);
  // Without an LF all of this is one line, and its start isn't a boundary because more text
  // follows the CR. So everything counts as text before the first boundary.
  EXPECT_EQ(parts.count(), 0u);
}

TEST(Boundary, NextPart) {
  TBLOCK rest = toBlock("pre\r\n--b\r\none\r\n\r\n--b \r\ntwo\r\n--b--\r\nepilogue \r\n");
  // The steps share rest and must run in this order. "one" gives 1 for the empty line behind it,
  // "two" gives 3 for the closing boundary, and "epilogue" gives -1 as no boundary follows.
  const struct {
    int result;
    const char* part;
  } steps[] = {{2, "pre"}, {1, "one"}, {3, "two"}, {-1, "epilogue"}, {0, ""}};
  for (const auto& step : steps) {
    TBLOCK part;
    EXPECT_EQ(TBLOCK::BlockFindNextPart(rest, part, toBlock("b")), step.result);
    EXPECT_EQ(part.view(), step.part);
  }
  // The last part resets rest to a default block, not just to length 0.
  EXPECT_EQ(rest.ptr, nullptr);
}

TEST(Boundary, AllParts) {
  TBLOCKVECT parts;
  TBLOCK::BlockFindParts(toBlock("pre\n--b\none\n--b\n\n--b\ntwo\n--b--\nend"), toBlock("b"), parts);
  // "pre" is dropped, the part with nothing but a line end is left out, and the text behind the
  // closing boundary is kept.
  EXPECT_THAT(texts(parts), ElementsAre("one", "two", "end"));
  TBLOCK::BlockFindParts(toBlock("all "), {}, parts);
  // Without a boundary the text is passed on as it is, with its trailing space.
  EXPECT_THAT(texts(parts), ElementsAre("all "));
}

}  // namespace
