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
  EXPECT_EQ(param("<a href=1 HREF=2>", "href"), "1");
  EXPECT_EQ(param("<img alt=\"\" ALT=x>", "alt"), "");
  EXPECT_EQ(param("<p style=color:red;x=1>", "style"), "color:red;x=1");
  EXPECT_EQ(param("<p style=color:red;x=1>", "x"), "");
  EXPECT_EQ(param("<a x=y\"href=1 href=2>", "href"), "2");
  EXPECT_EQ(param("<a\fhref\f=\f1\f>", "href"), "1");
  EXPECT_EQ(param("<a hr\xE9"
                  "f=1 =href=2 href=3>",
                  "href"),
            "3");
  EXPECT_EQ(param("<body onload=run>", "on~~~~"), "run");
  EXPECT_EQ(param("href=1 x", "href"), "");  // the name of a tag
  EXPECT_EQ(param("<img alt=\"\"src=x>", "src"), "x");
  EXPECT_EQ(param("<a/href=\"x\">", "href"), "x");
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
  EXPECT_EQ(data.content, "123");
}

TEST(DecodeUrl, DecodesInPlaceAndCountsDisguises) {
  const struct {
    std::string url, decoded;
    int disguised = 0;
    bool decodeReserved = false;
  } cases[] = {
      {" /a/%41%42\r\n", "/a/AB", 1},
      {"/a?x=1%26y=2", "/a?x=1%26y=2"},
      {"/a?x=1%26y=2", "/a?x=1&y=2", 0, true},
      {"/a/%00%2%g1%2", "/a/%00%2%g1%2"},
      {"/a\tb\r\nc", "/abc"},
      {"a\\b", "a\\b"},
      {"a/\\b", "a//b", 1},
      {"\\/x", "//x", 1},
      {"file:/\\x", "file://x"},
      {"/?a=1&amp;b=2&c", "/?a=1&b=2&c"},
      {"/&#104;ome", "/home", 1},
      {"/%6D@x", "/m@x"},
      {"http://TicketMaster.example/%6D", "http://TicketMaster.example/m"},
      // Only the host's own "@" ends the name of a user.
      {"http://a.example%2f%23@b.example/%2F", "http://a.example%2f%23@b.example//", 0, true},
      {"a%2Fb@c", "a/b@c", 0, true},
      {"&#1;h&#10;t&shy;tp:%23%5c", "http:%23%5c"},
      {"http://%EF%BD%81%E3%80%82com/%EF", "http://a.com/\xEF"},
      {"%C3%A9", "\xC3\xA9"},
      {"  ", ""},
      {"", ""},
  };
  for (const auto& c : cases) {
    std::string url = c.url;
    int32_t disguised = 0;
    const TBLOCK decoded = DecodeUrl(writable(url), disguised, c.decodeReserved);
    EXPECT_EQ(decoded.view(), c.decoded) << c.url;
    EXPECT_EQ(disguised, c.disguised) << c.url;
    // What was freed is blank.
    if (!decoded.empty()) {
      const size_t end = static_cast<size_t>(decoded.end() - toBlock(url).ptr);
      EXPECT_EQ(url.find_first_not_of(' ', end), std::string::npos) << c.url;
    }
  }
}

}  // namespace
