/*
 * Checks how a text is cut into items and how items are decoded in place. items() walks a text
 * with one cursor and writes what it meets as a string, so that a table row pairs markup with the
 * exact cuts expected of it. The decoding helpers take their text by value, since the decoders
 * write into the buffer that the item views. A further test bounds the time that long repetitions
 * of a fragment may take.
 */
#include "content/htmllexer.h"

#include <gtest/gtest.h>

#include <string>

#include "core/testing.h"

using namespace std::literals;

namespace {

// The items of a text as "kind:tag:text|".
std::string items(std::string_view html) {
  std::string all;
  HtmlCursor cursor(toBlock(html));
  THITEM item;
  // The call that returns false leaves the end item in `item`, which is checked behind the loop
  // and is not part of the string.
  for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item)) {
    all += std::to_string(item.kind) + ":";
    // An unknown tag leaves the name empty, so "</zz>" reads "2::</zz>|". An entry of the table
    // such as "X-*" stands for a family: "<x-foo>" reads "1:X-*:<x-foo>|".
    if (item.tag != htUnknown) all += TagInfos[item.tag].name;
    all.append(":").append(item.text.view()).append("|");
  }
  EXPECT_EQ(item.kind, hikEnd);
  return all;
}

// The digits are the kinds: 0 text, 1 an opening tag, 2 a closing one. A "<" that begins no tag
// starts another text, so "x < y" gives "x " and "< y". A blank behind a blank is dropped even
// across a tag: "word <b> next" ends in "next", but "word<b> next" in " next".
TEST(HtmlLexer, CutsTextAndTags) {
  const struct {
    const char *html, *items;
  } cases[] = {
      {"a <b>c", "0::a |1:B:<b>|0::c|"},
      {"word <b> next", "0::word |1:B:<b>|0::next|"},
      {"word<b> next", "0::word|1:B:<b>|0:: next|"},
      {"a<br>  c", "0::a|1:BR:<br>|0::c|"},
      {"x < y <1 <<b>", "0::x |0::< y |0::<1 |0::<|1:B:<b>|"},
      {"x<a", "0::x|0::<a|"},
      {"</P ></zz>", "2:P:</P >|2::</zz>|"},
      {"<a href=\"x>y\">", "1:A:<a href=\"x>y\">|"},
      {"<a href=x>y>", "1:A:<a href=x>|0::y>|"},
      {"<p title='it's'>z", "1:P:<p title='it's'>|0::z|"},
      {"<div <b>x", "1:DIV:<div <b>|0::x|"},
      {"<div <zz>x", "1:DIV:<div <zz>|0::x|"},
      {"<div a=\"<br><i>\">x", "1:DIV:<div a=\"<br><i>\">|0::x|"},
      {"<a b=\"c>x<i d=\"e\">", "1:A:<a b=\"c>x<i d=\"e\">|"},  // a forgotten quote
      // Only a quote behind "=" opens a value.
      {"<a title= \"x>y\">", "1:A:<a title= \"x>y\">|"},
      {"<b \">x", "1:B:<b \">|0::x|"},
      {"<b a=\"1\" \" c=2>x", "1:B:<b a=\"1\" \" c=2>|0::x|"},
      {"<b a=b=\">x<b =\">y", "1:B:<b a=b=\">|0::x|1:B:<b =\">|0::y|"},
      {"<? a=\">x</ a=\">y", "1::<? a=\">|0::x|2::</ a=\">|0::y|"},
      {"</b =\">x</b a=\">\">y", "2:B:</b =\">|0::x|2:B:</b a=\">\">|0::y|"},
      {"<a\fb=1>x<b\xA0>y", "1:A:<a\fb=1>|0::x|1::<b\xA0>|0::y|"},
      // Elements without text begin in no other tag.
      {"<p a=\"<style>\">x</p></style>y", "1:P:<p a=\"<style>\">|0::x|2:P:</p>|2:STYLE:</style>|0::y|"},
      {"<b x<style>y</style>", "1:B:<b x<style>|0::y|2:STYLE:</style>|"},
      {"<b<i>x", "1::<b<i>|0::x|"},
      {"<b <", "1:B:<b <|"},
      {"<o:p><v:shape/><x-foo><cfoutput><Xx>",
       "1:O:*:<o:p>|1:O:*:<v:shape/>|1:X-*:<x-foo>|1:CF*:<cfoutput>|1::<Xx>|"},
      {"<?xml version='1.0'?>", "1::<?xml version='1.0'?>|"},
      {"<blockquote><h6>", "1:BLOCKQUOTE:<blockquote>|1:H6:<h6>|"},
      {"", ""},
      {" \n", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(items(c.html), c.items) << c.html;
}

// Here 3 is a comment, 4 a title, 5 a script and 6 a style. The last three are one item from the
// opening tag through the closing one, so "</b>" in a title is no item of its own. A longer name
// ends nothing: "</scriptx>" stays in the script. Text in an IFRAME gives no item, that in a
// TEXTAREA does.
TEST(HtmlLexer, CutsCommentsAndElements) {
  const struct {
    const char *html, *items;
  } cases[] = {
      {"<!--><!-- <b>--><!DOCTYPE html>x", "3::<!-->|3::<!-- <b>-->|3::<!DOCTYPE html>|0::x|"},
      {"<!-- no > end", "3::<!-- no > end|"},
      {"<! -- a > end", "3::<! -- a >|0::end|"},
      {"<!-- none", "3::<!-- none|"},
      {"<!-- a --!>x<!--!>-->y", "3::<!-- a --!>|0::x|3::<!--!>-->|0::y|"},
      {"<script>a<b</script>c", "5:SCRIPT:<script>a<b</script>|0::c|"},
      {"<script>x</scriptx></script >", "5:SCRIPT:<script>x</scriptx></script >|"},
      {"<script><!--<script></script>a--></script>b",
       "5:SCRIPT:<script><!--<script></script>a--></script>|0::b|"},
      {"<script><!--<script>--></script>a", "5:SCRIPT:<script><!--<script>--></script>|0::a|"},
      {"<title></b></TITLE>", "4:TITLE:<title></b></TITLE>|"},
      {"<style>a</style/>x<title></title\f a='>'>y",
       "6:STYLE:<style>a</style/>|0::x|4:TITLE:<title></title\f a='>'>|0::y|"},
      {"<style>p{}</b>", "6:STYLE:<style>p{}</b>|"},
      {"<scr\xEFpt>a", "1::<scr\xEFpt>|0::a|"},
      // Readers see this,
      {"<textarea><!--</textarea>a", "1:TEXTAREA:<textarea>|0::<!--|2:TEXTAREA:</textarea>|0::a|"},
      {"<xmp><b></xmp><xml>a</xml>", "1:XMP:<xmp>|0::<b>|2:XMP:</xmp>|1:XML:<xml>|0::a|2:XML:</xml>|"},
      {"<comment>a<noscript>b", "1:COMMENT:<comment>|0::a|1:NOSCRIPT:<noscript>|0::b|"},
      {"<plaintext></plaintext>", "1:PLAINTEXT:<plaintext>|0::</plaintext>|"},
      // but not that.
      {"<iframe src=x>a<!--</iframe>b", "1:IFRAME:<iframe src=x>|2:IFRAME:</iframe>|0::b|"},
      {"<noembed>a</noframes></noembed>b", "1:NOEMBED:<noembed>|2:NOEMBED:</noembed>|0::b|"},
      // In SVG tags begin anywhere.
      {"<svg><title>a</svg>b", "1::<svg>|1:TITLE:<title>|2::</svg>|0::b|"},
      {"<svg><style>a</style><p><title>b", "1::<svg>|6:STYLE:<style>a</style>|1:P:<p>|4:TITLE:<title>b|"},
      {"<math><![CDATA[ > ]]></math><![CDATA[ > a",
       "1::<math>|3::<![CDATA[ > ]]>|2::</math>|3::<![CDATA[ >|0::a|"},
  };
  for (const auto& c : cases) EXPECT_EQ(items(c.html), c.items) << c.html;
}

// One item is passed through the calls, so the last check also shows that the flag of P does not
// linger when B is read.
TEST(HtmlLexer, NotesLineBreaks) {
  HtmlCursor cursor(toBlock("x<p><b>"));
  THITEM item;
  GetFirstHtmlItem(cursor, item);
  EXPECT_EQ(item.flags, hifAllowLeadingSpace);
  GetNextHtmlItem(cursor, item);
  EXPECT_EQ(item.flags, hifNewLine);
  GetNextHtmlItem(cursor, item);
  EXPECT_EQ(item.flags, 0u);
}

TEST(HtmlLexer, Counts) {
  const TBLOCK html = toBlock("<b>1<i>2</b><b>");
  THITEM pattern;
  // A pattern as constructed matches any kind and tag. The six are "<b>", "1", "<i>", "2", "</b>"
  // and "<b>"; the end item is not counted.
  EXPECT_EQ(HtmlItemCount(html, pattern), 6u);
  pattern.kind = hikOpen;
  EXPECT_EQ(HtmlItemCount(html, pattern), 3u);
  pattern.tag = FindHtmlTag(toBlock("b"));
  EXPECT_EQ(HtmlItemCount(html, pattern), 2u);
  // The tag of the pattern is still B, yet both texts count: it does not matter for texts.
  pattern.kind = hikText;
  EXPECT_EQ(HtmlItemCount(html, pattern), 2u);
}

// Each makes a plain reader look through the rest of the text again and again.
TEST(HtmlLexer, ReadsHostileTextInLinearTime) {
  constexpr size_t size = 1 << 20;
  for (const std::string& text :
       {repeated("<!-- >", size), repeated("<xml>", size) + "</",
        repeated("<xml>", size / 2) + "</" + repeated("x", size / 2), repeated("<xml></xml ", size),
        "<a " + repeated("<", size), "<a " + repeated("<zz", size), repeated("<b", size) + ":",
        "<a " + repeated("<b ='", size), "<style>" + repeated("</style", size), repeated("<a \"", size),
        "<svg>" + repeated("<title>", size), "<a b='" + repeated("<b>", size) + "'",
        repeated("<a b='<br c=\"", size)}) {
    size_t length = 0;
    EXPECT_LT(secondsFor([&] {
                HtmlCursor cursor(toBlock(text));
                THITEM item;
                for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item))
                  length += item.text.len;
              }),
              4)
        << text.substr(0, 20);
    // Guards against a reader that is quick because it stops early: the items must add up to at
    // least half of `size`.
    EXPECT_GE(length, size / 2) << text.substr(0, 20);
  }
}

