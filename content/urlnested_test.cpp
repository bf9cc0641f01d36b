#include <gmock/gmock.h>

#include "content/url.h"
#include "dictionary/testdictionary.h"

namespace {

using testing::ElementsAre;

using Search = int32_t(TBLOCK&, STR&, const HSTUFF*);

// The URLs found one after the other, each with its place.
std::vector<std::string> nestedIn(Search search, std::string_view url) {
  static const auto dictionary = testDictionary("[$Tld]\ncom\npng\n[$FileExt]\npng\n");
  const TBLOCK all = toBlock(url);
  std::vector<std::string> urls;
  STR nested;
  TBLOCK rest = all;
  for (;;) {
    const auto skipped = static_cast<int32_t>(rest.ptr - all.ptr);
    const int32_t at = search(rest, nested, dictionary.get());
    if (at < 0) return urls;
    urls.push_back(std::to_string(skipped + at) + " " + nested);
  }
}

TEST(NestedUrl, IsFoundInPathsAndParameters) {
  const std::string junk(3000, 'x');
  const struct {
    std::string url, nested;
  } cases[] = {
      {"http://CD.com/redirect?url=http%3A%2F%2Fwww.AB.com%2Fx", "27 http://www.AB.com/x"},
      {"http://CD.com/go/www.AB.com/page", "17 www.AB.com"},
      {"http://CD.com/?u=AB.com", "17 AB.com"},
      {"http://CD.com/?to=L@x&u=AB.com&v=1", "24 AB.com"},
      {"http://CD.com/x%2FAB.com", "18 AB.com"},
      {"http://CD.com/AB.png/next", "14 AB.png"},
      {"http://CD.com/?u=//AB.com/x", "17 //AB.com/x"},
      {"http://CD.com/?u==AB.com", "17 =AB.com"},
      {"http://CD.com/?u=AB.com/" + junk, "17 AB.com/" + junk},
      {"http://CD.com/?u=" + std::string(63, 'a') + ".com/" + junk,
       "17 " + std::string(63, 'a') + ".com/" + junk},
      {"http://CD.com/?u=%77%77%77%2E%41%42%43%44%45%46%47%48%49%4A%4B%4C%4D%4E%4F%50%51%52%2E%63%6F%6D/x",
       "17 www.ABCDEFGHIJKLMNOPQR.com/x"},
      {"http://CD.com/?u=http%3A%2F%2FAB%E3%80%82com", "17 http://AB.com"},  // a Chinese dot
  };
  for (const auto& c : cases)
    EXPECT_THAT(nestedIn(TBLOCKURL::GetSubUrl, c.url), ElementsAre(c.nested)) << c.url;
  EXPECT_THAT(nestedIn(TBLOCKURL::GetSubUrl, "http://CD.com/AB.com/EF.com/x"),
              ElementsAre("14 AB.com", "21 EF.com"));
  for (const std::string url :
       {"", "http://CD.com", "http://CD.com/?u=A.com", "http://CD.com/?u=L@AB.com", "http://CD.com/AB.png",
        "http://CD.com/AB.png?size=2", "http://CD.com/?u=ftp://AB.com", "http://CD.com/?u=-AB.com"})
    EXPECT_THAT(nestedIn(TBLOCKURL::GetSubUrl, url), ElementsAre()) << url;
}

TEST(NestedUrl, IsFoundInBase64) {
  EXPECT_THAT(nestedIn(TBLOCKURL::GetSubBase64Url, "http://CD.com/x/aHR0cDovL0FCLmNvbQ==/QUIuY29tL3g"),
              ElementsAre("16 http://AB.com", "37 AB.com/x"));
  // Eight characters; a blank in the decoded text.
  for (const char* url : {"http://CD.com/QUIuY29t", "http://CD.com/QUIuY29tIHg"})
    EXPECT_THAT(nestedIn(TBLOCKURL::GetSubBase64Url, url), ElementsAre()) << url;
}

}  // namespace
