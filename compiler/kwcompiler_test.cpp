/*
 * Compiles a few source lines at a time with TKwObj, reads the resulting image back and compares
 * it with what is expected. Compiled runs the whole way from source to image in its constructor,
 * and describe turns one stored line into a short text, so that most cases are a source and a
 * string. The image is read as it was written, without setupKeywords. Remarks are taken from the
 * object, which outlives the compilation.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "compiler/testimage.h"

namespace {

// A line as the compiler stored it: key, score, flags, and its text or its terms: operator, then the
// alternatives with their words in brackets.
std::string describe(const TQKFILE& image, const TQKLINE& line) {
  std::ostringstream out;
  // The score goes out before std::hex and so stays decimal, while the flags are hexadecimal. In
  // "0 40 91" the score is 40 and 0x91 is moMissing, moNear and KWLINEFLAGMULTI.
  out << (line.key ? static_cast<char>(line.key) : '0') << ' ' << line.score << ' ' << std::hex << line.flags;
  if (line.flags & KWLINEFLAGSTRING) {
    out << ' ' << image.lineText(line).view();
    return out.str();
  }
  for (uint32_t t = 0; t < line.count; ++t) {
    const TQKTERM& term = image.terms()[line.first + t];
    out << ' ' << static_cast<char>(term.op);
    for (uint32_t a = 0; a < term.count; ++a) {
      const TQKALT& alternative = image.alternatives()[term.first + a];
      // The bar is put between alternatives only, so "cheap pills|tablets" reads
      // "[cheap][pills]|[tablets]".
      out << (a ? "|" : "");
      for (uint32_t w = 0; w < alternative.count; ++w)
        out << '[' << image.word(image.words()[alternative.first + w]).view() << ']';
    }
  }
  return out.str();
}

// Compiles lines through TKwObj as they are, without the preprocessor.
class Compiled {
 public:
  Compiled(const char* section, std::initializer_list<const char*> source, bool patch = false) {
    TBLOCKVECT lines;
    for (const char* line : source) lines.append(toBlock(line));
    // Has to be set before AddSection, which looks up named scores while it adds the lines.
    object.values = {{"BigScore", 250}};
    object.AddSection(toBlock(section), lines, patch);
    object.WriteToStream(image_);
  }
  // A plain view of the buffer, good as long as this object lives.
  const TQKFILE& image() const { return *reinterpret_cast<const TQKFILE*>(image_.data()); }
  std::string line(uint32_t i) const { return describe(image(), image().lines()[i]); }
  TKwObj object;

 private:
  BLOCK image_;
};

// Each section is compiled without lines, which only a patch may not be. `rest` is written in
// another case than the name, as in "Spam" and "SPAM", where the digest must not depend on it.
TEST(KwCompiler, SectionNameTellsTheKind) {
  const struct {
    const char* name;
    uint16_t kind, flags;
    const char* rest;
  } cases[] = {
      {"^Rules", kwRules, 0, "rules"},  {"Spam", kwKeywords, 0, "SPAM"}, {"$Ips", kwStrings, kwHashed, "ips"},
      {"#a", kwStrings, 0, "a"},        {"!a", kwRegexes, 0, "a"},       {":a", kwNamedRegexes, 0, "a"},
      {"*a", kwDigests, kwHashed, "a"}, {"@a", kwSortedDigests, 0, "a"}, {"&a", kwSectionList, 0, "a"},
      {"%a", kwLiterals, 0, "a"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Compiled compiled(c.name, {});
    const TQKSECTION& section = compiled.image().sections()[0];
    EXPECT_EQ(section.kind, c.kind);
    EXPECT_EQ(section.flags, c.flags);
    const SectionName name(toBlock(c.rest));
    EXPECT_TRUE(compiled.image().text(section.nameOffset, 16).equals({16, name.digest().data()}));
  }
}

TEST(KwCompiler, KeywordLines) {
  // Keyword lines have a score of 100 unless they give one. "(&/^%+-~)" adds up to 0x86f0, one bit
  // for each letter. "<BigScor>free" names no known value, so its "<" stays text and its ">"
  // becomes an operator. "<5>" leaves a line without terms, which still is stored.
  const struct {
    const char *source, *line;
  } cases[] = {
      {"free + money", "F 100 0 +[free] +[money]"},
      {"(~-)<&40>cheap pills|tablets > now", "0 40 91 +[cheap][pills]|[tablets] >[now]"},
      {"<BigScore>free", "F 250 0 +[free]"},
      {"<BigScor>free", "< 100 0 +[<BigScor] >[free]"},
      {"(!)free", "F 100 17f0 +[free]"},
      {"(+=)free", "F 100 330 +[free]"},
      {"(=+)free", "F 100 370 +[free]"},
      {"(&/^%+-~)free", "F 100 86f0 +[free]"},
      {"(free", "( 100 0 +[(free]"},
      {"\\#1 offer", "# 100 0 +[#1][offer]"},
      {"2nd,+>money", "# 100 0 +[2nd] ,[money]"},
      {">free, + money+", "F 100 0 +[free] ,[money]"},
      {"\"won't\" pay-day", "W 100 0 +[won][t][pay][day]"},
      {"||a|-|b", "0 100 0 +[a]|[b]"},
      {"eclair|\xC9pice", "E 100 0 +[eclair]|[\xC9pice]"},
      {"'free|'cheap", "0 100 0 +[free]|[cheap]"},
      {"\\*star", "0 100 0 +[\\*star]"},
      {"\\+free", "\\ 100 0 +[\\] +[free]"},
      {"@", "0 100 0 +[@]"},
      {"@@x", "@ 100 0 +[@@x]"},
      {"?", "0 100 0 +[?]"},
      {"<5>", "0 5 0"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.source);
    EXPECT_EQ(Compiled("Words", {c.source}).line(0), c.line);
  }
}

TEST(KwCompiler, StringLines) {
  // String lines start from a score of 0 and flags of 2, or 3 with "&". The escape before "[" is
  // resolved only at the very start, so it stays in "<0>\[x". In the literals, $41 is 'A' and 66
  // is 'B'.
  const struct {
    const char *section, *source, *line;
  } cases[] = {
      {"#s", "<-5>abc", "0 -5 2 abc"},
      {"#s", "<+>abc", "0 100 2 abc"},
      {"#s", "abc", "0 0 2 abc"},
      {"#s", "<Unknown>abc", "0 0 2 <Unknown>abc"},
      {"#s", "<>abc", "0 0 2 <>abc"},
      {"#s", "<&>abc", "0 0 2 <&>abc"},
      {"#s", "<99999999999>abc", "0 0 2 <99999999999>abc"},
      {"#s", "<&7>  abc", "0 7 3 abc"},
      {"^r", "Name: (a=\\;b\\;)", "0 0 2 Name: (a=;b;)"},
      {"!r", "\\[x", "0 0 2 [x"},
      {"!r", "<0>\\[x", "0 0 2 \\[x"},
      {"%l", "$41,66,'xy'", "0 0 2 ABxy"},
      {"%l", "<3>\"it's\"#$4g", "0 3 2 it's@"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.source);
    EXPECT_EQ(Compiled(c.section, {c.source}).line(0), c.line);
  }
}

TEST(KwCompiler, MalformedLiteralsAreLeftOut) {
  // "1 2" fails at the blank, "300" is more than a byte holds and "$" has no digits. Only 65, an
  // 'A', becomes a line.
  const Compiled compiled("%l", {"1 2", "300", "$", "65"});
  EXPECT_EQ(compiled.image().sections()[0].lineCount, 1u);
  EXPECT_EQ(compiled.line(0), "0 0 2 A");
  ASSERT_EQ(compiled.object.remarks().size(), 3u);
  EXPECT_EQ(compiled.object.remarks()[1].line, 1u);
  EXPECT_EQ(compiled.object.remarks()[1].what, TKwObj::Remark::droppedLine);
}

TEST(KwCompiler, DigestSections) {
  const auto digest = [](const char* text) { return MD5::digest(toBlock(text)); };
  // The score is cut off before the rest is hashed; in the sorted section below, "<5>" is part of
  // the hashed text.
  const Compiled hashed("*d", {"<150>15550100"});
  const TQKLINE& line = hashed.image().lines()[0];
  EXPECT_EQ(line.score, 150);
  EXPECT_TRUE(hashed.image().lineText(line).equals({16, digest("15550100").data()}));

  const Compiled sorted("@d", {"a", "b", "<5>c", "d"});
  const TQKSECTION& section = sorted.image().sections()[0];
  EXPECT_EQ(section.lineCount, 4u);
  EXPECT_EQ(sorted.image().lineCount, 0u);
  // The set orders digests byte by byte, as the compiler's sort does, so its entries in a row are
  // the expected array: 4 times 16 bytes, 64 in all.
  std::set<MD5::Digest> expected{digest("a"), digest("b"), digest("<5>c"), digest("d")};
  std::string all;
  for (const auto& d : expected) all.append(d.begin(), d.end());
  EXPECT_EQ(sorted.image().text(section.firstLine, 64).view(), all);
}

}  // namespace