std::string decodeText(std::string text, bool keepLines = false, const char* charsetName = "") {
  TCharset charset;
  charset.setName(toBlock(charsetName));
  THITEM item;
  item.text = toBlock(text);
  DecodeText(writable(text), item, charset, keepLines);
  // A text of blanks and line ends must be flagged as white, while an empty one gets no flags at
  // all.
  const bool white =
      item.text.view().find_first_not_of(" \r\n") == std::string_view::npos && !item.text.empty();
  EXPECT_EQ(item.flags, white ? hifWhite | hifWhiteSpace : 0u);
  return std::string(item.text.view());
}

TEST(HtmlDecoding, DecodesText) {
  // A no-break space counts as a blank, so the three blanks of "a &nbsp; b" become one; with lines
  // kept they stay three.
  EXPECT_EQ(decodeText("a &nbsp; b"), "a b");
  EXPECT_EQ(decodeText("a &nbsp; b", true), "a   b");
  EXPECT_EQ(decodeText("  1\t\r\n2 "), " 1 2 ");
  EXPECT_EQ(decodeText(" 1\t\r\n2", true), " 1 \r\n2");
  EXPECT_EQ(decodeText("&lt;b&gt;&#1;\x01\x7F&nosuch; &eacute;"), "<b>&nosuch; \xE9");
  EXPECT_EQ(decodeText(" &nbsp;"), " ");
  // The suffix `s` gives the string its length, so that the zero byte and what follows it belong
  // to the text.
  EXPECT_EQ(decodeText("V&shy;i\xAD&#8203;ag&zwnj;\0r&#xFEFF;a"s), "Viagra");
  EXPECT_EQ(decodeText(""), "");
  EXPECT_EQ(decodeText("x\xA0y"), "x y");
  // The second byte of a letter is no blank.
  EXPECT_EQ(decodeText("\xC3\xA0 &agrave;\xC3\xA9", false, "utf-8"), "\xE0 \xE0\xE9");
}

