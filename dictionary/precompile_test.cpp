#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "dictionary/testimage.h"
#include "dictionary/tqexpr.h"
#include "dictionary/tqxdico.h"

namespace {

TEST(Precompile, LogsWhatFailsAndKeepsIt) {
  const std::string path = testing::TempDir() + "precompile" + std::to_string(getpid());
  const auto index = HSTUFF::load(
      testImage("[!P]\nab(x\nfine\n[:N]\nDash:[0-9\n[^R]\nBad-1:(From=x)|(Nothing=y)\nGood:From=x\n"));
  EXPECT_FALSE(index->precompiled());
  index->precompile(path.c_str());
  std::ifstream log(path);
  std::stringstream text;
  text << log.rdbuf();
  std::remove(path.c_str());
  EXPECT_EQ(text.str(),
            "Warning : Parenthesis missing ) : abx\r\nWarning : Bracket missing ] : [0-9]\r\n"
            "Warning : Bad-1 - Unknown variable : -> Nothing\r\n");

  TQXDICO shared(index), lazy(HSTUFF::load(testImage("[^R]\nBad-1:(From=x)|(Nothing=y)\nGood:From=x\n")));
  for (TQXDICO* dico : {&shared, &lazy}) {
    const TQKSECTION* rules = (*dico)->sectionByName("R");
    const TQKLINE* first = (*dico)->lines(rules).begin();
    const CompiledLine& bad = dico->compiled(*rules, first[0]);
    EXPECT_EQ(bad.name.view(), "Bad-1");
    EXPECT_TRUE(bad.rule->failed);
    EXPECT_FALSE(dico->compiled(*rules, first[1]).rule->failed);
    EXPECT_EQ(&dico->compiled(*rules, first[0]), &bad);
  }
}

}  // namespace
