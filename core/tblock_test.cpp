/*
 * Pins down the edges of TBLOCK's cutting, trimming, number and word functions. Many tests run a
 * table of texts against expected results and print the text on failure. Others make several calls
 * on the same view, where each expectation depends on what the calls before it left behind, so
 * their order matters. Functions that write in place get a std::string of their own rather than a
 * literal.
 */
#include "core/tblock.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "core/str.h"
#include "core/tblockvect.h"
#include "core/wblock.h"

namespace {

using namespace std::literals;

// A lone CR is text, so "a\r" stays whole, and "a\rb\r\r\n" loses only the CR next to the LF. A
// final LF starts no further line, because rest is empty after it.
TEST(TBLOCK, LinesEndAtLineFeeds) {
  const struct {
    std::string_view text;
    std::vector<std::string_view> lines;
  } cases[] = {
      {"a\r\nb", {"a", "b"}},     {"a\n", {"a"}}, {"a\r", {"a\r"}}, {"\n\n", {"", ""}},
      {"a\rb\r\r\n", {"a\rb\r"}},
  };
  for (const auto& c : cases) {
    TBLOCK rest = toBlock(c.text);
    std::vector<std::string_view> lines;
    while (!rest.empty()) lines.push_back(TBLOCK::BlockNextLine(rest).view());
    EXPECT_EQ(lines, c.lines) << c.text;
  }
  // A length with a null pointer must count as empty and not be read.
  TBLOCK nothing{5, nullptr};
  EXPECT_TRUE(TBLOCK::BlockNextLine(nothing).empty());
}

TEST(TBLOCK, BeforeChar) {
  TBLOCK rest = toBlock(" a = b ");
  EXPECT_EQ(TBLOCK::BlockBeforeChar(rest, '=').view(), " a ");
  EXPECT_EQ(rest.view(), " b ");
  // No '=' is left, so all of rest is returned and rest becomes null.
  EXPECT_EQ(TBLOCK::BlockBeforeChar(rest, '=').view(), " b ");
  EXPECT_EQ(rest.ptr, nullptr);

  rest = toBlock(" a = b ");
  // With keep the separator stays at the front of rest.
  EXPECT_EQ(TBLOCK::BlockBeforeChar(rest, '=', true, true).view(), "a");
  EXPECT_EQ(rest.view(), "= b");
}

TEST(TBLOCK, BeforeUnquotedChar) {
  TBLOCK rest = toBlock(R"( a="1;2" ; b ;"c;d)");
  // The semicolon at 5 lies between the quotes at 3 and 7, so the one at 9 is the first outside.
  EXPECT_EQ(rest.findUnquoted(';'), 9);
  EXPECT_EQ(TBLOCK::BlockBeforeUnquotedChar(rest, ';').view(), R"(a="1;2")");
  EXPECT_EQ(TBLOCK::BlockBeforeUnquotedChar(rest, ';').view(), "b");
  EXPECT_EQ(TBLOCK::BlockBeforeUnquotedChar(rest, ';').view(), R"("c;d)");  // the quote never closes
  EXPECT_TRUE(rest.empty());
}

TEST(TBLOCK, BeforeSetOfChars) {
  // The sv suffix keeps the bytes after the embedded NUL, which a plain C string would cut off.
  TBLOCK rest = toBlock(" ab;c\0d"sv), before;
  EXPECT_TRUE(TBLOCK::BlockBeforeSetOfChars(rest, before, ",;", true));
  EXPECT_EQ(before.view(), "ab");
  EXPECT_EQ(rest.view(), ";c\0d"sv);
  // rest still begins with the semicolon found before, so nothing stands in front of it and rest
  // keeps its four bytes.
  EXPECT_TRUE(TBLOCK::BlockBeforeSetOfChars(rest, before, ";"));
  EXPECT_TRUE(before.empty());
  EXPECT_EQ(rest.len, 4u);
  rest.advance(1);
  EXPECT_TRUE(TBLOCK::BlockBeforeSetOfChars(rest, before, ";"));  // NUL belongs to every set
  EXPECT_EQ(before.view(), "c");
  rest.advance(1);
  EXPECT_FALSE(TBLOCK::BlockBeforeSetOfChars(rest, before, ";"));
  EXPECT_EQ(before.view(), "d");
  EXPECT_TRUE(rest.empty());
}

// Without nest the first ')' ends the token, and with escape a quote behind a backslash doesn't.
// An unclosed bracket yields the remaining text, and a text that begins otherwise comes back
// whole.
TEST(TBLOCK, NextToken) {
  const struct {
    std::string_view text;
    char open, close;
    bool escape, nest;
    std::string_view token;
  } cases[] = {
      {"(a(b)c)d", '(', ')', false, true, "a(b)c"},
      {"(a(b)c)d", '(', ')', false, false, "a(b"},
      {"\"a\\\"b\"c", '"', '"', true, false, "a\\\"b"},
      {"\"a\\\"b\"c", '"', '"', false, false, "a\\"},
      {"(a", '(', ')', false, true, "a"},
      {"(", '(', ')', false, true, ""},
      {"a(b)", '(', ')', false, true, "a(b)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(TBLOCK::BlockNextToken(toBlock(c.text), c.open, c.close, c.escape, c.nest).view(), c.token)
        << c.text;
}

// Nested quotes go together with the blanks around them, while an unclosed quote stays part of the
// value. Failures must keep even the leading blank of the text.
TEST(TBLOCK, TokenReadsParameters) {
  const struct {
    std::string_view text;
    bool found, quoted;
    std::string_view left;
  } cases[] = {
      {"  Charset = \" 'utf-8' \" ", true, true, "utf-8"},
      {"charset=utf-8", true, false, "utf-8"},
      {"charset=\"utf-8", true, false, "\"utf-8"},
      {"charset=", true, false, ""},
      {"charset", false, false, "charset"},
      {" charsetx=1", false, false, " charsetx=1"},
      {"char", false, false, "char"},
      {"", false, false, ""},
  };
  for (const auto& c : cases) {
    TBLOCK b = toBlock(c.text);
    // Starts as true, so that the cases expecting false prove that BlockToken clears it.
    bool quoted = true;
    EXPECT_EQ(TBLOCK::BlockToken(b, "charset", '=', &quoted), c.found) << c.text;
    EXPECT_EQ(quoted, c.quoted) << c.text;
    EXPECT_EQ(b.view(), c.left) << c.text;
  }
}

TEST(TBLOCK, TrimsSets) {
  TBLOCK b = toBlock("--a-b;\0"sv);
  // The final NUL goes too, though "-;" doesn't name it; the inner '-' stays because trimming
  // stops at 'a' and 'b'.
  EXPECT_TRUE(TBLOCK::BlockTrimChars(b, "-;"));
  EXPECT_EQ(b.view(), "a-b");
  EXPECT_FALSE(TBLOCK::BlockTrimChars(b, "-;"));
  b = toBlock("---");
  EXPECT_TRUE(TBLOCK::BlockRightTrimChars(b, "-"));
  EXPECT_TRUE(b.empty());
  EXPECT_FALSE(TBLOCK::BlockLeftTrimChars(b, "-"));
}

TEST(TBLOCK, Unquotes) {
  TBLOCK b = toBlock(" \" ' x ' \" ");
  EXPECT_TRUE(TBLOCK::BlockUnquote(b));
  EXPECT_EQ(b.view(), "x");
  b = toBlock(" \" ");
  // One quote is no pair, so the result is false although the blanks around it were trimmed.
  EXPECT_FALSE(TBLOCK::BlockUnquote(b));
  EXPECT_EQ(b.view(), "\"");
}

TEST(TBLOCK, ClearsSpaceInPlace) {
  const struct {
    // A vertical tab is kept as text. In "a\v \n b" the blanks on both sides of the line end
    // become one, whether the line end is dropped or not.
    std::string text;
    std::string_view dropped, spaced;
  } cases[] = {{"  a \t\r\n b  ", "a b ", "a b "}, {"a\nb", "ab", "a b"}, {"a\v \n b", "a\v b", "a\v b"}};
  for (const auto& c : cases) {
    // Each call overwrites its buffer, so each gets a copy.
    std::string one = c.text, two = c.text;
    EXPECT_EQ(TBLOCK::BlockClearSpace(writable(one), false).view(), c.dropped);
    EXPECT_EQ(TBLOCK::BlockClearSpace(writable(two), true).view(), c.spaced);
  }
}

// 4294967299 is 2^32 + 3 and wraps to 3. A sign must be followed by a digit, so "+-1" gives the
// default, while a text after the digits is ignored.
TEST(TBLOCK, ReadsIntegers) {
  const struct {
    std::string_view text;
    int32_t value;
  } cases[] = {{"-12x", -12}, {"+7", 7},  {"-", 99},         {"x", 99},
               {"-x", 99},    {"", 99},   {"4294967299", 3}, {"2147483648", INT32_MIN},
               {"007", 7},    {"1 2", 1}, {"+-1", 99}};
  for (const auto& c : cases) EXPECT_EQ(TBLOCK::BlockToInt(toBlock(c.text), 99), c.value) << c.text;
}

TEST(TBLOCK, SortsAndCountsBytes) {
  // Split in two, because \xE9 would otherwise take the hexadecimal digits "aab" as part of the
  // escape.
  std::string text =
      "b\xE9"
      "aab";
  EXPECT_EQ(TBLOCK::BlockCountChars(toBlock(text)), 3u);
  // Lengths from 1 to 79 bytes cover zero to four steps of 16 with differing remainders, and the
  // 'b' must not be counted.
  for (uint32_t length = 0; length < 40; ++length)
    EXPECT_EQ(toBlock(std::string(length, 'a') + "b" + std::string(length, 'a')).count('a'), 2 * length);
  TBLOCK::BlockSort(writable(text));
  EXPECT_EQ(text, "aabb\xE9");

  // 8,191 bytes is the longest text that gets sorted; one more and the 'a' stays at the end.
  std::string longest(8191, 'b'), tooLong(8192, 'b');
  longest.back() = tooLong.back() = 'a';
  TBLOCK::BlockSort(writable(longest));
  TBLOCK::BlockSort(writable(tooLong));
  EXPECT_EQ(longest.front(), 'a');
  EXPECT_EQ(tooLong.front(), 'b');
}

TEST(TBLOCK, WordListHoldsAtMostMax) {
  TBLOCKVECT words;
  TBLOCK::GetBlockWordList(toBlock(" one, two  three "), words, bitWordSep, 2);
  ASSERT_EQ(words.count(), 2u);
  EXPECT_EQ(words[1].view(), "two");
  // max limits what the list holds, not what one call adds, so a list of two takes no more.
  TBLOCK::GetBlockWordList(toBlock("four"), words, bitWordSep, 2);
  EXPECT_EQ(words.count(), 2u);
  TBLOCK::GetBlockWordList(toBlock("--four--"), words, bitWordSep, 9);
  ASSERT_EQ(words.count(), 3u);
  EXPECT_EQ(words[2].view(), "four");
}

TEST(TBLOCK, AppendsToStringsWithoutNul) {
  STR s("x");
  TBLOCK::AppendBlockToStr(toBlock("a\0b\0"sv), s);
  EXPECT_EQ(s,
            "xa\xA7"
            "b");
  // Only the last NUL is dropped; the one before it becomes 0xA7.
  TBLOCK::AppendBlockToStr(toBlock("\0\0"sv), s);
  EXPECT_EQ(s,
            "xa\xA7"
            "b\xA7");
  TBLOCK::AppendBlockToStr({}, s);
  EXPECT_EQ(s.size(), 5u);
}

}  // namespace
