#include "dictionary/domainwords.h"

#include "dictionary/testdictionary.h"

namespace {

TEST(DomainWords, TellDomainsMadeOfWords) {
  const auto dictionary =
      testDictionary("[#DomainWords]\n<10>pills,meds,=buy,,cheap,the\n<20>loan=cash,easy\n");
  const struct {
    const char* domain;
    int score;  // of the line found
  } cases[] = {
      {"cheappills.example", 10},
      {"CheapMeds", 10},
      {"buy-cheap-meds.example", 10},
      {"pillsmeds.example", 10},
      {"easyloan24.example", 20},
      {"cheapxpills.example", 10},  // one other letter,
      {"xcheappills.example", 10},  // wherever it stands
      {"xcheappillsx.example", 0},
      {"cheapxxpills.example", 0},
      {"pills.example", 0},  // one word only
      {"xpills.example", 0},
      {"buycheap.example", 0},  // no word from before the "="
      {"4cheappills.example", 0},
      {"cheap.pills.example", 0},
      {"easymeds.example", 0},  // words of two lines
      {"", 0},
  };
  for (const auto& c : cases) {
    const TQKLINE* line = dictionary->domainWords().find(toBlock(c.domain));
    EXPECT_EQ(line ? line->score : 0, c.score) << c.domain;
  }
  EXPECT_EQ(HSTUFF::none()->domainWords().find(toBlock("cheappills.example")), nullptr);
}

}  // namespace
