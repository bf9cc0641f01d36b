/*
 * Checks the dictionary built into the program against samples of what its sections must hold,
 * through lookups by hash, by named line and by regular expression. One test reads it from several
 * threads at once, and the last compares the README for writers of rules with the sections and
 * filters known to the code. A change of the keyword sources can thus make these tests fail.
 */
#include <gtest/gtest.h>

#include <string>
#include <thread>

#include "compiler/knownsections.h"
#include "compiler/tkwobj.h"
#include "dictionary/hstuff.h"

namespace {

// What the build made of the keyword sources and of the system's lists.
TEST(EmbeddedDictionary, HoldsSourcesAndSystemLists) {
  const auto dictionary = HSTUFF::embedded();
  ASSERT_TRUE(dictionary);
  EXPECT_FALSE(dictionary->stringValue("param", "version").empty());
  const struct {
    SectionName section;
    const char* text;
    bool listed;
  } cases[] = {
      {"Tld", "com", true},           {"Tld", "CO.UK", true},       {"Tld", "com.np", true},
      {"Tld", "xn--fiqs8s", true},    {"Tld", "no-tld", false},     {"Tld2", "com", true},
      {"FileExt", "png", true},       {"FileExt", "com", false},    {"Months", "january", true},
      {"Months", "f\xE9vrier", true}, {"Months", "may", false},     {"Days", "sunday", true},
      {"HiVirusExt", "exe", true},    {"LoVirusExt", "exe", false},
  };
  // "CO.UK" must be found in capitals too, "f\xE9vrier" has its accent as one byte of Latin-1, and
  // "may" is expected not to count as a month.
  for (const auto& c : cases)
    EXPECT_EQ(!!dictionary->hashedFind(c.section, toBlock(c.text)), c.listed) << c.text;
  EXPECT_EQ(dictionary->matchFirstNamedLine("HdrFieldNames", toBlock("List-Id")).view(), "L");
  EXPECT_EQ(dictionary->matchFirstNamedRegex("HdrAdnContentType", toBlock("application/zip")).view(), "Z");
  EXPECT_EQ(dictionary->matchFirstNamedRegex("HdrCharset", toBlock("ISO-8859-15")).view(), "m");
}

// What stands around the text that someone wrote.
TEST(EmbeddedDictionary, KnowsQuotedMailAndLists) {
  const auto dictionary = HSTUFF::embedded();
  const struct {
    SectionName section;
    std::string text;
    bool fits;
  } cases[] = {
      {"BodyAnswers", "Original Message-----\nFrom: ann@example.com", true},
      {"BodyAnswers", "Message d'origine-----", true},
      {"BodyAnswers", "Urspr\xFCngliche Nachricht-----", true},
      {"BodyAnswers", "An original thought", false},
      {"UnsubRule", "http://example.com/?unsubscribe=7", true},
      {"UnsubRule", "http://example.com/form", false},
      {"HdrMailingList", "List-Id: <talk.example.com>", true},
      {"HdrMailingList", "Precedence: first-class", false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(dictionary->matchRegex(c.section, toBlock(c.text)) != nullptr, c.fits) << c.text.substr(0, 60);
}

TEST(EmbeddedDictionary, ServesSeveralThreads) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      const auto dictionary = HSTUFF::embedded();
      // A failed ASSERT leaves only the lambda of its own thread.
      ASSERT_TRUE(dictionary->precompiled());
      for (uint32_t s = 0; s < dictionary->image().sectionCount; ++s)
        dictionary->matchSection(dictionary->image().sections() + s, toBlock("re: cheap pills, text/html"));
    });
  // A std::thread destroyed without a join would end the whole program.
  for (std::thread& thread : threads) thread.join();
}

// Writers of rules read the table there: what the dictionary has is patched.
TEST(KnownSections, StandInTheReadme) {
  // The path is relative, so the test must run from the directory that holds "dictionary".
  const BLOCK readme("dictionary/keywords/README.md");
  const std::string_view text = readme.block().view();
  for (const KnownSection& section : knownSections()) {
    std::string line = section.line;
    // A bar would end the table's cell, so the README has a backslash before it. Stepping by 2
    // passes both: in "a|b" the bar is found at 1, moves to 2, and the search goes on at 3, with
    // "b".
    for (size_t at = 0; (at = line.find('|', at)) != std::string::npos; at += 2) line.insert(at, 1, '\\');
    const bool exists = HSTUFF::embedded()->sectionByName(NameWithoutKind(toBlock(section.header)));
    const std::string row = std::string("\n| `[") + (exists ? "patch " : "") + section.header + "]` | `" +
                            line + "` | " + section.asked + " |\n";
    EXPECT_NE(text.find(row), std::string_view::npos) << row;
  }
  // Names of filters count only from this sentence on, not where they stand earlier.
  const size_t filters = text.find("Besides, rules in");
  ASSERT_NE(filters, std::string_view::npos);
  for (const std::string_view filter : filterNames)
    EXPECT_NE(text.find(filter, filters), std::string_view::npos) << filter;
}

}  // namespace
