/*
 * Parses small pages that have a style sheet and checks what is left of their text. Hiding serves
 * as the probe: a sheet says display:none, and the missing text tells whether its selector, its
 * strength or its media condition held. The fixture's helper puts the sheet before the body and
 * returns the remaining text, while the tests for images and for the sheet's own text read the
 * context after the parse. The last test sets a time limit for pages and sheets that would be slow
 * if they were matched pair by pair.
 */
#include "content/stylesheet.h"

#include "content/testhtml.h"

namespace {

class StyleSheet : public HtmlTest {
 protected:
  // What is left of a body when a sheet hides some of it.
  std::string shown(const std::string& sheet, const std::string& body, const std::string& attributes = "") {
    // The attributes follow the tag name directly, so they must bring their own leading blank, as
    // in " media=print".
    return parse("<style" + attributes + ">" + sheet + "</style>" + body);
  }
};

TEST_F(StyleSheet, SelectsElements) {
  // The digit in each element tells which ones a selector hid: "div > i p" takes only 2 and leaves
  // "1345". Letter case matters by kind: ".c" also hides 5, whose class is "C", and "#x" finds
  // id=X, but "[class=c]" hides 1 alone.
  const std::string body =
      "<div class=\"a b\" id=X><p class=c>1</p><i><p>2</p></i></div><p class=b>3</p><zz>4</zz><b "
      "class=C>5</b>";
  // An unreadable part spoils its whole list, so "p, %" hides nothing. A part that is merely never
  // met doesn't: "p, p:hover" still hides the paragraphs.
  const struct {
    const char *selector, *shown;
  } cases[] = {
      {"p", "45"},
      {"ZZ", "1235"},
      {".c", "2 3 4"},
      {".a", "345"},
      {".a.b", "345"},
      {".a.c", "12345"},
      {"p.b", "1245"},
      {"div.b, zz", "35"},
      {"#x", "345"},
      {"div p", "345"},
      {"div>p", "2345"},
      {"div > i p", "1345"},
      {"i > .c", "12345"},
      {"html body .a p", "345"},
      {"html[x] p", "12345"},
      {"b, .\\63 ", "234"},
      {"body > p", "1245"},
      {"* p", "45"},
      {"*", ""},
      {"p:link", "12345"},
      {"p, b:link", "45"},
      {"p:hover", "12345"},
      {"p::before", "12345"},
      {"p[x]", "12345"},
      {"p[class]", "245"},
      {"[class=c]", "2345"},
      {"[class~='b'] p", "345"},
      {"[class^=a] .c[class$=c]", "2345"},
      {"p, p:hover", "45"},
      {"p, %", "12345"},
      {"p,", "12345"},
      {"; p", "12345"},
      {"} p", "12345"},
      {"&#112;", "12345"},
  };
  for (const auto& c : cases) {
    std::string text = shown(std::string(c.selector) + "{display:none}", body);
    // Paragraphs leave line breaks in the text, which say nothing about the selector.
    std::erase_if(text, [](char ch) { return ch == '\r' || ch == '\n'; });
    std::string expected = c.shown;
    // Blanks in the table don't count: "2 3 4" is compared as "234".
    std::erase(expected, ' ');
    EXPECT_EQ(text, expected) << c.selector;
  }
}

TEST_F(StyleSheet, LetsTheStrongestRuleCount) {
  // Between equal selectors the later rule wins, a class beats a later tag name, and an id beats a
  // tag name with a class. The style attribute beats plain rules and loses to !important, unless
  // it says that itself.
  const struct {
    const char *sheet, *style;
    bool isShown;
  } cases[] = {
      {"p{display:none}p{display:block}", "", true},
      {".c{display:none}p{display:block}", "", false},
      {"#i{display:block}p.c{display:none}", "", true},
      {"p{display:none!important}.c{display:block}", "", false},
      {".c{display:none}", "display:block", true},
      {".c{display:none!important}", "display:block", false},
      {".c{display:none!important}", "display:block!important", true},
      {".c{display:none}.d{display:block}", "", true},
      {".d{display:block}.c{display:none}", "", false},
  };
  // The paragraph has both classes and the id, so all selectors in the table match it and strength
  // or order alone decides.
  for (const auto& c : cases) {
    const std::string body = std::string("<p class='c d' id=i style='") + c.style + "'>x</p>";
    EXPECT_EQ(shown(c.sheet, body).find('x') != std::string::npos, c.isShown) << c.sheet << c.style;
  }
}

TEST_F(StyleSheet, KnowsWhichRulesAreForAScreen) {
  // Taken together, the width cases expect a screen wider than 600 and at most 3000 pixels. Broken
  // conditions, as in "screen and", drop their block, while a missing last brace still leaves its
  // rule in force.
  const struct {
    const char* sheet;
    bool hides;
    const char* attributes = "";
  } cases[] = {
      {"p{display:none}", false, " media=print"},
      {"p{display:none}", true, " media='print, screen'"},
      {"p{display:none}", false, " type=text/plain"},
      {"@media print{b{}p{display:none}}", false},
      {"@media screen{b{}p{display:none}}", true},
      {"@media screen{b{}}p{display:none}", true},
      {"@media only screen and (max-width:600px){p{display:none}}", false},
      {"@media (min-width:1em) and (max-width:3000px){p{display:none}}", true},
      {"@media not print{p{display:none}}", true},
      {"@media not all{p{display:none}}", false},
      {"@media (prefers-color-scheme:dark){p{display:none}}", false},
      {"@media (-webkit-min-device-pixel-ratio:0){p{display:none}}", true},
      {"@supports (display:grid){p{display:none}}", true},
      {"@keyframes x{p{display:none}}", false},
      {"@media a)b(c{p{display:none}}", false},
      {"@media screen and{p{display:none}}", false},
      {"b{x:'}'} p{display:none", true},
      {"p{display:none}", false, " type=' text/css'"},
      {"@import 'x'; p{display:none}", true},
      {"@font-face{font-family:x} p{display:none}", true},
      {"/* { a.css */ p/* } */{display:none}", true},
      {"<!-- b{} --> p{display:none}", true},
  };
  for (const auto& c : cases)
    EXPECT_EQ(shown(c.sheet, "<p>x", c.attributes).find('x') == std::string::npos, c.hides) << c.sheet;
  EXPECT_EQ(parse("<p>x</p>y<style>p{display:none}"), "y");  // a sheet also counts for what stands before it
}

TEST_F(StyleSheet, CollectsBackgroundImages) {
  // The body is empty, so the image is counted from the sheet itself, without an element that uses
  // it.
  shown(
      "b{background:url(//www.a.example/x.gif)} p{background:url(img/x.gif)} i{background:url(//cdn/x.gif)}",
      "");
  EXPECT_EQ(context.imageCount, 1u);
  EXPECT_EQ(context.images.count(), 1u);
}

TEST_F(StyleSheet, MeasuresHiddenWords) {
  // The kept text has a blank after each rule and lacks imports, comments, empty rules and blocks
  // for other media. Three words outside of rules, "hidden words here", give the value 3.
  const struct {
    const char *sheet, *text;
    int32_t value;
  } cases[] = {
      {"p{color:#ffffff;font-size:0}", "p{color:#ffffff;font-size:0} ", -6},
      {"@import url(a.css); p{color:red}", "", 0},
      {"/* {} */ p{} hidden words here", "", 3},
      {"@media print{b{color:#1}p{color:#2}} p{color:#000003} @media tv{a{}i{color:#4}", "p{color:#000003} ",
       -17},
  };
  for (const auto& c : cases) {
    shown(c.sheet, "");
    EXPECT_EQ(context.styleValue, c.value) << c.sheet;
    EXPECT_EQ(context.styleText, c.text) << c.sheet;
  }
  // A rule this long is left out of the kept text as a whole, but the one after it is still kept.
  shown("i{color:red;" + std::string(1100, 'x') + "} b{color:red}", "");
  EXPECT_EQ(context.styleText, "b{color:red} ");
}

// Each took minutes if a tag looked at all rules.
TEST_F(StyleSheet, StaysFastWithManyRules) {
  // Counts from 0, so 40,000 rules of ".c" end with ".c39999".
  const auto numbered = [](const char* before, const char* after, int count) {
    std::string text;
    for (int i = 0; i < count; ++i) text += before + std::to_string(i) + after;
    return text;
  };
  const auto many = [](std::string_view piece) { return repeated(piece, 300'000); };
  const auto expectSoon = [&](const std::string& sheet, const std::string& page) {
    // The strings are built before the clock starts. The message shows 100 characters of a sheet,
    // since whole ones would flood the output.
    EXPECT_LT(secondsFor([&] { shown(sheet, page); }), 2) << sheet.substr(0, 100);
  };
  expectSoon(numbered(".c", "{color:red}", 40'000), repeated("<b class=c19999>", 670'000));
  // All these rules end in the same class, so looking them up by the last name alone doesn't
  // narrow them down; the outer ids have to.
  expectSoon(numbered("#i", " .c{color:red}", 40'000), repeated("<b class=c>", 330'000));
  expectSoon(numbered(".c", " i{color:red}", 40'000),
             "<b class='" + numbered("d", " ", 100'000) + "'>" + repeated("<i></i>", 330'000));
  expectSoon(many("@media screen{") + "}", "");
  expectSoon(repeated(".x", 170'000) + "{color:red}" + repeated(".x.y{color:red}", 70'000),
             many("<b class='" + repeated("x ", 50'000) + "'>"));
  expectSoon(many("a ") + "{color:red}", many("<a>"));
  expectSoon(many("a a a a a,") + "a{color:red}", many("<a>"));
  expectSoon("p" + many("[x]") + "{color:red}", many("<p x>"));
  expectSoon("[x] i{color:red}", "<b " + many("a ") + ">" + many("<i></i>"));
  // Pattern and value agree up to the final b, so a search that starts anew at each letter would
  // cost the product of both lengths.
  expectSoon("[x*=" + many("a") + "b]{color:red}",
             repeated("<p x=" + repeated("a", 670'000) + ">", 2'670'000));
  expectSoon("[x~=" + many("a") + "b]{color:red}", "<p x=" + repeated("a", 670'000) + ">");
  expectSoon("#" + many("a") + " i{color:red}", "<b id=" + many("a") + ">" + many("<i></i>"));
}

}  // namespace
