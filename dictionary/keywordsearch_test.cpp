/*
 * Checks which dictionary lines match a text, how often they count and what the search costs. Most
 * tests load a few lines as a section, split a text at its spaces and compare the number of
 * matches or the line found. The two tests with a Purse set up SearchedWords and KeywordSearch
 * themselves, to see that work is shared between calls and paid for.
 */
#include "dictionary/keywordsearch.h"

#include <gtest/gtest.h>

#include <string>

#include "core/purse.h"
#include "core/testing.h"
#include "core/words.h"
#include "dictionary/testdictionary.h"

namespace {

class Keywords : public testing::Test {
 protected:
  void load(const std::string& lines) { dico_.Init(testDictionary(("[Words]\n" + lines).c_str()), nullptr); }
  // Refills the fixture's one list, so a SearchedWords made from it is good only until the next
  // call of this or of count().
  const TBLOCKVECT& words(std::string text) {
    text_ = std::move(text);
    words_.fillFromBigBlock(toBlock(text_), ' ', false);
    return words_;
  }
  int count(std::string text, uint32_t n = 0, bool tipsOnly = false) {
    return dico_.findKeywords(dico_->sectionByName("Words"), words(std::move(text)),
                              toBlock("jo.doe@b.example"), n, tipsOnly);
  }
  std::string name(const TQKLINE* line) {
    STR text;
    if (line) dico_->getLineText(*line, false, text);
    return text;
  }

