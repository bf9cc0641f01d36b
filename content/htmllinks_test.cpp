/*
 * Parses small pages and checks which links come out, with their labels, order and neighbouring
 * words. links() gives a link as "address|label|label", with ">" before an address that was found
 * inside another. parse() fills `context`, whose lists the later tests read directly.
 */
#include "content/testhtml.h"

namespace {

using testing::ElementsAre;

using HtmlLinks = HtmlTest;

// Equal addresses become one link that gathers the labels, even if the case of the host differs,
// as in the first row with "one" and "two". "HttpTxtWithoutHref" labels an address written outside
// of an anchor, "HttpTxtDiffFromHref" one that differs from the anchor around it, and
// "HttpTxtHide" one that tags had cut.
TEST_F(HtmlLinks, OfTagsAndText) {
  const struct {
    const char* html;
    std::vector<std::string> links;
  } cases[] = {
      {"<a href='http://AB.com/x'> one </a><a HREF=http://ab.com/x>two", {"http://AB.com/x|one|two"}},
      {"<a href=x><a>y</a>", {"x|y"}},
      {"<a href=x>1<a href=y>2</a>3", {"x|1", "y|2"}},
      {"<a href='#top'>x</a><a href=''>y</a>", {}},
      {"<area href=a><form action=b><iframe src=c></iframe><embed src=d>", {"a", "b", "c", "d"}},
      {"<form><button formaction=a>x</button><input formaction=b>", {"a", "b"}},
      {"<a href='http://CD.com/?u=http%3A%2F%2FAB.com'>",
       {"http://CD.com/?u=http://AB.com", ">http://AB.com|HttpInUrl"}},
      {"<a title=' href=http://AB.com ' href='http://CD.com'>", {"http://CD.com"}},
      {"<a/href='http://CD.com'>", {"http://CD.com"}},
      {"<a title='<b>x</b>' href=http://CD.com>y</a>", {"http://CD.com|y"}},
      {"<a href='http://C\nD&#10;.\tcom\r\n/x'>", {"http://CD.com/x"}},
      // Addresses in the text.
      {"see http://AB.com/x.", {"http://AB.com/x|HttpTxtWithoutHref"}},
      {"<a href='http://AB.com/x'>http://AB.com</a>", {"http://AB.com/x|http://AB.com"}},
      {"<a href='http://CD.com'>AB.com/x</a>", {"AB.com/x|HttpTxtDiffFromHref", "http://CD.com|AB.com/x"}},
      {"http://<b>AB</b>.com/x", {"http://AB.com/x|HttpTxtHide"}},
      {"http://AB<b>CD.com/x</b>", {"http://ABCD.com/x|HttpTxtHide"}},
      {"<a href=http://ABCD.com/xy></a>http://AB<b>CD.com/x</b>",
       {"http://ABCD.com/xy", "CD.com/x|HttpTxtWithoutHref"}},
      // The repair of the second address moves the bytes of the link that was taken from its end.
      {"http://AB.com www.<b> CD.com/x", {"http://AB.com|HttpTxtWithoutHref", "www.CD.com/x|HttpTxtHide"}},
  };
  for (const auto& c : cases) {
    parse(c.html);
    EXPECT_EQ(links(), c.links) << c.html;
  }
}

TEST_F(HtmlLinks, AreResolvedAgainstTheFirstAbsoluteBase) {
  const struct {
    const char *base, *url, *resolved;
  } cases[] = {
      {"http://h/d/p.html#x", "i.png", "http://h/d/i.png"},
      {"http://h/d/p.html", "/i.png", "http://h/i.png"},
      {"http://h/d/p.html", "//i.png", "http://i.png"},
      {"http://h/d/p.html", "\\/i.png", "http://i.png"},
      {"http://h/d/p.html", "\\i.png", "http://h/i.png"},
      {"http://h/d/p.html", "http:i.png", "http://h/d/i.png"},
      {"http://h/d/p.html", "#t", "http://h/d/p.html/#t"},
      {"http://h/d/p.html", "https://i", "https://i"},
      {"http://h", "i", "http://h/i"},
      {"http://h:8080/d/", "/i", "http://h:8080/i"},
      {"tel:1", "i", "/i"},
      {"relative", "i", "i"},
  };
  for (const auto& c : cases) {
    // The anchor stands before both BASE elements, so the link comes out absolute only if BASE is
    // read ahead of the other items. The second BASE must have no effect unless the first one is
    // relative.
    parse(std::string("<a href='").append(c.url).append("'></a><base href='") + c.base +
          "'><base href=http://late/>");
    if (!strcmp(c.base, "relative")) {
      EXPECT_THAT(links(), ElementsAre("http://late/i"));
    } else {
      EXPECT_THAT(links(), ElementsAre(c.resolved)) << c.base;
    }
  }
}

TEST_F(HtmlLinks, WordsOfAnchors) {
  const struct {
    const char* text;
    std::vector<std::string> words;
    uint32_t exclamations;
  } cases[] = {
      {"Click here!!", {"Click", "here"}, 2},
      {"F R E E offer", {"FREE", "offer"}, 0},
      {"a 1 b", {"ab"}, 0},
      {"HTTP://a!", {}, 0},
      {"see www.b!", {}, 0},
      {"x!@b.com", {}, 0},
  };
  for (const auto& c : cases) {
    parse(std::string("<a href=x>") + c.text);
    EXPECT_EQ(texts(context.orphanTexts), c.words) << c.text;
    EXPECT_EQ(context.linkExclamationCount, c.exclamations) << c.text;
  }
  // Single letters fit in a store of 100 for the whole body.
  std::string letters;
  // The first 60 letters leave room for 40, so the 60 of the second anchor are left out and just
  // its "word" is kept; "a b" of the third fits again.
  for (int i = 0; i < 60; ++i) letters += "x ";
  parse("<a href=x>" + letters + "</a><a href=y>" + letters + "word</a><a href=z>a b");
  EXPECT_THAT(texts(context.orphanTexts), ElementsAre(std::string(60, 'x'), "word", "ab"));
}

TEST_F(HtmlLinks, RememberTheTextBeforeThem) {
  parse("one<a href=x>a</a>two<a href=y>b</a>To unsubscribe <a href=z>click</a>");
  EXPECT_EQ(context.links.get(0)->before.view(), "one");
  EXPECT_EQ(context.links.get(1)->before.view(), "two");
  STRVECT urls;
  TBLOCKVECT words;
  context.unsubs.find(dictionary, urls, words);
  // The words before the link and those of the anchor are searched as one run, which gives "click"
  // along with "unsubscribe".
  EXPECT_THAT(texts(words), ElementsAre("unsubscribe click"));
  EXPECT_THAT(urls, ElementsAre("z"));
}

}  // namespace
