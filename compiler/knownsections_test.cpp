#include "compiler/knownsections.h"

#include <gtest/gtest.h>

#include "compiler/sectionname.h"
#include "core/block.h"

namespace {

TEST(KnownSections, AreFoundByName) {
  ASSERT_TRUE(knownSection(SectionName("tld").digest()));
  EXPECT_STREQ(knownSection(SectionName("tld").digest())->header, "$Tld");
  EXPECT_FALSE(knownSection(SectionName("$Tld").digest()));
}

// Writers of rules read the table there.
TEST(KnownSections, StandInTheReadme) {
  const BLOCK readme("dictionary/keywords/README.md");
  const std::string_view text = readme.block().view();
  for (const KnownSection& section : knownSections()) {
    std::string line = section.line;
    for (size_t at = 0; (at = line.find('|', at)) != std::string::npos; at += 2) line.insert(at, 1, '\\');
    const std::string row =
        "\n| `[" + std::string(section.header) + "]` | `" + line + "` | " + section.asked + " |\n";
    EXPECT_NE(text.find(row), std::string_view::npos) << row;
  }
  const size_t filters = text.find("Besides, rules in");
  ASSERT_NE(filters, std::string_view::npos);
  for (const std::string_view filter : filterNames)
    EXPECT_NE(text.find(filter, filters), std::string_view::npos) << filter;
}

}  // namespace
