/*
 * Runs brokenSearch and checkConsonantSection on small dictionaries made from literal text. Since
 * brokenSearch repairs words in the buffer it is given, the first test looks at its result, at the
 * text afterwards and at the score of the section, which rises only for a broken word.
 */
#include <gtest/gtest.h>

#include <string>

#include "dictionary/testdictionary.h"
#include "dictionary/tqxdico.h"

namespace {

TEST(BrokenSearch, FindsAndRepairsWords) {
  const struct {
    const char *line, *text;
    bool found;
    const char* repaired;  // null for an unchanged text
  } cases[] = {
      {"credit", "c.r.e.d.i.t now", true, "credit      now"},
      {"credit", "my credit now", true, nullptr},
      {"credit", "cr3dit", true, nullptr},
      {"credit", "cre7dit!", true, "credit !"},
      {"credit", "cre77dit", false, nullptr},
      {"credit", "c r e d i t s", true, "credit      s"},
      {"credit", "credits", false, nullptr},
      {"credit", "cred\nit", false, nullptr},
      {"credit&", "c r e d i t s", true, "credit       "},
      {"credit&", "credits, credit", true, nullptr},
      {"credit", "cred!t card", true, nullptr},
      {"viagra", "v*agra", true, "viagra"},
      {"viagra", "Vi.i.agra", true, "viagra   "},
      {"credit card&", "c-redit cards", true, "credit card  "},
      {"free!", "f_ree!", true, "free !"},
      {"credit", "", false, nullptr},
  };
  // "c.r.e.d.i.t" is 11 bytes long: the keyword fills 6 and blanks the other 5, so the text keeps
  // its length. "cre77dit" fails because just one digit is skipped before a letter. In "v*agra"
  // the last letter is left as it stands.
  for (const auto& c : cases) {
    TQXDICO dico(testDictionary((std::string("[#Words]\nother\n<7>") + c.line + '\n').c_str()));
    std::string text = c.text;
    EXPECT_EQ(dico.brokenSearch(writable(text), "Words", 0), c.found) << c.text;
    EXPECT_EQ(text, c.repaired ? c.repaired : c.text);
    EXPECT_EQ(dico.sectionScore("Words"), c.repaired ? 7 : 0) << c.text;
  }
}

TEST(BrokenSearch, LooksAtSoManyWords) {
  TQXDICO dico(testDictionary("[#Words]\ncredit\n[Keywords]\ncredit\n"));
  std::string text = "one two\nthree c_redit";
  // "c_redit" is the fourth word, counted across lines.
  EXPECT_FALSE(dico.brokenSearch(writable(text), "Words", 3));
  EXPECT_TRUE(dico.brokenSearch(writable(text), "Words", 4));
  text = "one re: TR:c_redit";  // the marks of answers don't count
  EXPECT_TRUE(dico.brokenSearch(writable(text), "Words", 2));
  EXPECT_FALSE(dico.brokenSearch(writable(text), "Keywords", 0));
  EXPECT_FALSE(dico.brokenSearch(writable(text), "None", 0));
}

TEST(BrokenSearch, LongRepetitionsEnd) {
  TQXDICO dico(testDictionary("[#Words]\nviagra\n"));
  std::string text = "Vi";
  // Each ".i" is taken as the letter "i" again, which needs the capital in front, and uses up none
  // of the keyword. The comparison from "V" thus runs through the text once, and those from the
  // later "i" fail at their first letter.
  for (int i = 0; i < 1000000; ++i) text += ".i";
  EXPECT_FALSE(dico.brokenSearch(writable(text), "Words", 0));
  EXPECT_TRUE(dico.brokenSearch(writable(text += "agra"), "Words", 0));
}

TEST(ConsonantSection, ComparesSkeletons) {
  const struct {
    const char *skeleton, *word;
    bool fits;
  } cases[] = {{"crdt", "credit", true}, {"crdt", "credits", false}, {"crdt", "cred", false},
               {"cr*", "credit", true},  {"cr*", "crime", true},     {"cr*", "cr", true},
               {"cr*", "care", true},    {"cr*", "cat", false},      {"credt", "credit", true}};
  // "credits" leaves the consonant "s" behind the skeleton "crdt", and "cred" ends before its "t".
  // In "credt" the vowel must stand right where the skeleton has it.
  for (const auto& c : cases) {
    TQXDICO dico(testDictionary((std::string("[#Words]\n") + c.skeleton + '\n').c_str()));
    TBLOCKVECT words;
    EXPECT_FALSE(dico.checkConsonantSection("Words", words));
    words.append(toBlock("x"));
    words.append(toBlock(c.word));
    EXPECT_EQ(dico.checkConsonantSection("Words", words) != nullptr, c.fits) << c.skeleton << " " << c.word;
  }
}

}  // namespace
