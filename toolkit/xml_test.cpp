/*
 * Tests both ways of searching XML, and the conversion from UTF-16, with tables of short texts.
 * Most results are turned into one string, so that a case is a text and what it should show. The
 * element searches share two patterns for the element a:b; the tag reader needs none.
 */
#include "toolkit/xml.h"

#include <gtest/gtest.h>

using namespace std::string_view_literals;

namespace {

const Pattern startTag("start", xmlStartTag("a:b")), endTag("end", xmlEndTag("a:b"));

// The number is the value of the XmlResult: 0 found, 1 absent, 3 malformed, 4 empty. "0[text][]"
// is thus an element found with a value and no attributes.
std::string shown(XmlResult result, std::string_view value, std::string_view attributes = {}) {
  return std::to_string(static_cast<int>(result)) + "[" + std::string(value) + "][" +
         std::string(attributes) + "]";
}

TEST(XmlTest, FindsElements) {
  // `cursor` is where the search should stop: still 0 when nothing matched, behind the name or
  // start tag when the element is malformed, behind the whole tag when it closes itself, and
  // otherwise on the last ">".
  const struct {
    const char* text;
    const char* found;
    size_t cursor;
  } cases[] = {
      {"<a:bc>no</a:bc>", "1[][]", 0},
      {"x<a:b>text</a:b>", "0[text][]", 15},
      {"<a:b c='1'\n>  </a:b>", "0[ ][ c='1'\n]", 19},
      {"<a:b c='1'/>", "4[][ c='1']", 12},
      {"<a:b/>", "4[][]", 6},
      {"<a:b ></a:b>", "4[][]", 11},
      {"<a:b c='1'></a:b>", "4[][ c='1']", 16},
      {R"(<a:b c='\>'>1</a:b>)", R"(0[1][ c='\>'])", 18},
      {"<a:b>text", "3[][]", 5},
      {"<a:b", "3[][]", 4},
  };
  for (const auto& c : cases) {
    XmlElement element;
    size_t cursor = 0;
    const XmlResult result = findElement(c.text, startTag, endTag, element, cursor);
    EXPECT_EQ(shown(result, element.value, element.attributes), c.found) << c.text;
    EXPECT_EQ(cursor, c.cursor) << c.text;
  }
}

TEST(XmlTest, CollectsElements) {
  // `found` begins with the overall result; then come the elements kept. In the first case <a:b/>
  // is dropped, as it has neither value nor attributes, while <a:b c=''/> stays.
  const struct {
    const char* text;
    size_t max;
    const char* found;
  } cases[] = {
      {"<a:b>1</a:b><a:b/><a:b c=''/><a:b>2</a:b>", 9, "0 1[] [ c=''] 2[]"},
      {"<a:b>1</a:b><a:b>2</a:b>", 1, "0 1[]"},
      {"<a:b/><a:b c=''/>", 9, "4 [ c='']"},
      {"<a:b/>", 9, "4"},
      {"<b/>", 9, "1"},
      {"<a:b>1</a:b><a:b>", 9, "3"},
  };
  for (const auto& c : cases) {
    std::vector<XmlElement> elements;
    std::string found =
        std::to_string(static_cast<int>(findElements(c.text, startTag, endTag, elements, c.max)));
    for (const XmlElement& e : elements) {
      found += " " + std::string(e.value) + "[" + std::string(e.attributes) + "]";
    }
    EXPECT_EQ(found, c.found) << c.text;
  }
}

TEST(XmlTest, FindsAttributes) {
  const Pattern attribute("target", xmlAttribute("Target"));
  const struct {
    const char* text;
    const char* found;
  } cases[] = {
      {R"( Id="1" Target="a'b")", "0[a'b][]"},
      {R"(Target='a"b' c='')", R"(0[a"b][])"},
      {"TargetMode='a'", "1[][]"},
      {"Target=' '", "4[][]"},
      {"Target='a\"", "3[][]"},
      {R"(Target="a\"b")", R"(0[a\"b][])"},
  };
  for (const auto& c : cases) {
    // Starts empty for each case and is set only by a value found, hence the empty brackets for
    // the other results.
    std::string_view value;
    const XmlResult result = findAttribute(c.text, attribute, value);
    EXPECT_EQ(shown(result, value), c.found) << c.text;
  }
}

TEST(XmlTest, ReadsTagsAsParsersDo) {
  const struct {
    const char* text;
    const char* found;  // the names, and each value of "t"
  } cases[] = {
      {"<a t='1'/><b><c t=\"2\"></c>", "a1 b c2 /c "},
      {"<x:a x:t='no' t = '1' u=''/>", "a1 "},
      {"<a u='t=\"no\">' t='>\\'/><b/>", "a>\\ b "},
      {"<?xml t='no'?><!DOCTYPE a><!-- <b> --><![CDATA[<b>]]><a\nt\n=\n'1'>", "a1 "},
      {"<a t='&#104;&#x74;&#1234;&amp;&#'/>", "aht&#1234;&amp;&# "},
      {"<a t='1' <b t='2'/>", "a1 "},
      {"<a/><b t='", "a broken"},
      {"<a/><!-- <b/>", "a broken"},
  };
  for (const auto& c : cases) {
    std::string found;
    // Each tag adds "/" if it closes, its name, its "t" and a blank, so </c> gives "/c ".
    XmlTags tags(c.text);
    while (tags.next()) ((found += tags.closes() ? "/" : "") += tags.name()) += tags.attribute("t") + " ";
    EXPECT_EQ(found + (tags.broken() ? "broken" : ""), c.found) << c.text;
  }
  std::string ascii = "x";
  // The length is given because the text holds NULs. The unit 39 20 is 0x2039, beyond ASCII, and
  // becomes "?".
  EXPECT_TRUE(xmlFromUtf16(std::string_view("\xFF\xFE<\0\x39\x20>\0", 8), ascii));
  EXPECT_EQ(ascii, "<?>");
  // Big-endian without a mark, little-endian that begins with a blank, and big-endian with a mark;
  // only the last one's text is compared.
  for (const std::string_view wide : {"\0<\0?"sv, "\n\0<\0"sv, "\xFE\xFF\0\r\0<"sv})
    EXPECT_TRUE(xmlFromUtf16(wide, ascii));
  EXPECT_EQ(ascii, "\r<");
  // No NUL beside the "<", a first character that is neither "<" nor blank, and a text too short
  // for one unit.
  for (const std::string_view other : {"<?"sv, "\1\0<\0"sv, "<"sv}) EXPECT_FALSE(xmlFromUtf16(other, ascii));
}

}  // namespace
