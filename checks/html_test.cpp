/*
 * Feeds small HTML texts to checkHtml, checkHtmlContext and checkJavascript and compares the
 * causes they leave. causesInHtml puts the header in front that makes the text HTML, and causesOf
 * runs the check on it. Where a state can't come from the text alone, such as a cut message or a
 * given style value, the test reads the message first and sets the field before the check.
 */
#include "checks/testcheck.h"

namespace {

template <class Check>
std::string causesInHtml(Check check, const std::string& html, const char* dictionary = "") {
  return causesOf(check, "Content-Type: text/html\r\n\r\n" + html, dictionary);
}

std::string badTags(int n) {
  std::string html = "<html><body>Hello";
  // Gives each tag another name, "<xaq>", "<xbq>" and so on; the names stay within letters up to n
  // = 26.
  for (int i = 0; i < n; ++i) html += "<x" + std::string(1, static_cast<char>('a' + i)) + "q>";
  return html + "</body></html>";
}

TEST(Html, TagsThatNoProgramWrites) {
  // 19 and 20 stand on both sides of the limit.
  EXPECT_EQ(causesInHtml(checkHtml, badTags(19)), "");
  EXPECT_EQ(causesInHtml(checkHtml, badTags(20)), "Many bad html tags (100)");
  // Neither html nor body tags appear here, which counts as even.
  EXPECT_EQ(causesInHtml(checkHtml, "<b>Hello</b>"), "");
  const char* open = "<html><body>Hello</body>";
  EXPECT_EQ(causesInHtml(checkHtml, open), "incorrect <html> tag (20)");
  EXPECT_EQ(causesInHtml(checkHtml, "<html>Hello</body></html>"), "incorrect <body> tag (20)");

  TestMessage cut;
  cut.read(std::string("Content-Type: text/html\r\n\r\n") + open);
  // Set after reading and before the check: the same text that cost 20 points above must now cost
  // nothing.
  cut.input.messageCut = true;
  checkHtml(cut, cut.evidence);
  EXPECT_EQ(cut.causes(), "");
}

TEST(Html, CommentsAreMatchedAndSearchedForRandomWords) {
  // "&" makes a line score for each match, so two comments give 2 x 30 = 60. The line without it
  // scores 20 once, although "xy" and "xz" both fit.
  const char* dictionary = "[#HtmlComments]\n<&30>*random*\n<20>x*\n";
  EXPECT_EQ(
      causesInHtml(checkHtml, "<html><body>a<!--a random b--><!--random--><!--xy--><!--xz--></body></html>",
                   dictionary),
      "*random*2x (60);x* (20)");
  // Nine words, which are too few to count. "carpet" makes ten, and these give the full 100 points
  // at once.
  const std::string words = "river stone window garden table pencil yellow house bridge";
  EXPECT_EQ(causesInHtml(checkHtml, "<html><body>a<!--" + words + " carpet--></body></html>"),
            "Antibayes Comment (100)");
  EXPECT_EQ(causesInHtml(checkHtml, "<html><body>a<!--" + words + "--></body></html>"), "");
}

TEST(Html, WhatItHidesAndHowItUnsubscribes) {
  const std::string hidden = "<body>Hello<font color=white>one two three</font>";
  // White text on a page without a background colour is hidden; three words make 30 points. The
  // rule in the next case holds and so cancels them.
  EXPECT_EQ(causesInHtml(checkHtmlContext, hidden), "$Invisible words (30)");
  EXPECT_EQ(causesInHtml(checkHtmlContext, hidden, "[^NoInvisibleWords]\nfew: 4>Invisible=[a-z]\n"), "");
  EXPECT_EQ(causesOf(checkHtmlContext, "Subject: x\r\n\r\nHello"), "");
  // A page has the same once more for phones, and a line of it for inboxes, which cut it off.
  const std::string letter = "Our garden is open on Sunday and there will be cake";
  const auto withHidden = [&](const std::string& text) {
    return causesInHtml(checkHtmlContext, "<body><p>" + letter + "<p style='display:none'>" + text);
  };
  // Hidden text that repeats the visible one is free, even when it breaks off inside a word.
  EXPECT_EQ(withHidden(letter), "");
  EXPECT_EQ(withHidden("Our garden is open on Sun"), "");
  // Four new words would make 40 points. The 50 show that the repeated words count too once
  // something new is hidden with them.
  EXPECT_EQ(withHidden(letter + " tea biscuits music dancing"), "$Invisible words (50)");

  const struct {
    const char *image, *causes;
  } cases[] = {
      {"http://a.com/logo.gif", ""},
      {"http://a.com/RE.GIF", "Unsubscribe image (50)"},
      {"http://a.com/re.gif?x", ""},
      {"http://a.com/remove.me/nothanks.gif", "Unsubscribe image (50);Unsubscribe image (50)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesInHtml(checkHtmlContext,
                           "<a href=http://a.com/x><img src=" + std::string(c.image) + "></a><p>Hello"),
              c.causes);

  // Tests the last value that is free, the first that costs and the upper limit.
  for (const auto& [value, causes] :
       {std::pair(10, ""), {11, "Style anomaly (11)"}, {500, "Style anomaly (200)"}}) {
    TestMessage message;
    message.read("Content-Type: text/html\r\n\r\n<b>Hello");
    message.htmlContext.styleValue = value;
    checkHtmlContext(message, message.evidence);
    EXPECT_EQ(message.causes(), causes);
  }
}

TEST(Html, EncodedScript) {
  EXPECT_EQ(causesInHtml(checkJavascript, "a<script language=JScript.Encode>#@~^</script>"),
            "Encoded javascript (50)");
  EXPECT_EQ(causesInHtml(checkJavascript, "a<script language=javascript>f()</script>"), "");
}

}  // namespace