  TQXDICO dico_;
  std::string text_;
  TBLOCKVECT words_;
};

TEST_F(Keywords, MatchWordsByTheirTerms) {
  const std::string twenty = " a a a a a a a a a a a a a a a a a a a a";
  // Many cases lie on both sides of a limit: ">" bridges twenty words but not twenty-one, and "*?"
  // one word but not two. Terms around "," may come in either order, yet "free+lunch" must stay
  // together.
  const struct {
    std::string line, text;
    int matches;
  } cases[] = {
      {"free money", "get free money", 1},
      {"free money", "free the money", 0},
      {"free money|cash", "the cash", 1},  // "free money" or "cash"
      {"free+money|cash", "FREE cash", 1},
      {"cheap>pills", "cheap" + twenty + " pills", 1},
      {"cheap>pills", "cheap" + twenty + " a pills", 0},
      {"money,free", "free some money", 1},
      {"money,free+lunch", "free lunch money", 1},
      {"money,free+lunch", "free money lunch", 0},
      {"free *? money", "free money", 1},
      {"free *? money", "free fast money", 1},
      {"free *? money", "free very fast money", 0},
      {"free the? money", "free the money", 1},
      {"free the? money", "free money", 1},
      {"free the? money", "free fast money", 0},
      {"the? money", "much money", 1},
      {"free money now please?", "free money now", 1},
      {"free money please? now", "free money", 0},
      {"free * money", "free fast money", 1},
      {"*ix", "le prix", 1},
      {"(~)prix*", "le pr1xes", 1},
      {"dear @", "dear JO.DOE@b.example", 1},
      {"dear ?", "dear Jo.Doe", 1},
      {"dear ?", "dear b.example", 0},
      {"to @@", "to a@b.example", 1},
      {"to @@", "to \"a,b\"@b.example", 1},
      {"to @@", "to a,b@b.example", 0},
      {"to @@", "to a@example", 0},
      {"to @@", "to @b.example", 0},
      {"(/)credit+card", "my cre dit card", 1},
      // Look-alikes of the first letter.
      {"(~)invoice", "1NVOICE", 1},
      {"(~)lottery", "1ottery", 1},
      {"(~)sale", "$ale", 1},
      {"(~)easy", "3asy", 1},
      {"(~)about", "4bout", 1},
      {"(~)sale", "5ale", 1},
      {"(~)about", "@bout", 1},
      {"(~)oil", "0il", 0},  // too short
      {"(~)100", "O00", 0},
  };
  for (const auto& c : cases) {
    load(c.line + '\n');
    EXPECT_EQ(count(c.text), c.matches) << c.line << ": " << c.text;
  }
}

TEST_F(Keywords, CountLinesOnceAndMultiLinesThreeTimes) {
  // With "&" a line counts up to three times: "free" and "*ee" once each and three of the four
  // "money" make 5. The first four words hold only two "money", hence 4. Only "m0ney" needs a
  // tolerance, so the last search leaves a score of 10.
  load("<2>free\n(~)<&10>money\n*ee\n");
  EXPECT_EQ(count("free money free money free m0ney free money"), 5);
  EXPECT_EQ(count("free money free money free m0ney free money", 4), 4);
  EXPECT_EQ(count("free money free money free m0ney free money", 0, true), 1);
  EXPECT_EQ(dico_.sectionScore("Words"), 10);
  EXPECT_EQ(count(""), 0);
  EXPECT_EQ(dico_.sectionScore("Words"), 0);

  dico_.Init(testDictionary("[A]\nfree\n[#B]\nfree\n[C]\nfree\nmoney\n[&All]\nA\nB\nC\nAll\nnone\n"),
             nullptr);
  // A gives one match and C two. B gives none, here or alone, and neither the list's own name nor
  // an unknown one adds to the sum.
  EXPECT_EQ(dico_.findKeywords(dico_->sectionByName("All"), words("free money")), 3);
  EXPECT_EQ(dico_.findKeywords(dico_->sectionByName("B"), words("free money")), 0);
  EXPECT_EQ(dico_.findKeywords(nullptr, words("free money")), 0);
}

TEST_F(Keywords, TipsOnlyAsksForADisguisedFirstTerm) {
  load("(~)free>money\n");
  EXPECT_EQ(count("fr3e money", 0, true), 1);
  EXPECT_EQ(count("free m0ney", 0, true), 0);
  EXPECT_EQ(count("free m0ney free m0ney"), 1);
}

TEST_F(Keywords, TheFirstLineOfASectionIsFound) {
  // The order of the lines decides, not that of the words: in "free money" the line "money" wins
  // although "free" comes first.
  load("money\n*ree\nfree\n");
  EXPECT_EQ(name(dico_.findFirstKeyword("Words", words("a free offer"))), "*ree");
  EXPECT_EQ(name(dico_.findFirstKeyword("Words", words("free money"))), "money");
  EXPECT_EQ(dico_.sectionScore("Words"), 100);
  EXPECT_EQ(name(dico_.findFirstKeyword("Words", words("\xE6"
                                                       "on"))),
            "");
  EXPECT_EQ(name(dico_.beginByKeywords("Words", words("free money"))), "*ree");
  EXPECT_EQ(name(dico_.beginByKeywords("Words", words("get money"))), "");
  EXPECT_EQ(name(dico_.beginByKeywords("Words", TBLOCKVECT())), "");
  EXPECT_EQ(name(dico_.beginByKeywords("None", words("free"))), "");
}

// A mail that repeats the first word of a line must not search its other words again each time.
TEST_F(Keywords, RepeatedWordsTakeLinearTime) {
  load("<&1>money,free,lunch\n<&1>money>free\n");
  std::string text;
  for (int i = 0; i < 200000; ++i) text += "money ";
  // Here "lunch" is nowhere, so the first line fails at each of the 200000 starts. Walking on to
  // "free" every time would take some 20 billion comparisons.
  EXPECT_EQ(count(text + "free"), 3);
  EXPECT_EQ(count(text + "free lunch"), 6);
}

TEST_F(Keywords, BlocksOfATextPayOnceForItsWords) {
  constexpr uint32_t count = 100'000, block = 300;
  load("money,free\nmoney>free\n");
  const SearchedWords searched(words(repeated("money ", 6 * count)));
  KeywordSearch search(dico_, searched);
  // "free" is nowhere in the 600000 words, so looking for it anew in each of the 334 blocks would
  // cost far more than these 3 million. The last check wants over a million spent, so that the
  // work is seen to be charged at all.
  Purse purse(30 * count);
  EXPECT_TRUE(purse.spendOn([&] {
    for (uint32_t first = 0; first < count; first += block)
      search.find(dico_->sectionByName("Words"), {first, first + block});
  }));
  EXPECT_LT(purse.left(), 20 * count);
}

TEST_F(Keywords, ALineOfManyAlternativesIsPaidForWhileItIsSearched) {
  std::string line = "money,";
  for (int i = 0; i < 1000; ++i) line += "mone" + std::to_string(i) + "*|";
  load((line + "free\n").c_str());
  const SearchedWords searched(words(repeated("money ", 60'000)));
  KeywordSearch search(dico_, searched);
  // The only start must look for 1001 alternatives in 60000 words, so the purse has to run out
  // within this one search.
  Purse purse(100'000);
  EXPECT_FALSE(purse.spendOn([&] { search.find(dico_->sectionByName("Words"), {0, 1}); }));
}

TEST(GetWordKey, IgnoresCaseAccentsDigitsAndSigns) {
  // Signs in front are passed over and an accent is dropped, but \xE6 keeps a key of its own, that
  // of its capital. Without a letter or digit the key is 0.
  const struct {
    const char* word;
    uint8_t key;
  } cases[] = {{"free", 'F'}, {"\xC9t\xE9", 'E'}, {"\xE6on", 0xC6}, {"+-100", '#'}, {"--", 0}, {"", 0}};
  for (const auto& c : cases) EXPECT_EQ(GetWordKey(toBlock(c.word)), c.key) << c.word;
}

TEST_F(Keywords, SearchesAreToldApart) {
  load("money,free\n");
  EXPECT_EQ(count("money"), 0);
  EXPECT_EQ(count("money lunch"), 0);
  // A search keeps its number in 16 bits, so this many steps lead back to the same one. What the
  // two failed searches left must not pass for a result of the next.
  for (int i = 0; i < 0x10000; ++i) dico_.nextSearch();
  EXPECT_EQ(count("money free"), 1);
}

}  // namespace
