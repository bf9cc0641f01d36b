/*
 * Holds the linear search for script tags against the patterns it stands in for, on random texts
 * put together from whole and broken tags. A second test makes sure that long input is paid for.
 */
#include "pdf/scripttags.h"

#include <gtest/gtest.h>

#include "pdf/patterns.h"
#include "pdf/testing.h"

namespace {

TEST(PdfScriptTags, AreThoseOfThePatterns) {
  const std::string_view pieces[] = {
      "<script", "<xfa:script", "<&#115;cript", "</script>", "</x:script >", "<", ">",
      " ",       "javascript",  "JavaScript",   "j&#97;va",  "Script",       "a", "</scrip&#116;>"};
  // The fixed seed gives the same texts in every run.
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    const std::string text = shuffled(pieces, 2 + i % 9, random);
    const auto compare = [&](ScriptTag tag, PdfPattern pattern) {
      const auto match = pdf_regexp_get(pattern).find(text);
      // No tag and no match both count as "". As the ends are compared too, equal texts also mean
      // equal beginnings.
      EXPECT_EQ(tag ? text.substr(tag.begin, tag.end - tag.begin) : "", match ? match->whole : "") << text;
      EXPECT_EQ(tag.end, match ? match->end : std::string::npos) << text;
    };
    compare(find_script_begin(text), PdfPattern::beginningOfJavascriptScript);
    compare(find_script_end(text), PdfPattern::endOfJavascriptScript);
  }
}

TEST(PdfScriptTags, PayForTheirLength) {
  constexpr uint64_t kLength = 10'000;
  const std::string inside(kLength, 'a');
  // Long attributes, a long name without end, and no "<" at all: each has to cost more than the
  // 9999 in the purse.
  for (const std::string& text : {"<script " + inside + ">", "<" + inside, inside})
    EXPECT_FALSE(Purse(kLength - 1).spendOn([&] { find_script_begin(text); })) << text.substr(0, 9);
  EXPECT_FALSE(Purse(kLength - 1).spendOn([&] { find_script_end(inside); }));
}

}  // namespace
