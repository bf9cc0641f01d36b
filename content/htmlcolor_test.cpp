/*
 * Checks the colour parsers against tables of texts and the comparisons at the edges of their
 * limits. Attributes and style texts have separate tables because the same text can give different
 * results: "rgb(255,255,255)" in an attribute is read as legacy digits.
 */
#include "content/htmlcolor.h"

#include <gtest/gtest.h>

namespace {

TEST(HtmlColor, Parses) {
  const struct {
    const char* text;
    int32_t color;
  } cases[] = {
      {"rgb(255,255,255)", 0x005025},
      {"#FF0000", 0xFF0000},
      {"ff0000", 0xFF0000},
      {"Red", 0xFF0000},
      {"#fff", 0xFFFFFF},
      {"fff", 0x0F0F0F},
      {"f", 0x0F0000},
      {"123456789", 0x124578},
      {"#00a001b0002c00", 0x001B2C},
      {"#", 0},
      {"", -1},
      {"grey", 0x808080},
      {"WindowText", 0},
      {"aliceblue", 0xF0F8FF},
      {"YellowGreen", 0x9ACD32},
      {"lightgoldenrodyellow", 0xFAFAD2},
      {"lightgoldenrodyellows", 0x00DEE0},
      {"transparent", -1},
  };
  for (const auto& c : cases) EXPECT_EQ(ParseHtmlColor(toBlock(c.text)), c.color) << c.text;
}

// Colour and transparency are compared apart, so a failure shows which half of the number is
// wrong.
TEST(HtmlColor, ParsesStyles) {
  const struct {
    const char* text;
    int32_t color, transparency;
  } cases[] = {
      {"rgb(255, 0, 0)", 0xFF0000, 0},
      {"RGB(100%,50%,0%)", 0xFF7F00, 0},
      {"rgb(300, -1, 50%)", 0xFF007F, 0},
      {"RGBA(1 2 3 / 25%)", 0x010203, 75},
      {"hsl(120,100%,50%)", 0x00FF00, 0},
      {"hsla(-60 100 75 / .5)", 0xFF7FFF, 50},
      {"#fff", 0xFFFFFF, 0},
      {"#1238", 0x112233, 47},
      {"#fefefe01", 0xFEFEFE, 100},
      {"fefefe", 0xFEFEFE, 0},
      {"transparent", 0, 100},
      {" Grey ", 0x808080, 0},
  };
  for (const auto& c : cases) {
    const int32_t color = ParseCssColor(toBlock(c.text));
    EXPECT_EQ(color & 0xFFFFFF, c.color) << c.text;
    EXPECT_EQ(color >> 24, c.transparency) << c.text;
  }
  // Each of these must be refused as a whole, where ParseHtmlColor would make some colour of all
  // but the empty one.
  for (const char* text : {"", "#", "#12345", "#gg0000", "rgb(1,2)", "rgb(a,b,c)", "url(red)", "nonsense"})
    EXPECT_EQ(ParseCssColor(toBlock(text)), -1) << text;
  EXPECT_EQ(MixColors(ParseCssColor(toBlock("rgba(0,0,0,.5)")), 0xFFFFFF), 0x7F7F7F);
}

TEST(HtmlColor, TellsWhatIsHardToSee) {
  EXPECT_TRUE(ColorCompare(0xFFFFFE, 0xFFFFFF));
  // The components differ by 0x17, which is 23 and just below the limit.
  EXPECT_TRUE(ColorCompare(0x101010, 0x272727));
  // A difference of 24 in red alone is enough to be seen.
  EXPECT_FALSE(ColorCompare(0x101010, 0x281010));
  // Too far apart for the limit, but covered by the rule for light greys, which the next case
  // shows to need pure white.
  EXPECT_TRUE(ColorCompare(0xE5E5E5, 0xFFFFFF));
  EXPECT_FALSE(ColorCompare(0xE5E5E5, 0xFFFFFE));
  EXPECT_TRUE(ColorCompare(0, 0));
  EXPECT_TRUE(ColorCompare(kClearColor, -2));
  // Unset values and images resemble nothing.
  EXPECT_FALSE(ColorCompare(0, -2));
  EXPECT_FALSE(ColorCompare(-1, -1));
  EXPECT_FALSE(ColorCompare(-2, -2));
}

}  // namespace
