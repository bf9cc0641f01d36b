#include "content/stylesheet.h"

#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <deque>
#include <string>

#include "content/htmlcontext.h"

namespace {

constexpr int32_t unset = 7;

class StyleSheet : public testing::Test {
 protected:
  void read(std::string text) { context.parseStyle(toBlock(texts_.emplace_back(std::move(text)))); }
  // Colour, background and font size of a tag.
  std::array<int32_t, 3> values(const char* text) {
    HtmlCursor cursor(toBlock(text));
    THITEM tag;
    GetFirstHtmlItem(cursor, tag);
    int32_t color = unset, bgColor = unset;
    int16_t fontSize = unset;
    context.getStyleValues(tag, color, bgColor, fontSize);
    return {color, bgColor, fontSize};
  }
  int32_t color(const char* text) { return values(text)[0]; }

  THTMLCONTEXT context;

 private:
  std::deque<std::string> texts_;  // the rules view them
};

TEST_F(StyleSheet, SelectsByTagClassAndId) {
  read("<style>p{color:#ffffff;font-size:0}</style>");
  EXPECT_EQ(values("<p>"), (std::array<int32_t, 3>{0xFFFFFF, unset, 0}));
  EXPECT_EQ(values("<b>"), (std::array<int32_t, 3>{unset, unset, unset}));
  EXPECT_EQ(context.styleValue, -6);
  EXPECT_EQ(context.styleText, "p{color:#ffffff;font-size:0} ");

  read(
      "<style>.x{color:#000001} div.x{color:#000002} .x{background:#000003} #i{color:#000004} h1, "
      "h2,@x{color:#5}");
  EXPECT_EQ(color("<span class=\"X\">"), 1);
  EXPECT_EQ(values("<div class=x>"), (std::array<int32_t, 3>{2, 3, unset}));
  EXPECT_EQ(color("<span class=\"x y\">"), unset);
  EXPECT_EQ(color("<p class=x>"), 1);
  EXPECT_EQ(color("<p class=x id=I>"), 4);
  EXPECT_EQ(color("<h2>"), 0x505050);
  // The last rule decides, for the tag or for any.
  read("<style>.x{color:#000006}</style>");
  EXPECT_EQ(color("<div class=x>"), 6);
}

TEST_F(StyleSheet, PassesOverRulesForSomeDevices) {
  read("<style>@media print{b{color:#1}p{color:#2}} p{color:#000003} @media(x){a{}i{color:#4}</style>");
  EXPECT_EQ(color("<p>"), 3);
  EXPECT_EQ(color("<b>"), unset);
  EXPECT_EQ(color("<i>"), unset);
  EXPECT_EQ(context.styleValue, -17);
  read("<style>@media print{}b{color:#000005}");
  EXPECT_EQ(color("<b>"), 5);
}

TEST_F(StyleSheet, IsUncertainAboutCombinedSelectors) {
  read("<style><!-- div p{color:red} a:hover{color:red;background:red} --></style>");
  EXPECT_EQ(color("<div>"), -2);
  EXPECT_EQ(color("<p>"), unset);
  EXPECT_EQ(values("<a>"), (std::array<int32_t, 3>{-2, -2, unset}));
}

TEST_F(StyleSheet, CollectsBackgroundImages) {
  read(
      "<style>b{background:url(//www.a.example/x.gif)} p{background:url(img/x.gif)} "
      "i{background:url(//cdn/x.gif)}");
  EXPECT_EQ(context.imageCount, 1u);
  EXPECT_EQ(context.images.count(), 1u);
  EXPECT_EQ(values("<p>")[1], -2);
}

TEST_F(StyleSheet, MeasuresHiddenWords) {
  read("<style>@import url(a.css); p{color:red}</style>");
  EXPECT_EQ(context.styleValue, 0);
  read("<style>/* {} */ p{} hidden words here</style>");
  EXPECT_EQ(context.styleValue, 3);
  EXPECT_EQ(color("<p>"), unset);
  read("<style>i{color:red;" + std::string(1100, 'x') + "} b{color:red}");
  EXPECT_EQ(color("<i>"), 0xFF0000);
  EXPECT_EQ(context.styleText, "b{color:red} ");
}

TEST_F(StyleSheet, StaysFastWithManyRules) {
  std::string sheet = "<style>";
  for (int i = 0; i < 40000; ++i) sheet += ".c" + std::to_string(i) + "{color:red}";
  read(sheet);
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < 170000; ++i) ASSERT_EQ(color("<b class=c39999>"), 0xFF0000);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
}

}  // namespace
