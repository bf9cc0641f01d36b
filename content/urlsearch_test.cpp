/*
 * Runs FindUrl over short texts with a small dictionary and compares the URLs it yields, in their
 * order, with those expected. A helper calls it on the same shrinking block until the answer is
 * empty, and hands back the rewritten text on request. One table holds texts with a URL, another
 * texts that must yield none, and the last test looks at what becomes of the text itself.
 */
#include <gmock/gmock.h>

#include "content/url.h"
#include "dictionary/testdictionary.h"

namespace {

using testing::ElementsAre;

// FindUrl closes gaps in the text it is given, so it works on a copy, and the finds are kept as
// strings of their own. The dictionary is built on the first call and shared by later ones; com is
// the one ending under $Tld2.
std::vector<std::string> urlsIn(std::string_view given, std::string* rewritten = nullptr) {
  static const auto dictionary = testDictionary("[$Tld]\ncom\nnet\nim\nuk\nco.uk\n[$Tld2]\ncom\n");
  std::string text(given);
  std::vector<std::string> urls;
  WBLOCK rest = writable(text);
  for (WBLOCK url; !(url = TBLOCKURL::FindUrl(rest, dictionary.get())).empty();)
    urls.emplace_back(url.view());
  // An empty answer must mean that the text is used up, not that the search stopped halfway.
  EXPECT_TRUE(rest.empty());
  if (rewritten) *rewritten = text;
  return urls;
}

TEST(FindUrl, FindsUrlsInText) {
  const struct {
    const char *text, *url;
  } cases[] = {
      {"see http://AB.com/x, then", "http://AB.com/x"},
      {"see WWW.AB.com.", "WWW.AB.com"},
      {"at http://192.0.2.1/", "http://192.0.2.1/"},
      {"at http://0xC0.0.513/x", "http://0xC0.0.513/x"},
      {"at http://u:p@AB.com:80?x", "http://u:p@AB.com:80?x"},
      {"see <http://AB.com/x y> now", "http://AB.com/x y"},
      {"visit www . AB . c o m today", "www.AB.com"},
      {"http:// AB . com", "http://AB.com"},
      {"go to AB.com", "AB.com"},
      {"go to net.com", "net.com"},
      {"go to CD.AB.net, now", "CD.AB.net"},
      {"go to AB.net/page; now", "AB.net/page"},
      {"go to AB.co.uk/", "AB.co.uk/"},
      {"go to ...AB.com (/a)", "AB.com/a"},
      {"go to \xC9t\xE9.com", "\xC9t\xE9.com"},
      {"go to AB.com? Yes", "AB.com"},
      {"go to AB. com", "AB.com"},
      {"go to AB.\r\ncom", "AB.com"},
      {"go to Ab . Com", "Ab.Com"},
      {"go to AB. COM", "AB.COM"},
      {"go to www. Ab. Com", "www.Ab.Com"},
      {"go to AB.com. Net is better", "AB.com"},
      {"go to AB.com. I'm there", "AB.com"},
      {"see http://www%2eAB%2Ecom/x", "http://www%2eAB%2Ecom/x"},
      {"http://AB.com/x!%IMG%! a", "http://AB.com/x"},
      {"http://AB.com!%CID%!", "http://AB.com"},
      {"AB.com/x!%IMG%!", "AB.com/x"},
  };
  for (const auto& c : cases) EXPECT_THAT(urlsIn(c.text), ElementsAre(c.url)) << c.text;
}

TEST(FindUrl, PassesOverOtherText) {
  // Many are near misses of the finds above: "AB.net" fails where "AB.net/page" and "CD.AB.net"
  // pass.
  for (const char* text : {"",
                           "nothing",
                           "L@AB.com",
                           "AB.com@CD.zz",
                           "go to A.com",
                           "go to AB.net",
                           "1.5.AB.com",
                           "go to -AB.com",
                           "version 1.5 or 2.0",
                           "http://",
                           "http://localhost/",
                           "http://AB.zz/",
                           "http:\\\\AB.zz",
                           "www.",
                           "<http",
                           "AB..com",
                           ".com",
                           "com. net",
                           "will work. Net? So",
                           "right. Net/so",
                           "seu contacto.\r\nCom os melhores cumprimentos",
                           "SEU CONTACTO.\r\nCOM OS MELHORES CUMPRIMENTOS",
                           "Bis bald.\r\nCom\xFCn",  // accented letters are no gaps
                           "Danke. C\xF6om",
                           "bald. \xC9 com",
                           "AB.com\xE9",
                           "http://AB%2ezz/"})
    EXPECT_THAT(urlsIn(text), ElementsAre()) << text;
}

TEST(FindUrl, GoesOnBehindWhatItFound) {
  std::string text;
  EXPECT_THAT(urlsIn("www . AB . c o m!http://CD.com,EF.com", &text),
              ElementsAre("www.AB.com", "http://CD.com,EF.com"));
  // The 16 bytes of the spaced name become 10 and six blanks, so what follows keeps its place.
  EXPECT_EQ(text, "www.AB.com      !http://CD.com,EF.com");
}

}  // namespace
