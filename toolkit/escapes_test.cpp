/*
 * Checks that a backslash hides the character behind it, even another backslash, and that a final
 * one does no harm.
 */
#include "toolkit/escapes.h"

#include <gtest/gtest.h>

namespace {

constexpr size_t none = std::string_view::npos;

TEST(EscapesTest, FindsUnescapedCharacters) {
  EXPECT_EQ(findUnescaped(R"(\)))", ')'), 2u);
  EXPECT_EQ(findUnescaped(R"(\\))", ')'), 2u);
  EXPECT_EQ(findUnescaped(R"(\)a\)", ')'), none);
}

}  // namespace
