#include "content/htmlcolor.h"

#include <gtest/gtest.h>

namespace {

TEST(HtmlColor, Parses) {
  const struct {
    const char* text;
    int32_t color;
  } cases[] = {
      {"rgb(255, 0, 0)", 0xFF0000},
      {"RGB(100%,50%,0%)", 0xFF7F00},
      {"rgb(300,0,0)", 0x12C0000},
      {"rgb(1,2,3 ", -1},  // "(1" is no number
      {"rgb(a,b,c)", -1},
      {"rgb(1,2)", -1},
      {"rgb(1,,%)", -1},
      {"#FF0000", 0xFF0000},
      {"ff0000", 0xFF0000},
      {"Red", 0xFF0000},
      {"#fff", 0xFFFFF0},
      {"f", 0xF0F0F0},
      {"123456789", 0x124578},
      {"#", 0},
      {"", 0},
      {"grey", -1},
      {"WindowText", 0},
      {"aliceblue", 0xF0F8FF},
      {"YellowGreen", 0x9ACD32},
      {"lightgoldenrodyellow", 0xFAFAD2},
      {"lightgoldenrodyellows", -1},
  };
  for (const auto& c : cases) EXPECT_EQ(ParseHtmlColor(toBlock(c.text)), c.color) << c.text;
}

TEST(HtmlColor, TellsWhatIsHardToSee) {
  EXPECT_TRUE(ColorCompare(0xFFFFFE, 0xFFFFFF));
  EXPECT_TRUE(ColorCompare(0x101010, 0x272727));
  EXPECT_FALSE(ColorCompare(0x101010, 0x281010));
  EXPECT_TRUE(ColorCompare(0xE5E5E5, 0xFFFFFF));
  EXPECT_FALSE(ColorCompare(0xE5E5E5, 0xFFFFFE));
  // Unset values, images and black resemble nothing.
  EXPECT_FALSE(ColorCompare(0, 0));
  EXPECT_FALSE(ColorCompare(-1, -1));
  EXPECT_FALSE(ColorCompare(-2, -2));
}

}  // namespace
