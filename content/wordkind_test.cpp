/*
 * Checks single recognisers first, then the word lists and line shapes built on them. A fixture
 * holds a dictionary whose one known ending is com, and the text that the words point into. One of
 * its helpers returns the words marked by kind, the other the shape of the lines, leaving words
 * and addresses in the fixture for further checks.
 */
#include "content/wordkind.h"

#include <gmock/gmock.h>

#include <string>

#include "core/testing.h"
#include "dictionary/testdictionary.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(CheckWordMail, WantsKnownHost) {
  const auto dictionary = testDictionary("[$Tld]\ncom\n");
  TBLOCK text = toBlock("xy@garden.com., hello"), word;
  ASSERT_TRUE(CheckWordMail(text, word, dictionary.get()));
  EXPECT_EQ(word.view(), "xy@garden.com");
  EXPECT_EQ(text.view(), "., hello");

  for (const char* s : {"x@garden.com", "xy@garden.xyz", "xy@a.com", "xy@garden", "xy@.garden.com",
                        "xy@-garden.com", "xy@garden.com@zz", "xy garden.com", " xy@garden.com", "xy@", ""}) {
    text = toBlock(s);
    EXPECT_FALSE(CheckWordMail(text, word, dictionary.get())) << s;
    // A refusal must leave the text as it was, because CheckWordKind hands the same text to the
    // next recogniser.
    EXPECT_EQ(text.view(), s);
  }
  text = toBlock("xy@garden.xyz");
  EXPECT_TRUE(CheckWordMail(text, word, nullptr));
}

TEST(CheckWordUrl, WantsSchemeOrKnownHost) {
  const struct {
    const char *text, *word, *rest;
  } cases[] = {{"www.AB.com. x", "www.AB.com", " x"},
               {"http://ab.xyz/c\"", "http://ab.xyz/c", "\""},
               {"ab.org", "ab.org", ""},
               {"mailto:xy@ab.com", "mailto:xy@ab.com", ""}};
  TBLOCK word;
  for (const auto& c : cases) {
    TBLOCK text = toBlock(c.text);
    ASSERT_TRUE(CheckWordUrl(text, word)) << c.text;
    EXPECT_EQ(word.view(), c.word);
    EXPECT_EQ(text.view(), c.rest);
  }
  for (const char* s : {"AB.xyz", "note:ab.com", "http", "...", ""}) {
    TBLOCK text = toBlock(s);
    EXPECT_FALSE(CheckWordUrl(text, word)) << s;
    EXPECT_EQ(text.view(), s);
  }
}

class Words : public testing::Test {
 protected:
  // The words of a text, each behind its kind.
  std::vector<std::string> kinds(const std::string& text) {
    std::vector<std::string> result;
    TBLOCK rest = toBlock(text), word;
    // wkNone is 0 and ends the loop. The letters must keep the order of the WordKind enum, which
    // indexes them. Each call here starts with fresh runs; those kept from word to word are put to
    // use by parseLines.
    while (const WordKind kind = CheckWordKind(rest, word, dictionary.get()))
      result.push_back("?WMUFND"[kind] + std::string(word.view()));
    EXPECT_TRUE(rest.empty());
    return result;
  }
  // The shape of the lines.
  std::string parseLines(std::string_view text) {
    // The copy outlives the call, as the words point into it and a test reads the money mark from
    // it. The next call makes earlier words invalid.
    text_ = text;
    TBLOCKVECT lines(toBlock(text_), false, true);
    words.empty();
    // Something to be cleared, so a shape that is merely appended to would show.
    STR shape = "old";
    ParseLinesWords(writable(text_), lines, words, shape, &mails, nullptr, dictionary.get());
    return shape;
  }

  const std::shared_ptr<HSTUFF> dictionary = testDictionary("[$Tld]\ncom\n");
  TBLOCKVECT words, mails;
  std::string text_;
};

TEST_F(Words, AreClassified) {
  // One character before the "@" is too few for an address, but the known ending still makes the
  // last word a URL.
  EXPECT_THAT(kinds("xy@ab.com, hello x@ab.com"), ElementsAre("Mxy@ab.com", "Whello", "Ux@ab.com"));
  EXPECT_THAT(kinds("$100 1st 7% 1.50,"), ElementsAre("N$", "N100", "W1st", "N7", "W%", "N1.50"));
  EXPECT_THAT(kinds("www.AB.com. AB.xyz mailto:xy@ab.com"),
              ElementsAre("Uwww.AB.com", "WAB", "Wxyz", "Mxy@ab.com"));
  EXPECT_THAT(kinds("C:\\Temp\\x D:report.doc C:a.b.c"),
              ElementsAre("FC:\\Temp\\x", "FD:report.doc", "WC", "Wa", "Wb", "Wc"));
  // From C two dots lie ahead, so C, a and b are plain words; from D one is left, which makes a
  // file. In the last word a backslash makes up for the second dot.
  EXPECT_THAT(kinds("C:a.b.D:x.doc F:a.b.G:\\x"), ElementsAre("WC", "Wa", "Wb", "FD:x.doc", "FF:a.b.G:\\x"));
  EXPECT_THAT(kinds("''''quote' --- !"), ElementsAre("Wquote"));
  const std::string data(1023, 'a');
  EXPECT_THAT(kinds(data), ElementsAre("W" + data));
  EXPECT_THAT(kinds(data + "/ b"), ElementsAre("D" + data + "/", "Wb"));
  EXPECT_THAT(kinds(" - "), IsEmpty());

  TBLOCK text = toBlock("-3.50%"), word;
  ASSERT_TRUE(CheckWordNumber(text, word));
  EXPECT_EQ(word.view(), "-3.50");
}

