/*
 * Tests REGEX, its pool and the free functions by their results alone: what a pool stores and
 * hands out, how errors and unused groups show, how matches are replaced and what a search costs.
 * A test that needs a pool makes its own, so counts start from nothing and depend on the order of
 * calls within that test. Patterns are string literals or constants, which outlive the objects
 * that refer to them.
 */
#include "regex/regex.h"

#include <gtest/gtest.h>

#include "core/purse.h"

namespace {

TEST(REGEXPOOL, CompilesEachPatternOnce) {
  REGEXPOOL pool;
  pool.addAllHardCodedRegexes();
  EXPECT_EQ(pool.count(), 38u);  // three are the same text
  const zb_regex* exim = pool.find(toBlock(REGEXPOOL::_ID_EXIM));
  ASSERT_TRUE(exim);
  zb_reg_errcode_t err;
  pool.addCompiledRegex(toBlock(REGEXPOOL::_SENDMAIL_ID_EXIM), err);
  EXPECT_EQ(err, ZB_REG_OK);
  // The pool goes by the text and not by the name: another constant with the same text leads to
  // the object compiled first, which the second add did not replace.
  EXPECT_EQ(pool.find(toBlock(REGEXPOOL::_SENDMAIL_ID_LEG1)), exim);

  pool.addCompiledRegex(toBlock("a"), err);
  pool.addCompiledRegex(toBlock("A"), err);
  // 38 and two more, since the case of the text counts. Below, neither the faulty pattern nor the
  // empty one adds an entry, though only the first reports an error.
  EXPECT_EQ(pool.count(), 40u);
  pool.addCompiledRegex(toBlock("(a"), err);
  EXPECT_EQ(err, ZB_REG_PAREN);
  pool.addCompiledRegex({}, err);
  EXPECT_EQ(err, ZB_REG_OK);
  EXPECT_EQ(pool.count(), 40u);
}

TEST(REGEXPOOL, KeepsGroupsForThoseWhoReadThem) {
  REGEXPOOL pool;
  zb_reg_errcode_t err;
  const TBLOCK pattern = toBlock("(a)(b)");
  pool.addCompiledRegex(pattern, err, true);
  // An entry compiled without groups is hidden from a caller who wants them. That REGEX compiles
  // its own and reads 3 pairs, the whole and two groups, while one that needs no groups reads 1.
  EXPECT_EQ(pool.find(pattern), nullptr);
  REGEXDETAILS details;
  EXPECT_EQ(REGEX(pattern, &pool).matchWithDetails(toBlock("ab"), details), 3u);
  EXPECT_EQ(REGEX(pattern, &pool, true).matchWithDetails(toBlock("ab"), details), 1u);
  pool.addCompiledRegex(pattern, err);
  // Compiling with groups takes the place of the entry without them, so the count stays at 1 and
  // find now succeeds.
  EXPECT_EQ(pool.count(), 1u);
  EXPECT_TRUE(pool.find(pattern));
}

TEST(REGEXPOOL, HardCodedPatternsFitTheirTexts) {
  const struct {
    const char *pattern, *good, *bad;
  } cases[] = {
      {REGEXPOOL::_RECEIVEDWARE_EXPRDATE, "Tue, 4 Mar 2008 10:11:12 +0100 (CET)", "4 March 2008"},
      {REGEXPOOL::_RECEIVEDWARE_EXCHANGE, "Microsoft SMTPSVC(6.0.3790.211)", "Microsoft Windows"},
      {REGEXPOOL::_MobRegex, "----=_NextPart_000_0012_01C8FFFF.1234ABCD", "_NextPart_000_0012"},
      {REGEXPOOL::_X_ORIGINAL_ARRIVAL_TIME, "04 Mar 2008 10:11:12.0312 (UTC) FILETIME=[01C87DDF:12ABCDEF]",
       "FILETIME=[01C87DDF:12ABCDEF]"},
      {REGEXPOOL::_SUBST_MONEY_2, "USD 2,500,000.00", "USD 2,500"},
      {REGEXPOOL::_CHECKFROM_MACHIN, "\"Dr. John Smith\" <JohnSmith@", "john <john@"},
      {REGEXPOOL::_APPLE_MAIL_MSG_ID, "<0A1B2C3D-0A1B-0A1B-0A1B-0A1B2C3D4E5F@host.example>", "<0A1B@host>"},
      {REGEXPOOL::_GMAIL_ID, "a1b2c3d4e5f6.12.2008.03.04.10.11.12", "a1b2.2008"},
  };
  REGEXPOOL pool;
  pool.addAllHardCodedRegexes();
  for (const auto& c : cases) {
    EXPECT_EQ(BlockMatchRegex(toBlock(c.good), c.pattern, &pool), 0) << c.pattern;
    // Without a pool the pattern is compiled on the spot. The result must be 1 and not 2, so this
    // also shows that it compiles and the search finishes.
    EXPECT_EQ(BlockMatchRegex(toBlock(c.bad), c.pattern, nullptr), 1) << c.pattern;
  }
}

TEST(REGEX, TellsWhatIsWrong) {
  REGEX re;
  EXPECT_EQ(re.match(toBlock("a")), 2);
  EXPECT_FALSE(re.set(toBlock("(abc"), nullptr));
  EXPECT_TRUE(re.failed());
  EXPECT_EQ(re.match(toBlock("abc")), 2);
  REGEXDETAILS details;
  EXPECT_EQ(re.matchWithDetails(toBlock("abc"), details), 0u);
  char message[100];
  re.getError(message, sizeof message);
  EXPECT_STRNE(message, "");
  char small[5] = "xxxx";
  // With a size of 3 the NUL lands at index 2 and index 3 must stay untouched.
  re.getError(small, 3);
  EXPECT_EQ(small[2], 0);
  EXPECT_EQ(small[3], 'x');
  EXPECT_TRUE(re.set(toBlock("b"), nullptr));
  EXPECT_FALSE(re.failed());
  REGEX moved = std::move(re);
  EXPECT_EQ(moved.match(toBlock("abc")), 0);
  EXPECT_EQ(moved.match(toBlock("a")), 1);
}

TEST(REGEX, SharedPatternsBelongToThePool) {
  // Declared before a and b, so it is destroyed after them; a points to a pattern inside it.
  REGEXPOOL pool;
  REGEX a, b;
  EXPECT_TRUE(a.share(toBlock("x+"), pool));
  EXPECT_EQ(pool.count(), 1u);
  EXPECT_TRUE(b.set(toBlock("y+"), &pool));
  EXPECT_EQ(pool.count(), 1u);
  EXPECT_FALSE(b.share(toBlock("y)"), pool));
  EXPECT_TRUE(b.failed());
  EXPECT_EQ(a.match(toBlock("x")), 0);
}

TEST(REGEX, Details) {
  REGEXDETAILS details;
  int32_t start, end;
  EXPECT_EQ(REGEX("(a)(b)?").matchWithDetails(toBlock("a"), details), 2u);
  EXPECT_EQ(REGEX("b*").matchWithDetails({}, details), 1u);
  EXPECT_TRUE(details.getDetail(0, start, end));
  EXPECT_EQ(start, 0);
  EXPECT_EQ(end, 0);
  EXPECT_FALSE(details.getDetail(1, start, end));
  EXPECT_EQ(start, -1);

  const TBLOCK text = toBlock("xx=yy");
  // The unused group 2 stays in the list because group 3 behind it matched and must keep its
  // number: the whole and three groups make 4.
  EXPECT_EQ(REGEX("(x+)(;)?=(y+)").matchWithDetails(text, details), 4u);
  EXPECT_EQ(details.get(1, text).view(), "xx");
  EXPECT_TRUE(details.getDetail(2, start, end));
  EXPECT_TRUE(details.get(2, text).empty());
  EXPECT_EQ(details.get(3, text).view(), "yy");
  EXPECT_EQ(REGEX("z").matchWithDetails(text, details), 0u);
}

TEST(BlockMatchRegex, PresenceAndAbsence) {
  EXPECT_EQ(BlockMatchRegex({}, "^$", nullptr), 0);
  EXPECT_EQ(BlockMatchRegex(toBlock("x"), "^$", nullptr), 1);
  EXPECT_EQ(BlockMatchRegex(toBlock("\n"), ".", nullptr), 0);
  EXPECT_EQ(BlockMatchRegex({}, ".", nullptr), 1);
  EXPECT_EQ(BlockMatchRegex(toBlock("x"), "", nullptr), 2);
}

TEST(ReplaceRegex, EveryMatch) {
  const struct {
    const char* pattern;
    std::string_view text;
    const char* replaced;
  } cases[] = {
      {"o", "foo", "f--"},
      {"z", "foo", "foo"},
      {"^f", "ffo", "--o"},
      {"x*", "ab", "-a-b"},
      {"o", {"f\0o\0", 4}, "f\xA7-"},
      {"o", "", ""},
  };
  for (const auto& c : cases) {
    // Old content shows that the result replaces what out held.
    STR out("old");
    ReplaceRegex(toBlock(c.pattern), toBlock(c.text), toBlock("-"), out, nullptr);
    EXPECT_EQ(out, c.replaced) << c.pattern;
  }
}

TEST(REGEX, PaysForHardSearches) {
  std::string text;
  for (int i = 0; i < 100; ++i) text += "a<";
  text += ">@";
  // The text is "a<" a hundred times, then ">@". For hard there are 5050 pairs of an a and a later
  // <, and none can match, since [^>]* would have to cross the > to reach the @. easy finds no
  // letter between < and > and must cost nothing.
  const REGEX hard("a.*<[^>]*@"), easy("<[a-z]>@$");
  Purse purse(10'000'000);
  EXPECT_TRUE(purse.spendOn([&] { EXPECT_EQ(easy.match(toBlock(text)), 1); }));
  EXPECT_EQ(purse.left(), 10'000'000u);
  int searches = 0;
  // searches lives outside the lambda, so it still tells how far the loop came when the purse ran
  // out: past the first search, but well before the hundredth.
  EXPECT_FALSE(purse.spendOn([&] {
    for (; searches < 100; ++searches) hard.match(toBlock(text));
  }));
  EXPECT_GT(searches, 1);
  EXPECT_LT(searches, 50);
  EXPECT_EQ(hard.match(toBlock(text)), 1);  // a host's own

  // Long texts are hard for some patterns without anybody's will.
  constexpr uint64_t kRoom = 100'000'000;
  Purse purseOfLong = Purse::forText(kRoom);
  // Each line has 29 bytes, so the text grows by 290,000. Searching it must cost something, but
  // less than a quarter of the room.
  for (int i = 0; i < 10'000; ++i) text += "Some words for free, at once\n";
  EXPECT_TRUE(purseOfLong.spendOn([&] { REGEX("(.*free.*){3}").match(toBlock(text)); }));
  EXPECT_GT(purseOfLong.left(), kRoom * 3 / 4);
  EXPECT_LT(purseOfLong.left(), kRoom);
}

}  // namespace
