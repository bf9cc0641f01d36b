/*
 * Checks how attributes are read from a tag: which of several names wins, where a value ends, and
 * what microdata comes out. The first two tests work on the bare text, through GetTagParamValue or
 * a TagParamReader. The last one lets an HtmlCursor fill a THITEM first, since ReadMicroData takes
 * its list of attributes.
 */
#include "content/tagparams.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string param(const char* tag, const char* name) {
  TBLOCK value;
  const bool found = GetTagParamValue(toBlock(tag), name, value);
  EXPECT_EQ(found, !value.empty());
  return std::string(value.view());
}

TEST(TagParams, FindsAnAttributeByName) {
  EXPECT_EQ(param("<a href = \"x y\" >", "href"), "x y");
  EXPECT_EQ(param("<a HREF=x>", "href"), "x");
  EXPECT_EQ(param("<a href='it\"s'>", "href"), "it\"s");
  EXPECT_EQ(param("<a href=\"no end", "href"), "no end");
  EXPECT_EQ(param("<a href>", "href"), "");
  EXPECT_EQ(param("<a xhref=1 data-href=3 href=2>", "href"), "2");
  // The first of two equal names wins, and in the next case it does so even though its value is
  // empty and the later one isn't.
  EXPECT_EQ(param("<a href=1 HREF=2>", "href"), "1");
  EXPECT_EQ(param("<img alt=\"\" ALT=x>", "alt"), "");
  EXPECT_EQ(param("<p style=color:red;x=1>", "style"), "color:red;x=1");
  EXPECT_EQ(param("<p style=color:red;x=1>", "x"), "");
  EXPECT_EQ(param("<a x=y\"href=1 href=2>", "href"), "2");
  EXPECT_EQ(param("<a\fhref\f=\f1\f>", "href"), "1");
  // The literal is split because an "f" directly behind \xE9 would be read as one more hex digit.
  EXPECT_EQ(param("<a hr\xE9"
                  "f=1 =href=2 href=3>",
                  "href"),
            "3");
  // Each '~' fits one byte, so the name must have six bytes in all.
  EXPECT_EQ(param("<body onload=run>", "on~~~~"), "run");
  EXPECT_EQ(param("href=1 x", "href"), "");  // the name of a tag
  EXPECT_EQ(param("<img alt=\"\"src=x>", "src"), "x");
  EXPECT_EQ(param("<a/href=\"x\">", "href"), "x");
  // A slash doesn't end a bare value, so "x/href=1" belongs to title as a whole.
  EXPECT_EQ(param("<a title=x/href=1 href=2>", "href"), "2");
  // What stands in another value is none.
  EXPECT_EQ(param("<a title=\" href=1 \" href=\"2\">", "href"), "2");
  EXPECT_EQ(param("<p title='style=1'>", "style"), "");
  EXPECT_EQ(param("<a b=c=\" href='1' =\" id=2>", "href"), "1");
  EXPECT_EQ(param("<a b=c=\" href='1' =\" id=2>", "id"), "2");
  EXPECT_EQ(param("<a =", ""), "");
}

TEST(TagParams, AreReadOneByOne) {
  const struct {
    const char *tag, *params, *rest;
  } cases[] = {
      {"<td a = 'x y'b=\"\" c=1>d=2", "a=x y|b=|c=1|", "d=2"},
      {"<td nowrap/name=x/>", "nowrap=|name=x/|", ""},
      {"</td a=\">\" b=", "a=>|b=|", ""},
      {"<td a=>b", "a=|", "b"},
      {"<td", "", ""},
  };
  for (const auto& c : cases) {
    std::string all;
    TagParamReader reader(toBlock(c.tag));
    for (TagParam param; reader.next(param);)
      all.append(param.name.view()).append("=").append(param.value.view()).append("|");
    EXPECT_EQ(all, c.params) << c.tag;
    EXPECT_EQ(reader.name.view(), "td");
    // After the last attribute the place is behind the '>' of the tag, or at the end of the text
    // when there is none.
    EXPECT_STREQ(reinterpret_cast<const char*>(reader.place()), c.rest);
  }
}

TEST(TagParams, ReadsMicrodata) {
  HtmlCursor cursor(
      toBlock("<div itemscope itemtype=\"a/b/Order\" itemprop=x>"
              "<a href='1' content=2 src=3 ITEMTYPE=Plain>"));
  THITEM tag;
  GetFirstHtmlItem(cursor, tag);
  TMICRODATA data = ReadMicroData(tag);
  EXPECT_EQ(data.itemType, "Order");
  EXPECT_EQ(data.itemProp, "x");
  EXPECT_EQ(data.content, "");
  GetNextHtmlItem(cursor, tag);
  data = ReadMicroData(tag);
  EXPECT_EQ(data.itemType, "Plain");
  // The values are joined in the order of the attributes, whatever their names.
  EXPECT_EQ(data.content, "123");
}

}  // namespace
