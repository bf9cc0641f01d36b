/*
 * Checks the index against a direct match of each line. Both tests build a dictionary and texts
 * from random parts with a fixed seed, count how often forLines offers each line, and require that
 * no line is offered twice. The first is about letters and disguises in a single word, the second
 * about what the following word rules out.
 */
#include "dictionary/keyindex.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <string>

#include "dictionary/keywordsearch.h"
#include "dictionary/keywordword.h"
#include "dictionary/testdictionary.h"

namespace {

// Whatever matches must have the letters, and most of what doesn't is told by them.
TEST(NeededLetters, RuleOutOnlyWhatCannotMatch) {
  std::mt19937 random(1);
  const auto pick = [&](std::string_view from, uint32_t n) {
    std::string text;
    while (text.size() < n) text += from[random() % from.size()];
    return text;
  };
  std::string source = "[Words]\n";
  for (int i = 0; i < 200; ++i) {
    // Up to three signs in brackets, then a keyword of three to six letters from a small set, so
    // that chance matches are frequent enough.
    source += '(' + pick("~+-%&^", random() % 4) + ')' + pick("eilosty", 3 + random() % 4);
    source += std::array{"", "*", "&", "|abc"}[random() % 4] + std::string("\n");
  }
  const auto dictionary = testDictionary(source.c_str());
  const TQKSECTION* const words = dictionary->sectionByName("Words");

  uint32_t matching = 0, ruledOut = 0, tried = 0;
  for (int i = 0; i < 3000; ++i) {
    const std::string text = pick("eilostyEILOSTY310!|$5^\xC7\xE9\xDD", 2 + random() % 6);
    const WordMarks word(toBlock(text));
    std::map<uint32_t, int> offered;
    // The empty marks for the next word have stem and head 0, so the second word excludes nothing
    // here.
    dictionary->keyIndex(words)->forLines(word, dictionary->sectionMarks().of(word), {},
                                          [&](uint32_t line) { ++offered[line]; });
    for (const TQKLINE& line : dictionary->lines(words)) {
      const bool mayFit = dictionary->termLetters()[line.first].with(line.flags).in(word.letters);
      const bool fits = dictionary->matchBlockLine(line, toBlock(text));
      // A line may fit although its key isn't among the word's keys; the index needn't offer it
      // then.
      const bool isLookedUp = std::ranges::find(word.keys, line.key) != word.keys.end();
      ++tried;
      ruledOut += !mayFit;
      matching += fits;
      STR shown;
      dictionary->getLineText(line, false, shown);
      ASSERT_TRUE(mayFit || !fits) << shown << " " << text;
      // A line that fits and is looked up must be offered exactly once. For others the expected
      // value is the count itself, capped at 1, so that 0 and 1 pass and 2 fails.
      ASSERT_EQ(offered[line.id], fits && isLookedUp ? 1 : std::min(offered[line.id], 1))
          << shown << " " << text;
    }
  }
  // Keeps the checks above from passing merely because hardly anything matched.
  EXPECT_GT(matching, 300u);
  EXPECT_GT(ruledOut, tried / 2);
}

// What the second word tells rules out no line that matches.
TEST(KeyIndex, OffersLinesBySecondWord) {
  std::mt19937 random(1);
  const auto pick = [&](auto&... words) { return std::array{words...}[random() % sizeof...(words)]; };
  std::string source = "[Words]\n";
  for (int i = 0; i < 300; ++i) {
    source += std::string(pick("a", "my", "my&", "mail", "ma*", "(~)mail", "2")) + pick(" ", "+");
    source += std::string(pick("mail", "mail&", "mails", "pas", "pas&", "pass&", "mai*", "mail?", "*?", "24",
                               "#", "a", "%")) +
              pick("", " a", "");
    source += '\n';
  }
  const auto dictionary = testDictionary(source.c_str());
  TQXDICO dico(dictionary);
  const TQKSECTION* const section = dico->sectionByName("Words");
  uint32_t matching = 0, offers = 0, tried = 0;
  for (int i = 0; i < 2000; ++i) {
    TBLOCKVECT words;
    words.append(toBlock(pick("A", "my", "MYS", "my-own", "mail", "m^ail", "mails", "2")));
    words.append(toBlock(pick("mail", "Mails", "mail's", "mail-box", "^mail", "pass", "pas", "24", "24-7",
                              "a", "$x", "%", "%-")));
    if (random() % 2) words.append(toBlock("a"));
    // Built after the last append, since it reserves room for its answers by the number of words
    // when first asked.
    const SearchedWords searched(words);
    std::map<uint32_t, int> offered;
    dico->keyIndex(section)->forLines(searched.at(0), searched.first(1, dico->sectionMarks())[0].sections,
                                      searched.at(1), [&](uint32_t line) { ++offered[line]; });
    for (const TQKLINE& line : dico->lines(section)) {
      // A match is counted, and KeywordSearch::fits refuses a counted line unless it may match
      // repeatedly. Without the reset, matches from earlier texts would hide later ones.
      dico.clearMatchCount(section);
      const bool fits = dico.matchLine(line, searched, 0, {});
      ++tried;
      matching += fits;
      offers += offered[line.id];
      STR shown;
      dico->getLineText(line, false, shown);
      // Stricter than the first test: a line that fits must be offered, whatever its key.
      ASSERT_GE(offered[line.id], fits) << shown << ": " << words[0].view() << ' ' << words[1].view();
      ASSERT_LE(offered[line.id], 1) << shown;
    }
  }
  EXPECT_GT(matching, 1000u);
  // An index that offered every line would pass the checks above, but not this one.
  EXPECT_LT(offers, tried / 4);
}

}  // namespace
