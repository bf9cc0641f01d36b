/*
 * Pins down syntax, limits and choice of match through the public functions. Regex owns one
 * expression, compiles it when constructed and turns answers into text, so that tables can compare
 * strings. Pairs are byte offsets with the end excluded, (-1,-1) stands for a group that took no
 * part, and a lone number is an error code: 1 for no match, 2 for a search given up.
 */
#include "regex/zb_regex.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

using std::string_literals::operator""s;

struct Regex {
  // The initializer of re has allocated it before this body runs. A pattern that fails keeps its
  // expression, so message() can still show what was read of it.
  explicit Regex(const std::string& pattern, int cflags = 0) {
    error = zb_regcomp_len(re, pattern.data(), cflags, static_cast<uint32_t>(pattern.size()));
  }
  // Each Regex frees its expression; a copy would free it a second time.
  Regex(const Regex&) = delete;
  ~Regex() { zb_regfree(re); }

  // "1", or the pairs as "(0,2)(1,2)".
  std::string search(const std::string& text) const {
    std::vector<zb_regmatch_t> pairs(re->group_count);
    const auto answer =
        zb_regexec_len(re, text.data(), re->group_count, pairs.data(), 0, static_cast<uint32_t>(text.size()));
    if (answer != ZB_REG_OK) return std::to_string(answer);
    std::string shown;
    for (const auto& p : pairs) shown += "(" + std::to_string(p.start) + "," + std::to_string(p.end) + ")";
    return shown;
  }
  std::string message(zb_reg_errcode_t errcode, uint32_t size = 200) const {
    // The NUL may stand at buf[size], hence one byte more. Without a NUL the '#' filling would
    // show up in the result.
    std::string buf(size + 1, '#');
    message_result = zb_regerror(errcode, re, buf.data(), size);
    return buf.c_str();
  }

  zb_regex* re = zb_regalloc();
  zb_reg_errcode_t error;
  mutable zb_reg_errcode_t message_result;
};

