/*
 * Checks the comparison of a single word with a single keyword, first alone, then going on into
 * the next words of a list, then with stars. Results are sets of bits, moFound with the tolerances
 * that were needed, and are compared exactly: a tolerance that was allowed but not used must not
 * show up. On a match in a list the index must have moved to the word where the keyword ended.
 */
#include "dictionary/keywordword.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Passes no list of words, so a keyword that outlasts the text gives 0.
uint32_t compare(const char* text, const char* keyword, uint32_t options, bool prefix = false) {
  return BlockCompareKeyword(toBlock(text), toBlock(keyword), options, prefix);
}

TEST(BlockCompareKeyword, TellsWhichTolerancesWereNeeded) {
  // Some tolerances rule out others. In "crd1t" the missing "e" ends all further ones, so the "1"
  // fails; in "crexdxit" the first "x" uses up moUseless. "CREDxIT" passes without moUseless
  // because "x" is the only character of at least six that isn't a capital, but some tolerance
  // must be allowed. The bar in "cred|it" is filling, as three characters face the two of "it"; in
  // "cred|t" it stands for the "i". Literals are cut behind an escape where the next letter would
  // be read as a hex digit.
  const struct {
    const char *text, *keyword;
    uint32_t options, used;  // used: 0 for no match
  } cases[] = {
      {"CREDIT", "credit", 0, moFound},
      {"Cr\xE9"
       "dit",
       "credit", 0, moFound},
      {"Cr\xC9"
       "dit",
       "credit", moCheatAccent, moFound},
      {"\xDF"
       "es",
       "yes", moCheatAccent, 0},
      {"cr\xCB"
       "dit",
       "credit", moCheatAccent, moFound | moCheatAccent},
      {"credit", "Credit", 0, 0},
      {"credi", "credit", 0, 0},
      {"credits", "credit", 0, 0},
      {"credit-card", "credit", 0, moFound},
      {"", "credit", 0, 0},
      {"cr^edit", "credit", 0, moFound | moBroken},
      {"cr3dit", "credit", 0, 0},
      {"cr3dit", "credit", moNear, moFound | moNear},
      {"cr3d!t", "credit", moNear, moFound | moNear},
      {"cerdit", "credit", moPermut, moFound | moPermut},
      {"crexdit", "credit", moUseless, moFound | moUseless},
      {"crexdxit", "credit", moUseless, 0},
      {"CREDxIT", "credit", moNear, moFound | moUseless},
      {"CREDxIT", "credit", 0, 0},
      {"CRxEdIt", "credit", moUseless, moFound | moUseless},
      {"crdit", "credit", moMissing, moFound | moMissing},
      {"crd1t", "credit", moMissing | moNear, 0},
      {"creddit", "credit", moDouble, moFound | moDouble},
      {"credittt", "credit", moDouble, moFound | moDouble},
      {"cred|it", "credit", moNear, moFound | moBroken},
      {"cred|t", "credit", moNear, moFound | moNear},
      {"creditx", "credit", moFinalUseless, moFound | moFinalUseless},
      {"credits", "credit", moFinalUseless, 0},
      // Two kinds may come together, a third no more.
      {"cerdd1t", "credit", moTips, 0},
      {"cerd1t", "credit", moTips, moFound | moPermut | moNear},
      // Characters with a meaning of their own.
      {"prix", "prix&", 0, moFound},
      {"prixs", "prix&", 0, moFound},
      {"prix's", "prix&", 0, moFound},
      {"prixes", "prix&", 0, 0},
      {"+1.250,00", "#", 0, moFound},
      {"1O0", "#", 0, moFound | moNear},
      {"+", "#", 0, 0},
      {"a10b", "a#b", 0, moFound},
      {"cat", "c~t", 0, moFound},
      {"cat", "c\\~t", 0, 0},
      {"c~t", "c\\~t", 0, moFound},
      {"#1", "\\#1", 0, moFound},
  };
  for (const auto& c : cases)
    EXPECT_EQ(compare(c.text, c.keyword, c.options), c.used) << c.text << " " << c.keyword;
  EXPECT_EQ(compare("prixes", "prix", 0, true), moFound);
  EXPECT_EQ(compare("pr1xes", "prix", moNear, true), moFound | moNear);
}

TEST(BlockCompareKeyword, GoesOnInTheNextWord) {
  TBLOCKVECT words;
  for (const char* word : {"my", "cre", "dit", "cre", "card", "^", "red"}) words.append(toBlock(word));
  const auto split = [&](uint32_t& index, uint32_t options) {
    return BlockCompareKeyword(words[index], toBlock("credit"), options, false, &words, &index);
  };
  uint32_t index = 1;
  EXPECT_EQ(split(index, 0), 0u);
  EXPECT_EQ(split(index, moSplit), moFound);
  EXPECT_EQ(index, 2u);
  // "cre" fits but "card" doesn't go on with "dit". The index is written only on a match, so it
  // stays at 3.
  EXPECT_EQ(split(++index, moSplit), 0u);
  EXPECT_EQ(index, 3u);
  // A keyword of one letter may use two words, just enough for the sign and "red".
  index = 5;  // a sign alone, then the whole keyword
  EXPECT_EQ(BlockCompareKeyword(words[index], toBlock("r"), moSplit, true, &words, &index), moFound);
}

TEST(BlockCompareStarKeyword, FindsParts) {
  // Tolerances serve only a keyword whose one star is at its end: "prix*" takes "pr1xes" with
  // moNear, "*ix" doesn't take "pr1x". Without a star at its end the rest must reach the end of
  // the word, but for a plural that "&" allows.
  const struct {
    const char *text, *keyword;
    uint32_t options, used;
  } cases[] = {
      {"anything", "*", 0, moFound},
      {"prixes", "prix*", 0, moFound},
      {"pr1xes", "prix*", 0, 0},
      {"pr1xes", "prix*", moNear, moFound | moNear},
      {"Prix", "*ix", 0, moFound},
      {"prixe", "*ix", 0, 0},
      {"pr1x", "*ix", moNear, 0},
      {"prix", "*ri*", 0, moFound},
      {"prix", "*ra*", 0, 0},
      {"prix", "p*x", 0, moFound},
      {"pr-ix", "p*x", 0, moFound},
      {"prixe", "p*x", 0, 0},
      {"win100now", "*#n*", 0, moFound},
      {"microcredits", "*credit&", 0, moFound},
      {"microcredit", "*credit&", 0, moFound},
  };
  for (const auto& c : cases)
    EXPECT_EQ(BlockCompareStarKeyword(toBlock(c.text), toBlock(c.keyword), c.options), c.used)
        << c.text << " " << c.keyword;
}

}  // namespace
