/*
 * Compares, order included, the literals that neededLiterals finds in small patterns with the
 * expected ones; optional parts, digits and a pattern that doesn't compile yield none.
 */
#include "regex/needed.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "regex/regex.h"

namespace {

TEST(NeededLiterals, EveryMatchHoldsOne) {
  const struct {
    const char* pattern;
    std::vector<std::string> literals;
  } cases[] = {
      {"^Cheap pills$", {"cheap pills"}},
      {"(?i)ab+cde", {"cde"}},
      {"(cheap|best) (pills)?", {"cheap", "best"}},
      {"x(longer|words)", {"longer", "words"}},
      {"a|[0-9]", {}},
      {"(pills)*", {}},
      {"[0-9]+", {}},
      {"(", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(REGEX(c.pattern).neededLiterals(), c.literals) << c.pattern;
}

}  // namespace