std::string decodeTag(std::string text) {
  TCharset charset;
  HtmlCursor cursor(toBlock(text));
  THITEM item;
  GetFirstHtmlItem(cursor, item);
  DecodeTag(writable(text), item, charset, false);
  return std::string(item.text.view());
}

TEST(HtmlDecoding, DecodesQuotedValues) {
  // Values without quotes stay as they are. In double quotes "&quot;" is kept, since decoded it
  // would end the value; a style is the exception.
  EXPECT_EQ(decodeTag("<a title=\"x &quot;y&quot;\"  href='a&amp;b' id=&amp; style=\"a:&quot;;\">"),
            "<a title=\"x &quot;y&quot;\"  href='a&b' id=&amp; style=\"a:\";\">");
  EXPECT_EQ(decodeTag("<a href=a&amp;b>"), "<a href=a&amp;b>");
  // What nobody sees makes another name or style.
  EXPECT_EQ(decodeTag("<p title='V\0i' class='V\0i' style='di&shy;v'>"s),
            "<p title='Vi' class='V\0i' style='di\0v'>"s);
  // A backslash does not shield a quote: the value of b ends there, and the "&amp;" behind it is
  // outside of a value. The value of d lacks its closing quote and is decoded all the same.
  EXPECT_EQ(decodeTag("<a b='1 \\'&amp;' c=\"&lt;\" d='&amp;"), "<a b='1 \\'&amp;' c=\"<\" d='&");
}

TEST(HtmlDecoding, CleansABlock) {
  std::string text = "\n a\x01 \t\xA0 b&amp;c ";
  EXPECT_EQ(DecodeBlockEntities(writable(text)).view(), "a b&c ");
  // Of 16 bytes 6 are left; the string keeps its size, and the 10 behind them are overwritten with
  // blanks.
  EXPECT_EQ(text, "a b&c " + std::string(10, ' '));
  EXPECT_TRUE(DecodeBlockEntities({}).empty());
}

}  // namespace
