/*
 * Checks what writePatterns and listTagParams make of small bodies: the codes of tags and tables
 * with their marks, the limits on their length, and the list of settings. Each test calls parse of
 * HtmlTest, which clears and refills context, and then asks context for the result.
 */
#include "content/testhtml.h"

namespace {

using testing::ElementsAre;

using TagPatterns = HtmlTest;

TEST_F(TagPatterns, OfTags) {
  const struct {
    const char *html, *pattern, *shape;
  } cases[] = {
      {"<html><body><p>Hello <b>world</b></p></body></html>", "/HT/BO/P/TX/B/TX/b/p/bo/ht", "TX"},
      {"<table><tr><td colspan=2>x</td></tr></table>", "/TA/TR/TD/TX/td/tr/ta", "TA/TR/TD,col/TX/td/tr/ta"},
      {"<img src='cid:logo' align=left>", "/IM,cid,al=l", "IM"},
      {"<img align=absmiddle><img align=''><img align='top='>", "/IM,al=#/IM,al=_/IM,al=t!", "IM/IM/IM"},
      {"<body bgcolor='#ffffff' background='images/bg.gif'>", "/BO,bgc=#ffffff,bac", ""},
      {"<body nowrap background='www.x' onload=y text=z>", "/BO,bac=url,onl,tex=z", ""},
      {"<div style='color:red; float: right'>", "/DV,right", ""},
      {"<script type='application/ld+json'>{}</script><!--x--><title>x</title><style></style><xml></xml>",
       "/SC,markup/CM/TI/ST/XL/xl", ""},
      {"1<b>2</b><zz>", "/B/b/NO", ""},
  };
  for (const auto& c : cases) {
    parse(c.html);
    HtmlPatterns patterns;
    context.writePatterns(patterns);
    EXPECT_EQ(patterns.tags, c.pattern) << c.html;
    EXPECT_EQ(patterns.tables, c.shape) << c.html;
  }
}

TEST_F(TagPatterns, AreBounded) {
  std::string html;
  for (int i = 0; i < 2000; ++i) html += "<tr>";
  parse(html);
  HtmlPatterns patterns;
  context.writePatterns(patterns);
  // Each tag takes the three bytes "/TR", so 1365 of them make 4095, and the one byte left can't
  // hold another.
  EXPECT_EQ(patterns.tags.size(), 4095u);
  // No slash leads here, so 683 codes and the 682 slashes between them fill the limit exactly.
  EXPECT_EQ(patterns.tables.size(), 2048u);
  EXPECT_EQ(context.tags.count(), 1000u);
}

TEST_F(TagPatterns, TagsAndTheirSettings) {
  parse(
      "<font face=Arial size=2><font size=2 FACE=Arial href=a onclick=b color=a/b><zz><zz\na>"
      "<span style='color: red; width: 10px; mso-line-height: 1;;float:left'>");
  STRVECT params;
  context.listTagParams(params);
  // The second font adds only FACE: its size is listed already, and href, onclick and the value
  // with a slash are left out.
  EXPECT_THAT(params, ElementsAre("font.face=Arial", "font.size=2", "font.FACE=Arial", "span.style.color=red",
                                  "span.style.float=left"));
  EXPECT_EQ(context.tags.count(), 4u);
  EXPECT_EQ(context.tags[2].view(), "<zz a>");
}

}  // namespace
