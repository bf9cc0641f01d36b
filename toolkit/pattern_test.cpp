#include "toolkit/pattern.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(PatternTest, FindsBytesAndExpressions) {
  const std::string nul("a\0b", 3);
  const struct {
    const char* pattern;
    std::string text;
    const char* found;  // the whole match and its groups; null: none
  } cases[] = {
      {"%%EOF", "1 %%EOF 2", "%%EOF,,,"},
      {R"(this\.subject)", "this_subject this.subject", "this.subject,,,"},
      {R"(a\\\()", R"(a( a\()", R"(a\(,,,)"},
      {"end\\", "the end", "end,,,"},
      {"", "text", ",,,"},
      {"getIcon", "geticon", nullptr},
      {"b", nul, "b,,,"},
      {R"(trailer\s*<<)", "trailer \r\n<<", "trailer \r\n<<,,,"},
      {R"((\d+)\.(\d+)|(x))", "-1.7", "1.7,1,7,"},
      {R"(\sb|$)", nul, ",,,"},
      {R"((\d+)\s+R)", "12 G", nullptr},
      {"(a", "(a", nullptr},
      {"a)", "a)", nullptr},
  };
  for (const auto& c : cases) {
    const Pattern pattern("name", c.pattern);
    const auto match = pattern.find(c.text);
    std::string found;
    for (size_t i = 0; match && i < 4; ++i) found += (i ? "," : "") + std::string(match->group(i));
    EXPECT_EQ(match.has_value(), c.found != nullptr) << c.pattern;
    if (!match || !c.found) continue;
    EXPECT_EQ(found, c.found) << c.pattern;
    EXPECT_EQ(match->whole.data() + match->whole.size(), c.text.data() + match->end) << c.pattern;
  }
}

TEST(PatternTest, FindsAllBehindTheChosenGroup) {
  const Pattern pairs("pairs", R"((\w)(\w))");
  EXPECT_THAT(pairs.findAll("abcd"), ElementsAre("ab", "cd"));
  EXPECT_THAT(pairs.findAll("abcd", 1), ElementsAre("a", "b", "c"));
  EXPECT_THAT(pairs.findAll("abcd", 1, 2), ElementsAre("a", "b"));
  EXPECT_THAT(pairs.findAll("abcd", 3), ElementsAre());
  EXPECT_THAT(Pattern("first", "^a").findAll("aaba"), ElementsAre("a", "a"));
}

TEST(PatternTest, TablesTellWhetherAllAreReadyAndUsed) {
  const PatternTable::Row rows[] = {{"one", "1"}, {"digits", R"(\d+)"}, {"broken", "(a"}};
  const PatternTable table(rows);
  EXPECT_FALSE(table.ready());
  EXPECT_TRUE(PatternTable(std::span(rows).first(2)).ready());
  (void)table[1].find("a");
  (void)table[1].find("1");
  EXPECT_EQ(table[1].name(), "digits");
  EXPECT_EQ(table[1].uses(), 2u);
  EXPECT_EQ(table[0].uses(), 0u);
}

}  // namespace
