/*
 * Checks that lines which fail to compile are reported, and that their compiled form is kept and
 * marked as failed, with or without compiling the whole dictionary ahead.
 */
#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"
#include "dictionary/tqexpr.h"
#include "dictionary/tqxdico.h"

namespace {

TEST(Precompile, TellsWhatFailsAndKeepsIt) {
  const auto index = HSTUFF::load(
      testImage("[!P]\nab(x\nfine\n[:N]\nDash:[0-9\n[^R]\nBad-1:(From=x)|(Nothing=y)\nGood:From=x\n"));
  EXPECT_FALSE(index->precompiled());
  std::vector<std::string> problems;
  index->precompile(&problems);
  // The problems come in the order of the lines; "fine" and "Good" add none.
  EXPECT_EQ(problems, (std::vector<std::string>{"Parenthesis missing ) : abx", "Bracket missing ] : [0-9]",
                                                "Bad-1 - Unknown variable : -> Nothing"}));

  // `shared` uses the index precompiled above, `lazy` one that never was, and both must answer
  // alike.
  TQXDICO shared(index), lazy(HSTUFF::load(testImage("[^R]\nBad-1:(From=x)|(Nothing=y)\nGood:From=x\n")));
  for (TQXDICO* dico : {&shared, &lazy}) {
    const TQKSECTION* rules = (*dico)->sectionByName("R");
    const TQKLINE* first = (*dico)->lines(rules).begin();
    const CompiledLine& bad = dico->compiled(*rules, first[0]);
    EXPECT_EQ(bad.name.view(), "Bad-1");
    EXPECT_TRUE(bad.rule->failed);
    EXPECT_FALSE(dico->compiled(*rules, first[1]).rule->failed);
    // A second request must return the same object, not compile the line anew.
    EXPECT_EQ(&dico->compiled(*rules, first[0]), &bad);
  }
}

}  // namespace
