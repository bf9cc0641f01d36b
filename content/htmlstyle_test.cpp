/*
 * Checks how a style text falls into names and values, what those values become in a Style, and
 * which points the size of a font tag gives. The larger tests walk tables of short texts with the
 * results expected for them. Style::read rewrites what it reads, so each style text is copied into
 * a string of its own first.
 */
#include "content/htmlstyle.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string declarations(std::string_view style) {
  StyleCursor rest(toBlock(style));
  TBLOCK name, value;
  std::string all;
  for (GetFirstStyleProp(rest, name, value);; GetNextStyleProp(rest, name, value)) {
    all.append(name.view()).append("=").append(value.view()).append("|");
    // Reading the last declaration also empties the cursor, so the end is tested behind the
    // append. As a condition of the loop, it would lose that declaration.
    if (rest.empty()) return all;
  }
}

TEST(HtmlStyle, ReadsDeclarations) {
  EXPECT_EQ(declarations("/* x */ color : red ; ;font-size:12px"), "color=red|font-size=12px|");
  EXPECT_EQ(declarations("font-family:\"a;b\";x:1"), "font-family=\"a;b\"|x=1|");
  EXPECT_EQ(declarations(" 'margin;a:b:c' "), "margin=|a=b:c|");
  EXPECT_EQ(declarations("/* a:b"), "a=b|");
}

TEST(HtmlStyle, ReadsWhatDecidesOnVisibility) {
  // Lengths are converted: -99em is -1584 at 16 to the em, -20in is -1920 at 96 to the inch, and
  // -100% is -1000 at 10 to the percent. A size like .5px becomes 1, because 0 would say that
  // nothing shows. Font sizes relative to the text around are negative hundredths: 0.04em is -4.
  const struct {
    const char* style;
    StyleProp prop;
    int32_t value;
  } cases[] = {
      {"color:red", spColor, 0xFF0000},
      {"color:red;COLOR : Blue", spColor, 0x0000FF},
      {"color:red;color:nonsense;color:", spColor, 0xFF0000},
      {"color:red ! Important;color:blue", spColor, 0xFF0000},
      {"color:/* x */red", spColor, 0xFF0000},
      {"'color:red'", spColor, 0xFF0000},
      {"color:red/* ;color:blue", spColor, 0xFF0000},
      {"color:white;color:initial", spColor, 0},
      {"background:red", spBackground, 0xFF0000},
      {"background:#fff no-repeat", spBackground, 0xFFFFFF},
      {"background:none", spBackground, kClearColor},
      {"background:0 0 rgb(1, 2, 3)", spBackground, 0x010203},
      {"background:rgb(1, 2, 3)", spImage, 0},
      {"background:url('y.gif') no-repeat", spImage, 1},
      {"background:red linear-gradient(red, blue)", spImage, 1},
      {"background:var(--x)", spImage, 1},
      {"background:black nonsense", spImage, 1},
      {"background:url(x);background:red", spImage, 0},
      {"background-image:none", spImage, 0},
      {"background-image:url( \"x.png\" )", spImage, 1},
      {"font-size:x-large", spFontSize, 24},
      {"font-size:12px;font-size:px", spFontSize, 12},
      {"font-size:0.04em", spFontSize, -4},
      {"font-size:50%", spFontSize, -50},
      {"font-size:.5px", spFontSize, 1},
      {"font-size:100px", spFontSize, 72},
      {"font:bold 12px/1.5 Arial", spFontSize, 12},
      {"font-size:20e-4294967295px", spFontSize, 0},
      {"font:700 0/0 a", spFontSize, 0},
      {"display:None", spDisplay, sdNone},
      {"display:none;display:block", spDisplay, sdBlock},
      {"display:none;display:-webkit-box", spDisplay, sdBlock},
      {"display:none;display:inline flow-root", spDisplay, sdInlineBlock},
      {"display:none;x:(;display:block;)", spDisplay, sdNone},
      {"d\\69splay:n\\00006f ne", spDisplay, sdNone},
      {"display:\\none", spDisplay, sdNone},
      {"display:none;x:\\;display:block", spDisplay, sdNone},
      {"visibility:collapse", spInvisible, 1},
      {"opacity:5%", spOpacity, 50},
      {"left:-99em", spLeft, -1584},
      {"left:-100%", spLeft, -1000},
      {"left:-20in", spLeft, -1920},
      {"left:calc( -1e3px )", spLeft, -1000},
      {"max-height:.2px", spMaxHeight, 1},
      {"margin:0 1px 2px -999px", spMarginLeft, -999},
      {"margin:0 -999px", spMarginLeft, -999},
      {"margin:-999px", spMarginLeft, -999},
      {"transform:scale(0)", spMovedOff, 1},
      {"transform:translateX(-9999px)", spMovedOff, 1},
      {"clip:rect(1px 1px 1px 1px)", spClipped, 1},
      {"transform:translate(0,-9999px)", spMovedOff, 1},
      {"unicode-bidi:bidi-override", spOverride, 1},
  };
  for (const auto& c : cases) {
    std::string text = c.style;
    Style style;
    style.read(writable(text), 0);
    // Some cases expect 0, which is also the fallback of get, so only has tells a value of 0 from
    // a missing one.
    EXPECT_TRUE(style.has(c.prop)) << c.style;
    EXPECT_EQ(style.get(c.prop, 0), c.value) << c.style;
  }
  // None of these declarations may leave a trace, be it a value or a doubt.
  Style style;
  std::string none =
      "font-size:px;display:;height:x;width:1px 2px;margin-top;opacity:0px;max-width:-9px;"
      "font:0;left:-9999;color:ffffff";
  style.read(writable(none), 0);
  EXPECT_TRUE(style.empty());
  // The last two declarations from above, which count once the page is an old one.
  std::string old = "left:-9999;color:ffffff";
  style.read(writable(old), 0, true);
  EXPECT_EQ(style.get(spLeft, 0), -9999);
  EXPECT_EQ(style.get(spColor, 0), 0xFFFFFF);
  // All have the same rank, so the later declaration wins and takes the value back. Each round
  // sets it anew before that.
  for (const char* later : {"left:auto", "left:unset", "left:var(--x)", "all:initial"}) {
    std::string text = std::string("left:-9999px;") + later;
    style.read(writable(text), 0);
    EXPECT_FALSE(style.has(spLeft)) << later;
  }
}

TEST(HtmlStyle, FindsFontSizes) {
  // Signed sizes count from 3, which is 12 points: "-1" is size 2 and gives 10, "+1" is size 4 and
  // gives 14. Sizes outside 1 to 7 are drawn to the nearer end, so "9" gives 36.
  const struct {
    const char* text;
    int16_t size;
  } tags[] = {{"2", 10}, {"+1", 14}, {"-1", 10},  {"+0", 12}, {"9", 36},
              {"0", 7},  {"-5", 7},  {"abc", 99}, {"+", 99}};
  for (const auto& c : tags) {
    // No size gives 99 points, so a 99 that is left shows that the text was taken for none.
    int16_t size = 99;
    ParseHtmlFontSize(toBlock(c.text), size);
    EXPECT_EQ(size, c.size) << c.text;
  }
}

}  // namespace