// The numbers are error codes, 0 for success. A capturing group that may match nothing takes {5}
// but neither {6} nor *, while (?:a*)* passes. Under (?i) the range Z-a is reversed like z-a,
// though Z stands below a in ASCII. Groups nested 999 deep compile; 100,000 opening brackets end
// with 3, the code for memory.
TEST(Regex, RefusesBadPatterns) {
  const struct {
    std::string pattern;
    int error;
  } cases[] = {
      {"", 13},
      {"()", 13},
      {"a|", 13},
      {")", 13},
      {"a|b)", 13},
      {"a(", 9},
      {"(?:a", 9},
      {"*a", 4},
      {"(+)", 4},
      {"a|?", 4},
      {"(a*)*", 4},
      {"(a?){6}", 4},
      {"(a?){5}", 0},
      {"(?:a*)*", 0},
      {"(^)*", 4},
      {"(?-i)(?i)", 4},
      {"a{0}", 11},
      {"a{3,2}", 11},
      {"a{2", 11},
      {"a{2x}", 11},
      {"a{", 11},
      {"[]", 5},
      {"[z-a]", 5},
      {"(?i)[Z-a]", 5},
      {"[a", 10},
      {"[a-", 10},
      {"[a\\", 10},
      {"[\\x4", 10},
      {"[\\d-z]", 14},
      {"[a-c-e]", 14},
      {"\\", 6},
      {"\\x4", 6},
      {"\\1(a)", 7},
      {"(a)\\2", 7},
      {"a\\0", 0},
      {"a(?i)", 0},
      {"[a-]", 0},
      {"a{,5}", 0},
      {"a{99999999999}", 0},
      {std::string(999, '(') + "a" + std::string(999, ')'), 0},
      {std::string(100'000, '('), 3},
  };
  for (const auto& c : cases) EXPECT_EQ(Regex(c.pattern).error, c.error) << c.pattern.substr(0, 50);
}

// The text comes from the compiled form, not from the source: [0-9] turns into \d, letters under
// (?i) into capitals. A bound of 1000 is the one that * and + have, so x{0,1000} is shown as x*
// and y{3,1000} as y{3,}. The text isn't meant to be compiled again: (?:ab)+ loses its brackets,
// and ab+ would repeat the b alone.
TEST(Regex, ShowsPatternsAsItReadsThem) {
  const struct {
    const char *pattern, *shown;
  } cases[] = {
      {"x{0,5}", "x{,5}"},
      {"x{2,}?", "x{2,}?"},
      {"x{0,1000}y{3,1000}z{600,}", "x*y{3,}z{600,}"},
      {"x{3}?y??z+?", "x?y??z+?"},
      {"[0-9]{0,5}[a][^a][a-f]", "\\d{,5}a[^a][a-f]"},
      {"[\\s][^\\w][a-c\\x01_]", "\\s\\W[a-c\x01_]"},
      {"(?:ab)+(a)((b))", "ab+(a)((b))"},
      {"(a|b.)|[bc]", "(a|b.)|[bc]"},
      {"a\\+b\\.c\\t", "a\\+b\\.c\\t"},
      {"(?i)v1agra(?-i)x[^a]", "(?i)V1AGRA(?-i)x[^a]"},
      {"a|(?i)b", "a|(?i)B"},
      {"(é)€?\\x41(a)\\1", "(é)€?A(a)\\1"},
  };
  for (const auto& c : cases) {
    const Regex re(c.pattern);
    ASSERT_EQ(re.error, 0) << c.pattern;
    EXPECT_EQ(re.message(ZB_REG_OK), "Succes : "s + c.shown);
  }
}

TEST(Regex, MessagesFitTheirBuffer) {
  const Regex re("a+b(c)");
  EXPECT_EQ(re.message(ZB_REG_ABANDONED), "Unknown error code : a+b(c)");
  // "Succes : " takes 9 characters and the pattern 6, so 15 just fit, with the NUL at buf[15].
  // With 12 the text is cut after a+b and the answer is 3, the code for memory.
  EXPECT_EQ(re.message(ZB_REG_OK, 15), "Succes : a+b(c)");
  EXPECT_EQ(re.message_result, 0);
  EXPECT_EQ(re.message(ZB_REG_OK, 12), "Succes : a+b");
  EXPECT_EQ(re.message_result, 3);
  EXPECT_EQ(re.message(ZB_REG_OK, 4), "Succ");
  EXPECT_EQ(re.message_result, 3);

  char buf[30];
  EXPECT_EQ(zb_regerror(ZB_REG_PAREN, nullptr, buf, 29), 0);
  EXPECT_STREQ(buf, "Parenthesis missing ) : ");
  // The unfinished set was kept by the failed compilation and is written closed.
  EXPECT_EQ(Regex("ab[c").message(ZB_REG_BRACKET), "Bracket missing ] : ab[c]");
}

TEST(Regex, FindsTheMatchesOfItsSyntax) {
  const struct {
    std::string pattern, text, expected;
  } cases[] = {
      // Repetition.
      {"(?:xa?)*ab", "xaxab", "(0,5)"},
      {"(x\\d?)+1", "x12", "(0,2)(0,1)"},
      {"(b)+z", "bbxbbz", "(3,6)(4,5)"},
      {"^(a|ab)+c", "aabc", "(0,4)(1,3)"},
      {"^(a{1,2}?)(a*)b", "aaab", "(0,4)(0,1)(1,3)"},
      {"x(\\d)*$", "x123", "(0,4)(3,4)"},
      {"^(a*){0,5}$", "aa", "(0,2)(2,2)"},
      {"^(é)+é", "ééé", "(0,6)(2,4)"},
      {"a??b\\d", "ab", "1"},
      {".*?foo\\d", "xfooz", "1"},
      {".a+b", "aab", "(0,3)"},
      {"a{2,3}b", "aaaab", "(2,5)"},
      {"[A-Z]\\w+ ", "Bcd ", "(0,4)"},
      {"[A-Z]\\w{1,3}c\\d", "ABacxc1", "(1,7)"},
      {"^\\w*a?b", "acb", "(0,3)"},
      {"x[a-z0-9]*\\d?com", "xfoo1bcom", "(0,9)"},
      {"^(?:a+)+?", "aa", "(0,2)"},
      // What is optional at the end of a repeated group may be followed by the group's next repetition.
      {"(a+b?){2}", "aa", "(0,2)(1,2)"},
      {"(?:\\d{2,4}[ .-]?){3}", "061234567", "(0,9)"},
      {"[\\w.]+@(?:\\w+[.-]?){2,}\\.com", "ann@example.com", "(0,15)"},
      {"^(?:\\d{2,4}[ .-]?){3}$", "061234567", "(0,9)"},
      {"^(\\w+\\.?)+@", "some.words.and.many.more.words", "1"},
      // A repeated group that may be empty doesn't hide what follows it.
      {"(?:Ab*(1?\?){1,2})b", "1AbA", "(1,3)(2,2)"},
      {"x\\w*(?:-?\\.?){1,2}com", "xfoocom", "(0,7)"},
      {"^\\w+(\\d?){2}c", "abc", "(0,3)(2,2)"},
      {"^\\w*(?:-?\\.?)(?:-?\\.?)(?:-?\\.?)(?:-?\\.?)(?:-?\\.?)(?:-?\\.?)com", std::string(400, 'c') + '!',
       "1"},
      {"^a{2147483648}$", "", "1"},
      // * and + stop at 1000.
      {"^a*$", std::string(1000, 'a'), "(0,1000)"},
      {"^a*$", std::string(1001, 'a'), "1"},
      {"^a{0,1001}$", std::string(1001, 'a'), "(0,1001)"},
      // Which match is found: the rarest element first, from the right when the pattern ends in $.
      {"\\d|a", "a1", "(1,2)"},
      {"((-|\\+)?(\\d+))", "12 -5", "(3,5)(3,5)(3,4)(4,5)"},
      {"x.*?y$", "x1x2y", "(2,5)"},
      {"(a*)(a*)$", "aaa", "(0,3)(0,0)(0,3)"},
      {"a?[^x]", "bxax", "(0,1)"},
      {"-?[^,]+", ",,ab", "(2,4)"},
      {"(b\\d)?[^x]", "xa", "(1,2)(-1,-1)"},
      {"(?:b\\d)?a?", "ab", "(0,1)"},
      {"([ab]{2}|-*)b\\1b", "1bbb", "(1,3)(1,1)"},
      // Anchors hold at the ends of the text only, once.
      {"^b", "a\nb", "1"},
      {"a$", "a\n", "1"},
      {"^*a$+", "a", "(0,1)"},
      {"a(?:$)?b", "ab", "(0,2)"},
      {"a($)?", "ab", "(0,1)(-1,-1)"},
      {"(^)?a", "ba", "(1,2)(-1,-1)"},
      {"^a+($)?a", "aa", "(0,2)(-1,-1)"},
      // Case modes end with their group.
      {"Viagra|(?i)viagra", "buy viagra", "(4,10)"},
      {"((?i)a)b", "xAb", "(1,3)(1,2)"},
      {"((?i)a)b", "AB", "1"},
      {"(?i)[^x]y", "xyXY-Y", "(4,6)"},
      // Groups and back-references.
      {"(?:(a)|b)c", "bc", "(0,2)(-1,-1)"},
      {"(ab){2}\\1", "ababab", "(0,6)(2,4)"},
      {"(a)\\\\\\1", "a\\a", "(0,3)(0,1)"},
      {"(b?)\\1c", "xc", "(1,2)(1,1)"},
      {"b(a)\\1?$", "baa", "(0,3)(1,2)"},
      {"(b|[ab])\\1", "ab", "1"},
      {"((?:abca)?|(a)bc)\\2\\1", "zabcaabc", "(1,8)(1,4)(1,2)"},
      {"(a?|(a)b)\\2", "xaba", "(1,4)(1,3)(1,2)"},
      {"(?i)(ab)\\1", "abAB", "(0,4)(0,2)"},
      {"(a)|b\\1", "b", "1"},
      {"a\\0", "aa", "1"},
      // Characters: UTF-8 or the single byte; . takes neither CR nor LF.
      {"é", "x\xE9y", "(1,2)"},
      {"(?i)é", "\xC3\x89", "(0,2)"},
      {"(?i)é", "\xC9", "(0,1)"},
      {"[é€]+", "a€é\xE9", "(1,7)"},
      {"[é]", "\xC3", "1"},
      {"é€", "\xC3\xC3\xA9\xE2\x82\xAC", "(1,6)"},
      {"^.é$", "€é", "(0,5)"},
      {"^.*é", "é", "(0,2)"},
      {"^\\W{1,2}é", "-é", "(0,3)"},
      {"^é$", "é", "(0,2)"},
      {"^.$", "\n", "1"},
      {"^..$", "\0\xFF"s, "(0,2)"},
      {"\\x13(\\x00|\\s)*D", "\x13 \0D"s, "(0,4)(2,3)"},
      {"[\\b\\t]+", "x\b\t", "(1,3)"},
      // \D in brackets negates what stands there.
      {"[a\\D]", "a1b", "(2,3)"},
      {"[+\\-]", "a-", "(1,2)"},
  };
  for (const auto& c : cases) {
    const Regex re(c.pattern);
    ASSERT_EQ(re.error, 0) << c.pattern;
    EXPECT_EQ(re.search(c.text), c.expected) << c.pattern << " on " << c.text.substr(0, 50);
  }
}

TEST(Regex, FlagsAndGroups) {
  EXPECT_EQ(Regex("a(b)", ZB_REG_ICASE).search("xAB"), "(1,3)(2,3)");
  EXPECT_EQ(Regex("(a)(b)", ZB_REG_NOSUBMATCH).search("ab"), "(0,2)");
  // The reference needs group 1, so the flag doesn't take it away.
  EXPECT_EQ(Regex("(a)\\1", ZB_REG_NOSUBMATCH).search("aa"), "(0,2)(0,1)");

  const Regex re("(a)(b)?");
  // The sevens show which pairs were written: none without a match, two when two are asked for,
  // and of four just the three that the pattern has. The unused (b)? gets -1.
  zb_regmatch_t pairs[4] = {{7, 7}, {7, 7}, {7, 7}, {7, 7}};
  EXPECT_EQ(zb_regexec(re.re, "c", 4, pairs, 0), ZB_REG_NOMATCH);
  EXPECT_EQ(pairs[0].start, 7);
  EXPECT_EQ(zb_regexec(re.re, "a", 2, pairs, 0), ZB_REG_OK);
  EXPECT_EQ(pairs[1].end, 1);
  EXPECT_EQ(pairs[2].end, 7);
  EXPECT_EQ(zb_regexec(re.re, "a", 4, pairs, 0), ZB_REG_OK);
  EXPECT_EQ(pairs[2].end, -1);
  EXPECT_EQ(pairs[3].end, 7);
  EXPECT_EQ(zb_regexec(re.re, "a", 0, nullptr, 0), ZB_REG_OK);
  EXPECT_EQ(zb_regexec(Regex("(a)\\1").re, "aa", 0, nullptr, 0), ZB_REG_OK);

  std::string many;
  for (int i = 0; i < 150; ++i) many += "(a)";
  EXPECT_EQ(Regex(many).search(std::string(150, 'a')).substr(0, 19), "(0,150)(0,1)(1,2)(2");

  EXPECT_EQ(Regex("(a").search("a"), "2");
  // Compiling again replaces the pattern: group_count falls from 3 to 1, so one pair comes back.
  EXPECT_EQ(zb_regcomp(re.re, "b", 0), ZB_REG_OK);
  EXPECT_EQ(re.search("ab"), "(1,2)");
  zb_regfree(nullptr);
}

// Texts made to keep a search busy end it within its limits.
TEST(Regex, HostileTextsEndTheSearch) {
  const auto times = [](int n, const char* text) {
    std::string repeated;
    while (n-- > 0) repeated += text;
    return repeated;
  };
  // Three stars can share 100 letters in 176,851 ways, and no x follows any of them.
  EXPECT_EQ(Regex("^.*.*.*x").search(times(100, "a")), "2");
  EXPECT_EQ(Regex("a.*?b.*?c").search(times(2048, "ab")), "2");
  EXPECT_EQ(Regex("a.{500,}b").search(times(65536, "a")), "1");
  EXPECT_EQ(Regex("a.{500,}a\\w\\d").search(times(65536, "a")), "2");
  // Each of the 40 groups can take an a in two ways, which makes 2^40 paths, and all fail since 50
  // letters stand before the x.
  EXPECT_EQ(Regex("b" + times(40, "(?:a|.)") + "x").search("b" + times(50, "a") + "x"), "2");
  EXPECT_EQ(Regex("(a?){5}(a?){5}(a?){5}b\\d").search(times(5000, "a") + "b"), "1");
  // No letter stands before the digits, so the answer has to be 1, not 2, in spite of the huge
  // count.
  EXPECT_EQ(Regex("[a-z]\\d{1000000}").search(times(2'000'000, "1")), "1");
}

}  // namespace
