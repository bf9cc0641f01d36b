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
    if (rest.empty()) return all;
  }
}

TEST(HtmlStyle, ReadsDeclarations) {
  EXPECT_EQ(declarations("/* x */ color : red ; ;font-size:12px"), "color=red|font-size=12px|");
  EXPECT_EQ(declarations("font-family:\"a;b\";x:1"), "font-family=\"a;b\"|x=1|");
  EXPECT_EQ(declarations(" 'margin;a:b:c' "), "margin=|a=b:c|");
  EXPECT_EQ(declarations("/* a:b"), "a=b|");

  TBLOCK value;
  EXPECT_TRUE(GetStyleProp(toBlock("color:red;Color:blue"), "COLOR", value));
  EXPECT_EQ(value.view(), "red");
  EXPECT_FALSE(GetStyleProp(toBlock("color:red"), "colo", value));
  EXPECT_TRUE(value.empty());
  EXPECT_TRUE(GetInlineStyleProp(toBlock("<p style='float:left'>"), "float", value));
  EXPECT_EQ(value.view(), "left");
}

TEST(HtmlStyle, FindsColors) {
  int32_t color = 5;
  EXPECT_FALSE(GetStyleColor(toBlock("background:red"), color));
  EXPECT_EQ(color, 5);
  EXPECT_TRUE(GetStyleColor(toBlock("color:"), color));
  EXPECT_EQ(color, 0);
  GetTagColor(toBlock("<font color=red>"), color);
  EXPECT_EQ(color, 0xFF0000);

  const struct {
    const char* style;
    int32_t color;
    const char* url;
  } cases[] = {
      {"background-image:url( \"x.png\" )", -2, "x.png"},
      {"background-image:none;background-color:#000", 0, ""},
      {"background:red", 0xFF0000, ""},
      {"background:url('y.gif') no-repeat", -2, "y.gif"},
      {"background:#fff no-repeat", -1, ""},
      {"background:transparent", -1, ""},
      {"background:#1e73be none repeat", -2, ""},
      {"background-color:#1e73be !important", -2, ""},
      {"background-color:rgba(0,0,0,.8)", -2, ""},
      {"color:red", 5, ""},
  };
  for (const auto& c : cases) {
    TBLOCK url;
    color = 5;
    GetStyleBackgroundColor(toBlock(c.style), color, url);
    EXPECT_EQ(color, c.color) << c.style;
    EXPECT_EQ(url.view(), c.url) << c.style;
  }
  TBLOCK url;
  GetTagBackgroundColor(toBlock("<td bgcolor=red>"), color, url);
  EXPECT_EQ(color, 0xFF0000);
  GetTagBackgroundColor(toBlock("<td bgcolor=red background=a.gif>"), color, url);
  EXPECT_EQ(color, -2);
  EXPECT_EQ(url.view(), "a.gif");
}

TEST(HtmlStyle, FindsFontSizes) {
  constexpr int16_t unchanged = 99;
  const struct {
    const char* text;
    int16_t size;
  } styles[] = {
      {"display:None;font-size:12px", 0},
      {"display:none;display:block", unchanged},
      {"font-size:0;font-size:16px", 16},
      {"font-size:x-large", 24},
      {"font-size:small", 12},
      {"font-size:1.2em", 12},
      {"font-size:1.25em", 13},
      {"font-size:0.04em", 0},
      {"font-size:.5", 1},
      {"font-size:12,5pt", 12},
      {"font-size:100px", 72},
      {"font-size:-3px", 0},
      {"font-size:50%", unchanged},
      {"font-size:px", unchanged},
      {"font-size:inherit", unchanged},
      {"color:red", unchanged},
  };
  for (const auto& c : styles) {
    int16_t size = unchanged;
    GetStyleFontSize(toBlock(c.text), size);
    EXPECT_EQ(size, c.size) << c.text;
  }
  const struct {
    const char* text;
    int16_t size;
  } tags[] = {{"2", 10}, {"+1", 14}, {"-1", 10},  {"+0", 12}, {"9", 36},
              {"0", 7},  {"-5", 7},  {"abc", 99}, {"+", 99}};
  for (const auto& c : tags) {
    int16_t size = unchanged;
    ParseHtmlFontSize(toBlock(c.text), size);
    EXPECT_EQ(size, c.size) << c.text;
  }
}

}  // namespace
