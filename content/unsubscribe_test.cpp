/*
 * Checks TBLOCKURL::CheckUnsub against small dictionaries: announcing words, vetoing words and the
 * rule for the URL, each alone or together. The helper builds a dictionary for each call and
 * leaves the results in the fixture.
 */
#include <gmock/gmock.h>

#include "content/url.h"
#include "core/testing.h"
#include "dictionary/testdictionary.h"

namespace {

using testing::ElementsAre;

class Unsubscribe : public testing::Test {
 protected:
  bool check(const char* source, const std::string& before, const char* url = "http://AB.com") {
    TQXDICO dico(testDictionary(source));
    // A member, because `found` and `words` point into it after the call returns.
    text = before;
    found = {};
    return TBLOCKURL::CheckUnsub(toBlock(url), toBlock(text), found, dico, words);
  }

  std::string text;
  TBLOCK found;
  TBLOCKVECT words;
};

TEST_F(Unsubscribe, WordsBeforeALinkTell) {
  constexpr char announcing[] = "[UnsubWords]\nunsubscribe\nclick+here\n";
  EXPECT_TRUE(check(announcing, "If you want to unsubscribe, click here: "));
  EXPECT_EQ(found.view(), "click here: ");  // the nearest
  EXPECT_THAT(texts(words), ElementsAre("If", "you", "want", "to", "unsubscribe", "click", "here"));
  // The 4096 bytes searched begin within the x's; that cut word is left out, but the two behind it
  // count.
  EXPECT_TRUE(check(announcing, std::string(5000, 'x') + " to unsubscribe"));
  EXPECT_FALSE(check(announcing, std::string(5000, ' ') + "here"));
  // Here the announcing word itself lies outside those bytes.
  EXPECT_FALSE(check(announcing, "unsubscribe" + std::string(5000, ' ') + "here"));
  std::string far = "unsubscribe";
  // Thirty words fill the limit, so "unsubscribe" is the thirty-first from the link and isn't
  // looked at.
  for (int i = 0; i < 30; ++i) far += " x";
  EXPECT_FALSE(check(announcing, far));
  EXPECT_TRUE(found.empty());
}

TEST_F(Unsubscribe, OtherWordsVeto) {
  constexpr char source[] = "[UnsubWords]\nunsubscribe\n[UnsubStopWords]\nprivacy\n[#UnsubRule]\n*unsub*\n";
  EXPECT_TRUE(check(source, "to unsubscribe"));
  // The URL matches the rule and a word announces, yet "privacy" outweighs both.
  EXPECT_FALSE(check(source, "our privacy rules, or unsubscribe", "http://AB.com/unsub"));
  EXPECT_TRUE(found.empty());
  EXPECT_TRUE(check(source, "see", "http://AB.com/unsub"));
  EXPECT_FALSE(check(source, "see", "http://AB.com/"));
}

TEST_F(Unsubscribe, TheUrlTellsWithoutWords) {
  EXPECT_TRUE(check("[!UnsubRule]\nunsub|optout\n", "", "http://AB.com/optout?1"));
  // Without any of the three sections nothing can tell, whatever the words and the URL say.
  EXPECT_FALSE(check("[#x]\ny\n", "unsubscribe", "http://AB.com/unsub"));
}

}  // namespace
