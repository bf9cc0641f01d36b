#include <gtest/gtest.h>

#include <string>
#include <thread>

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
  for (const auto& c : cases)
    EXPECT_EQ(!!dictionary->hashedFind(c.section, toBlock(c.text)), c.listed) << c.text;
  EXPECT_EQ(dictionary->matchFirstNamedLine("HdrFieldNames", toBlock("List-Id")).view(), "L");
  EXPECT_EQ(dictionary->matchFirstNamedRegex("HdrAdnContentType", toBlock("application/zip")).view(), "Z");
  EXPECT_EQ(dictionary->matchFirstNamedRegex("HdrCharset", toBlock("ISO-8859-15")).view(), "m");
}

// What stands around the text that someone wrote.
TEST(EmbeddedDictionary, KnowsQuotedMailTrailersAndLists) {
  const auto dictionary = HSTUFF::embedded();
  const std::string trailer = "This message is confidential.";
  const struct {
    SectionName section;
    std::string text;
    bool fits;
  } cases[] = {
      {"BodyAnswers", "Original Message-----\nFrom: ann@example.com", true},
      {"BodyAnswers", "Message d'origine-----", true},
      {"BodyAnswers", "Urspr\xFCngliche Nachricht-----", true},
      {"BodyAnswers", "An original thought", false},
      {"BodyUseless", trailer, true},
      {"BodyUseless", trailer + std::string(1000, 'x'), false},  // hides nothing behind it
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
      ASSERT_TRUE(dictionary->precompiled());
      for (uint32_t s = 0; s < dictionary->image().sectionCount; ++s)
        dictionary->matchSection(dictionary->image().sections() + s, toBlock("re: cheap pills, text/html"));
    });
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
