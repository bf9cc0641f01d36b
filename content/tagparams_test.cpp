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
  EXPECT_EQ(param("<img alt=\"\" ALT=x>", "alt"), "x");
  EXPECT_EQ(param("<p style=color:red;x=1>", "style"), "color:red;x=1");
  EXPECT_EQ(param("<p style=color:red;x=1>", "x"), "1");
  EXPECT_EQ(param("<body onload=run>", "on~~~~"), "run");
  EXPECT_EQ(param("href=1 href=2", "href"), "");  // no tag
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

// Name and value of each attribute.
std::string walk(const char* tag, bool allowNoValue) {
  TBLOCK cursor = toBlock(tag), name, value;
  std::string all;
  while (GetNextTagParam(cursor, name, value, allowNoValue))
    all.append(name.view()).append("=").append(value.view()).append("|");
  return all;
}

TEST(TagParams, WalksAttributes) {
  EXPECT_EQ(walk(" a = 'x y'b=\"\" c=1>d=2", false), "a=x y|b=|c=1|d=2|");
  EXPECT_EQ(walk("nowrap name=x", true), "nowrap=|name=x|");
  EXPECT_EQ(walk("nowrap name=x", false), "");
  EXPECT_EQ(walk("a=1 b=", true), "a=1|");

  TBLOCK cursor = toBlock(" <td width=1>"), name, value;
  ASSERT_TRUE(GetFirstTagParam(cursor, name, value));
  EXPECT_EQ(name.view(), "width");
  EXPECT_EQ(value.view(), "1");
}

TEST(TagParams, ReadsMicrodata) {
  THITEM tag;
  tag.text = toBlock("<div itemscope itemtype=\"a/b/Order\" itemprop=x>");
  TMICRODATA data = ReadMicroData(tag);
  EXPECT_EQ(data.itemType, "Order");
  EXPECT_EQ(data.itemProp, "x");
  EXPECT_EQ(data.content, "");
  tag.text = toBlock("<a href='1' content=2 src=3 ITEMTYPE=Plain>");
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
      {"  ", ""},
      {"", ""},
  };
  for (const auto& c : cases) {
    std::string url = c.url;
    int32_t disguised = 0;
    const TBLOCK decoded = DecodeUrl(toBlock(url), disguised, c.decodeReserved);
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
