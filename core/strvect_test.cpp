/*
 * Checks that views outlive growth and the removal of other strings, and that uniqueness follows
 * the fold asked for.
 */
#include "core/strvect.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

TEST(StrVect, ViewsOfItsStringsLast) {
  STRVECT strings;
  strings.append("first");
  const TBLOCK view = strings.append("x").block();
  for (int i = 0; i < 1000; ++i) strings.append(toBlock("more"));
  // This shifts "x" to position 0, yet its bytes must not move.
  strings.remove(0);
  EXPECT_EQ(view.ptr, strings[0].block().ptr);
  EXPECT_EQ(view.view(), "x");
  strings.empty();
  EXPECT_TRUE(strings.isEmpty());
}

TEST(StrVect, AddsUniqueStrings) {
  STRVECT strings;
  EXPECT_TRUE(strings.addUnique(toBlock("Abc")));
  EXPECT_FALSE(strings.addUnique(toBlock("Abc")));
  EXPECT_TRUE(strings.addUnique(toBlock("abc")));
  EXPECT_FALSE(strings.addUnique(toBlock("ABC"), false));
  EXPECT_TRUE(strings.addUnique({}));
  // The null view above was stored as "", so this is a duplicate.
  EXPECT_FALSE(strings.addUnique(toBlock("")));
  EXPECT_THAT(strings, testing::ElementsAre("Abc", "abc", ""));
}

}  // namespace
