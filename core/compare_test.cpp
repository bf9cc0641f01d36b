#include "core/compare.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <string_view>

#include "core/tblock.h"
#include "core/testing.h"

namespace {

using namespace std::literals;

bool contains(std::string_view text, std::string_view needle, int mode) {
  const TBLOCK n = toBlock(needle);
  return TBLOCK::IsNoCaseBufContainedInBlock(toBlock(text), n.ptr, n.len, mode);
}

TEST(Compare, WithCStrings) {
  EXPECT_TRUE(TBLOCK::BlockCompareStr(toBlock("ABC"), "abc"));
  EXPECT_TRUE(TBLOCK::BlockCompareStr(toBlock("\xC9t\xE9"), "ete"));
  EXPECT_FALSE(TBLOCK::BlockCompareStr(toBlock("abcd"), "abc"));
  EXPECT_FALSE(TBLOCK::BlockCompareStr({}, ""));
  EXPECT_FALSE(TBLOCK::BlockCompareStr(toBlock("a"), nullptr));

  EXPECT_TRUE(TBLOCK::IsBlockPrefixedByStr(toBlock("Subject: x"), "subject"));
  EXPECT_FALSE(TBLOCK::IsBlockPrefixedByStr(toBlock("Sub"), "subject"));
  EXPECT_TRUE(TBLOCK::IsBlockPrefixedByStr(toBlock("x"), ""));
  EXPECT_FALSE(TBLOCK::IsBlockPrefixedByStr({}, ""));
  EXPECT_FALSE(TBLOCK::IsBlockPrefixedByStr(toBlock("x"), "", true));
  EXPECT_FALSE(TBLOCK::IsBlockPrefixedByStr(toBlock("Sub"), "sub", true));
  EXPECT_TRUE(TBLOCK::IsBlockPrefixedByStr(toBlock("\xFF\xD8\xFF\xE0"), "\xFF\xD8\xFF", true));

  EXPECT_TRUE(TBLOCK::BlockContainsStr(toBlock("run CMD.EXE"), "cmd.exe"));
  EXPECT_FALSE(TBLOCK::BlockContainsStr(toBlock("cmd.ex"), "cmd.exe"));
  EXPECT_FALSE(TBLOCK::BlockContainsStr(toBlock("a"), ""));
}

TEST(Compare, SyntaxKnowsNoAccents) {
  EXPECT_TRUE(syntax::isSame(toBlock("BASE64"), "base64"));
  EXPECT_FALSE(syntax::isSame(toBlock("b\xE4se64"), "base64"));
  EXPECT_FALSE(syntax::isSame({}, ""));
  EXPECT_TRUE(syntax::isAnyOf(toBlock("Quoted-Printable"), {"base64", "quoted-printable"}));
  EXPECT_TRUE(syntax::beginsWith(toBlock("Multipart/x"), "multipart/"));
  EXPECT_FALSE(syntax::endsWith(toBlock("jo@p\xE4rtner.example"), "@partner.example"));
  EXPECT_TRUE(syntax::contains(toBlock("a; CHARSET=x"), "charset="));
  EXPECT_EQ(syntax::find(toBlock("ch\xE4rset=, charset="), "charset="), 10);
  EXPECT_FALSE(syntax::contains(toBlock("ch\xE4rset="), "charset="));
  EXPECT_EQ(findExact(toBlock("aA\xE0 a\xE0"), toBlock("a\xE0")), 4);
  const TBLOCK partner = toBlock("*@partner.example");
  EXPECT_TRUE(syntax::matchStarPattern(toBlock(" jo@Partner.example"), partner));
  EXPECT_FALSE(syntax::matchStarPattern(toBlock("jo@p\xE4rtner.example"), partner));
  EXPECT_TRUE(matchStarPattern(toBlock("jo@p\xE4rtner.example"), partner));
}

TEST(Compare, Order) {
  const struct {
    std::string_view a, b;
    int order;
  } cases[] = {{"", "", 0},   {"", "a", -1},    {"ab", "ABC", -1},
               {"b", "A", 1}, {"\xE9", "E", 0}, {"a_", "ab", 1}};
  for (const auto& c : cases) {
    EXPECT_EQ(TBLOCK::Blicmp(toBlock(c.a), toBlock(c.b)), c.order) << c.a << ' ' << c.b;
    EXPECT_EQ(TBLOCK::Blicmp(toBlock(c.b), toBlock(c.a)), -c.order) << c.a << ' ' << c.b;
  }
}

// Texts of few different bytes, so that near misses and overlaps abound, against the plain definition.
TEST(FindFolded, AgreesWithDefinition) {
  std::mt19937 random(1);
  const std::string_view bytes = "aA\xE0iI|0\xD8\xC1";
  const auto text = [&](size_t length, size_t variety) {
    std::string s(length, 0);
    for (char& c : s) c = bytes[random() % variety];
    return s;
  };
  for (int round = 0; round < 20000; ++round) {
    const size_t variety = 2 + random() % (bytes.size() - 1);
    const std::string b = text(random() % 80, variety), needle = text(1 + random() % 6, variety);
    int64_t expected = -1;
    for (uint32_t i = 0; expected < 0 && i + needle.size() <= b.size(); ++i)
      if (TBLOCK::EqualFolded(toBlock(b).from(i).first(static_cast<uint32_t>(needle.size())),
                              toBlock(needle)))
        expected = i;
    ASSERT_EQ(TBLOCK::FindFolded(toBlock(b), toBlock(needle)), expected) << b << " / " << needle;
  }
}

TEST(FindFolded, HostileTextsTakeLinearTime) {
  const std::string text = std::string(1 << 20, 'a') + "b" + std::string(1 << 18, 'a') + "ca";
  const std::string absent = std::string(1 << 17, 'A') + "c" + std::string(1 << 17, 'A');
  const std::string present = std::string(1 << 18, 'A') + "CA";
  EXPECT_LT(secondsFor([&] {
              EXPECT_EQ(TBLOCK::FindFolded(toBlock(text), toBlock(absent)), -1);
              EXPECT_EQ(TBLOCK::FindFolded(toBlock(text), toBlock(present)), (1 << 20) + 1);
            }),
            20);  // the plain search takes minutes
}

TEST(SpreadSearch, FindsLettersAtEvenDistance) {
  const struct {
    std::string_view text, needle;
    bool found;
  } cases[] = {
      {"run p.o.w.e.r.s.h.e.l.l. now", "powershell", true},
      {"run P  O  W  E  R  S  H  E  L  L   now", "powershell", true},
      {"run powershell now", "powershell", false},
      {"run p.o.w.e.r...s.h.e.l.l. now", "powershell", true},     // one place left empty
      {"run p.o.w...e.r...s.h.e.l.l. now", "powershell", false},  // but not two
      {"a.b", "ab", false},                                       // room for needle and distance must follow
      {"a.b..", "ab", true},
      {"                    a                    b                     ", "ab", true},
      {"a.b..", "a", false},
      {"", "ab", false},
  };
  for (const auto& c : cases) EXPECT_EQ(contains(c.text, c.needle, 1), c.found) << c.text;
}

TEST(SpreadSearch, FindsHexDigitsAmongJunk) {
  const struct {
    std::string_view text;
    bool found;
  } cases[] = {
      {"43 6F\r\n62 6A 00", true},
      {"436F626A0", false},
      {"436F626A", false},
      {"43 6F626A", false},
      {"43 6F626A0", true},
      {"436f626a  0", true},
      {"43-------------------6F626A0", true},    // 19 bytes of junk
      {"43--------------------6F626A0", false},  // 20
  };
  for (const auto& c : cases) EXPECT_EQ(contains(c.text, "436F626A", 2), c.found) << c.text;
}

TEST(LetterCompare, IgnoresOtherBytes) {
  const TBLOCK dash = toBlock("-");
  EXPECT_TRUE(TBLOCK::BlockCompareWithoutChars(toBlock("V1-i.a"), toBlock("via"), {}));
  EXPECT_FALSE(TBLOCK::BlockCompareWithoutChars(toBlock("via"), toBlock("VIA"), {}));  // b is folded already
  EXPECT_FALSE(TBLOCK::BlockCompareWithoutChars(toBlock("via"), toBlock("viag"), {}));
  EXPECT_TRUE(TBLOCK::BlockCompareWithoutChars(toBlock("vxixa"), toBlock("via"), toBlock("x")));

  EXPECT_TRUE(TBLOCK::BlockBeginWithoutChars(toBlock("v-i-a-g-r-a"), toBlock("viagra"), dash));
  EXPECT_FALSE(TBLOCK::BlockBeginWithoutChars(toBlock("viagra"), toBlock("viagra"), dash));
  EXPECT_FALSE(TBLOCK::BlockBeginWithoutChars(toBlock("v-i-a-g"), toBlock("viagra"), dash));
  EXPECT_TRUE(TBLOCK::BlockContainWithoutChars(toBlock("buy V-iagra"), toBlock("viagra"), dash));
  EXPECT_FALSE(TBLOCK::BlockContainWithoutChars(toBlock("buy-viagra"), toBlock("viagra"), dash));
  EXPECT_TRUE(TBLOCK::BlockContainWithoutChars(toBlock("x"), toBlock("12.3"), dash));
}

TEST(BlockMatchBuf, StarsAtTheEnds) {
  const struct {
    std::string_view text, pattern;
    bool match;
  } cases[] = {
      {"", "*", true},       {"abc", "*", true},     {"abc", "**", false},    {"", "**", false},
      {"abc", "ABC", true},  {"abcd", "abc", false}, {"abcd", "abc*", true},  {"abc", "abc*", true},
      {"ab", "abc*", false}, {"xabc", "*abc", true}, {"abcx", "*abc", false}, {"bc", "*abc", false},
      {"xaby", "*b*", true}, {"b", "*b*", true},     {"", "*b*", false},      {"", "", false},
      {"abc", "", false},    {"a*b", "a*b", true},   {"axb", "a*b", false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(TBLOCK::BlockMatchBuf(toBlock(c.text), toBlock(c.pattern)), c.match)
        << c.text << " / " << c.pattern;
}

}  // namespace