TEST_F(Words, WrittenAsOneAreCut) {
  const std::string tooLong = "BuyNow" + std::string(45, 'x');
  for (const char* word : {"BuyNowCheap", "USAToday", "e.MailBox", "x", tooLong.c_str()})
    words.append(toBlock(word));
  ParseMergedWords(words, 1);
  EXPECT_THAT(texts(words),
              ElementsAre("BuyNowCheap", "USAToday", "e.MailBox", "x", tooLong, "/", "Buy", "Now", "Cheap"));
  EXPECT_EQ(words[5].ptr, TBLOCKVECT::sepBlock.ptr);
}

TEST_F(Words, OfATextFillALimitedList) {
  TBLOCKVECT exclude;
  exclude.append(toBlock("me@ab.com"));
  TBLOCK text = toBlock("xy@ab.com XY@ab.com ME@ab.com now now");
  ParseBlockWords(text, words, &mails, &exclude, dictionary.get());
  // The list keeps duplicates and excluded addresses; the mails below drop both, whatever the case
  // of their letters.
  EXPECT_THAT(texts(words), ElementsAre("xy@ab.com", "XY@ab.com", "ME@ab.com", "now", "now"));
  EXPECT_THAT(texts(mails), ElementsAre("xy@ab.com"));

  std::string many;
  for (int i = 0; i < 5000; ++i) many += "BuyNow ";
  text = toBlock(many);
  ParseBlockWords(text, words, nullptr, nullptr, nullptr);
  EXPECT_EQ(words.count(), wordLimit);
  parseLines(many);
  // Each "BuyNow" gives itself, a separator, "Buy" and "Now". The 5000 words stay below
  // textWordLimit, so the parts are appended, unlike in the full list above.
  EXPECT_EQ(words.count(), 4 * 5000u);  // with their parts, behind separators
  // The second argument is a length in bytes: 400,000 make 100,000 words, more than the limit.
  parseLines(repeated("Now ", 400'000));
  EXPECT_EQ(words.count(), textWordLimit);
}

TEST_F(Words, OfLinesGiveTheirShape) {
  EXPECT_EQ(parseLines("1.250.000 dollars\n%IMG%\n\n1 2 3 a b c d e f g h i j k l\n12\nwww.ab.com\n"
                       "%cid%\n%IMG% %cid%\nxy@ab.com\nC:\\a.b\na b c d e f"),
            "2I0BNUEEMFA");
  EXPECT_EQ(text_.substr(0, 18), " %%0%%    dollars\n");
  EXPECT_THAT(texts(mails), ElementsAre("xy@ab.com"));

  // The counts on both sides of each step from one shape to the next.
  const std::pair<size_t, char> wordsAndShapes[] = {{5, '5'},  {6, 'A'},  {9, 'A'},  {10, 'B'},
                                                    {19, 'B'}, {20, 'C'}, {29, 'C'}, {30, 'D'}};
  for (const auto& [n, shape] : wordsAndShapes)
    EXPECT_EQ(parseLines(repeated("a ", 2 * n)), STR(1, shape)) << n;

  // A file doesn't count for the shape, so "GoWest" alone gives the 1. Parts at dashes come before
  // those at capitals.
  EXPECT_EQ(parseLines("GoWest C:\\ab-cd"), "1");
  EXPECT_THAT(texts(words), ElementsAre("GoWest", "C:\\ab-cd", "/", "C:\\ab", "cd", "/", "Go", "West"));
}

// Takes minutes when each word looks at all that follows it. These markers don't count as words.
TEST_F(Words, TakeLinearTime) {
  // The dot at the very end lies ahead of every marker, so CheckWordUrl can't refuse them for want
  // of a dot. The "c" behind it is the one word counted.
  for (const char* marker : {"%IMG%/", "%IMG%,", "%IMG%.", "%IMG%:"})
    EXPECT_EQ(parseLines(repeated(marker) + ".c"), "1") << marker;

  // At 8,000 bytes the line stays within kLongestMoneyLine, so the money patterns do run on it.
  const std::string number = repeated("100000.", 8'000);
  EXPECT_LT(secondsFor([&] {
              for (int i = 0; i < 100; ++i) EXPECT_EQ(parseLines(number), "D");
            }),
            10);
}

}  // namespace
