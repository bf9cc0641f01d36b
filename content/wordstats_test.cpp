/*
 * Checks the word and byte statistics and the restoring of forged letters on small literal inputs.
 * Most cases sit just inside or just outside a limit, so a changed bound shows up as a wrong
 * count.
 */
#include "content/wordstats.h"

#include <gtest/gtest.h>

#include <string>

#include "core/wblock.h"

namespace {

TBLOCKVECT words(std::initializer_list<const char*> list) {
  TBLOCKVECT result;
  for (const char* word : list) result.append(toBlock(word));
  return result;
}

TEST(WordStats, CountPrices) {
  EXPECT_EQ(PriceCount(words({"$15", "$", "$1.5", "US$5", ""})), 2);
}

TEST(WordStats, CountPaddedWords) {
  // The others left beside the runs number 4, 3 and 4, all within 2 to 7.
  for (const char* word : {"heyyyyyy!!", "aaabbbxyz", "xxaaaxx"})
    EXPECT_EQ(MultiLowersWordCount(words({word}), 3), 1) << word;
  // In turn: 1 other byte, a run at the end, the exempt w, eight hexadecimal digits at the end, 8
  // other bytes, capitals, and no bytes at all.
  for (const char* word : {"aaab", "helloooo", "awwwwb", "zaaa12345678", "aaabcdefghi", "AAAbcd", ""})
    EXPECT_EQ(MultiLowersWordCount(words({word}), 3), 0) << word;
}

TEST(WordStats, FindWordsOfOneLetter) {
  const TBLOCKVECT list = words({"aaaa", "bbbb", "aaaaa", "ccc", "1111", "dddx"});
  // Just a and b qualify: "ccc" is too short, "1111" has no letters and "dddx" is mixed.
  EXPECT_TRUE(SameLetterCount(list, 2, 4));
  EXPECT_FALSE(SameLetterCount(list, 3, 4));
  EXPECT_TRUE(SameLetterCount({}, 0, 4));
}

TEST(WordStats, PassOverPartsOfWords) {
  TBLOCKVECT list = words({"/"});
  list.append(TBLOCKVECT::sepBlock);
  // Both words would count if they stood before the separator.
  list.append(toBlock("heyyyyyy!!"));
  list.append(toBlock("aaaa"));
  EXPECT_EQ(MultiLowersWordCount(list, 3), 0);
  EXPECT_FALSE(SameLetterCount(list, 1, 4));
}

TEST(WordStats, WriteCountsAsLetters) {
  EXPECT_EQ(GetCountChar(9), '9');
  EXPECT_EQ(GetCountChar(10), 'A');
  EXPECT_EQ(GetCountChar(61), 'z');
  EXPECT_EQ(GetCountChar(500), 'z');

  STR counts = "x", presence = "y";
  // 65536 is 0 in 16 bits, so 'c' must look absent in both strings.
  const std::string text = "aab" + std::string(65536, 'c');  // counters have 16 bits
  GetBlockCharAdn(toBlock(text), counts, presence);
  std::string expected(256, '0');
  expected['a'] = '2', expected['b'] = '1';
  EXPECT_EQ(counts, expected);
  expected['a'] = expected['b'] = 'x';
  EXPECT_EQ(presence, expected);
}

TEST(CheckForgedChars, RestoresLetters) {
  // The filler \xAF is shown as '~' in the expected texts.
  const struct {
    const char *text, *restored;
  } cases[] = {{"h!gh 1! !", "h|gh 1! !"},
               {"\\/\\/IN \\/IAGRA", "W~~~IN V~IAGRA"},
               {"|-|ELLO |-|ello |-|", "H~~ELLO |-|ello H~~"},
               {"|_O |_o |\\|O |\\|o", "L~O |_o N~~O |\\|o"},
               {"<> :D ;D :d", "X~ ~D ~D :d"},
               {":D!a", "~D!a"},
               {"|", "|"},
               {"", ""}};
  for (const auto& c : cases) {
    std::string text = c.text;
    CheckForgedChars(writable(text));
    for (char& x : text)
      if (x == '\xAF') x = '~';
    EXPECT_EQ(text, c.restored);
  }
}

}  // namespace
