/*
 * Checks which line, label or bare yes a text gets from sections of the different kinds. The first
 * test runs a table of cases through matchSection on one dictionary with a short and a long
 * section of strings, then looks at digests apart, because they match without a line. The second
 * covers the lookups that give a name and the replacement of matches by names, once with patterns
 * compiled on demand and once with patterns compiled beforehand.
 */
#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"

namespace {

std::string textOf(const HSTUFF& index, const TQKLINE* line) {
  return line ? std::string(index.lineText(*line).view()) : "none";
}

TEST(SectionMatch, EveryKindOfSection) {
  std::string many = "[#Many]\n";
  for (int i = 0; i < 100; ++i) many += "text" + std::to_string(i) + '\n';
  // After a hundred plain texts come the lines with stars, the catch-all last. So "text" equals
  // none of text0 to text99 and ends at "*", while "Text99" finds its own line first.
  many += "Gift|*free*\nbe*in\n*\n";
  const std::string few =
      "[#Strings]\nGift|*free*\nempty|\nplain\n"
      "[$Hashed]\nprix\n"
      "[!Patterns]\n(unclosed\n(?i)^re:\n"
      "[:Named]\nno name:x\nN.1:^a+$\n"
      "[*Digests]\nSecret\n"
      "[@Sorted]\nOne\nTwo\nThree\nFour\nFive\n"
      "[Words]\nword\n"
      "[^Rules]\nR:Subject=x\n";
  const auto index = testDictionary((few + many).c_str());
  const struct {
    const char *section, *text, *line;
  } cases[] = {
      {"Strings", "A FREE gift", "Gift|*free*"},
      {"Strings", "Plain", "plain"},
      {"Strings", "Gift", "none"},
      {"Many", "A FREE gift", "Gift|*free*"},
      {"Many", " Begin ", "be*in"},
      {"Many", "Text99", "text99"},
      {"Many", "text", "*"},
      {"Hashed", "PR\xCFX", "prix"},
      {"Hashed", "prix*", "none"},
      {"Patterns", "Re: hello", "(?i)^re:"},
      {"Named", "aaa", "N.1:^a+$"},
      {"Named", "x", "none"},
      {"Digests", "secret", "none"},
      {"Words", "word", "none"},
      {"Rules", "x", "none"},
  };
  for (const auto& c : cases) {
    // Left without a value on purpose: matchSection has to set it in every case, including those
    // that find nothing.
    const TQKLINE* line;
    const TQKSECTION* section = index->sectionByName(toBlock(c.section));
    ASSERT_TRUE(section) << c.section;
    EXPECT_EQ(index->matchSection(section, toBlock(c.text), &line), c.line != std::string("none"));
    EXPECT_EQ(textOf(*index, line), c.line) << c.section << ' ' << c.text;
    EXPECT_FALSE(index->matchSection(section, {}));
  }
  // Digests are compared exactly: "Secret" is found, whereas "secret" in the table above is not.
  EXPECT_TRUE(index->matchSection(index->sectionByName("Digests"), toBlock("Secret")));
  const TQKSECTION* sorted = index->sectionByName("Sorted");
  // Asking for each of the five reaches the first and the last place of the sorted digests as well
  // as those between.
  for (const char* text : {"One", "Two", "Three", "Four", "Five"})
    EXPECT_TRUE(index->matchSection(sorted, toBlock(text))) << text;
  for (const char* text : {"one", "Six", "Seven", "Eight"})
    EXPECT_FALSE(index->matchSection(sorted, toBlock(text))) << text;
  EXPECT_FALSE(index->findSortedMd5("Sorted", nullptr));
  EXPECT_FALSE(index->matchSection(nullptr, toBlock("x")));
}

TEST(SectionMatch, Names) {
  const char* source =
      "[#Banks]\nno pattern:\nplain\nBank : *loan* \n"
      "[:Shapes]\nDIGITS:[0-9]+\nWORD:[a-z]+\n";
  // The same before and after the patterns are compiled.
  const auto raw = HSTUFF::load(testImage(source));
  // The first dictionary compiles its patterns during each call, the second has them ready, so
  // both branches of firstPattern run.
  for (const auto& index : {raw, testDictionary(source)}) {
    EXPECT_EQ(index->matchFirstNamedLine("Banks", toBlock("cheap loan offer")).view(), "Bank");
    EXPECT_EQ(index->matchFirstNamedLine("Banks", toBlock("plain")).view(), "");
    EXPECT_EQ(index->matchFirstNamedRegex("Shapes", toBlock("call 0800")).view(), "DIGITS");
    // Banks holds strings, not named patterns, so its kind alone rules it out.
    EXPECT_EQ(index->matchFirstNamedRegex("Banks", toBlock("x")).view(), "");
    STR out;
    // DIGITS runs first and gives "CALL /DIGITS now"; WORD then finds "now" but leaves the
    // capitals of CALL and DIGITS alone.
    index->replaceRegexMacro("Shapes", toBlock("CALL 0800 now"), out, "/", "");
    EXPECT_EQ(out, "CALL /DIGITS /WORD");
    // Without a section the text still arrives in `out`, its zero byte turned into \xA7.
    index->replaceRegexMacro("Missing", toBlock({"a\0b", 3}), out, "/", "");
    EXPECT_EQ(out, "a\xA7\x62");
    EXPECT_EQ(textOf(*index, index->searchString(index->sectionByName("Banks"), toBlock("PLAIN"))), "plain");
  }
}

}  // namespace
