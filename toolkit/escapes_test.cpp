#include "toolkit/escapes.h"

#include <gtest/gtest.h>

namespace {

constexpr size_t none = std::string_view::npos;

TEST(EscapesTest, FindsUnescapedCharacters) {
  EXPECT_EQ(findUnescaped(R"(\)))", ')'), 2u);
  EXPECT_EQ(findUnescaped(R"(\\))", ')'), 2u);
  EXPECT_EQ(findUnescaped(R"(\)a\)", ')'), none);
}

TEST(EscapesTest, FindsTheOpenString) {
  EXPECT_EQ(openString("1 (abc"), 2u);
  EXPECT_EQ(openString("1 (abc) 2"), none);
  EXPECT_EQ(openString(R"(1 (ab\) c)"), 2u);
  EXPECT_EQ(openString("(a(b)c) (d"), 8u);
  EXPECT_EQ(openString(""), none);
}

}  // namespace
