/*
 * Tests the judging of hosts on parsed URLs and the counting of URLs that hide another address,
 * alone, together and at great length.
 */
#include "shapes/urlheuristics.h"

#include <gtest/gtest.h>

#include <string>

#include "dictionary/testdictionary.h"

namespace {

TEST(CheckRandomUrl, JudgesLabelsInFrontOfDomain) {
  // The only top-level domains the parser learns here, so "garden.com" is the registered domain
  // and the labels before it are judged.
  const auto dictionary = testDictionary("[$Tld]\ncom\norg\n");
  const struct {
    const char* url;
    bool random;
  } cases[] = {
      {"http://qzxwvk.garden.com/a", true},
      {"https://qzxwvk.garden.com/a", false},
      {"http://qzxwvk.garden.org/a", false},
      {"http://trkqzxwvk.garden.com/a", false},
      {"http://www.qzxwvk.garden.com/a", false},
      {"http://qzxwvk.cdn.com/a", false},
      {"http://a1b2c3.garden.com/a", false},  // hexadecimal
      {"http://x1y2z3w4.garden.com/a", true},
      {"http://x1y.z2w3v.garden.com/a", true},
      {"http://x1y.z2w.garden.com/a", false},
      {"http://abc.garden.com/a", false},
      {"http://qzxwvk.com/a", false},  // the domain itself
  };
  for (const auto& c : cases) {
    TBLOCKURL url;
    url.parseUrl(toBlock(c.url), dictionary.get());
    EXPECT_EQ(CheckRandomUrl(url, toBlock(".cdn.com")), c.random) << c.url;
  }
  TBLOCKURL url;
  url.protocol = upHttp;
  url.tld = toBlock("com");
  url.host = toBlock("www.a]b[.com");
  EXPECT_TRUE(CheckRandomUrl(url));
}

TEST(CheckUrlForward, WantsAnotherDomain) {
  const struct {
    const char* url;
    int count;
  } cases[] = {
      {"http://a.x.example/*http://b.x.example/c", 0},
      {"http://a.x.example/*HTTP://b.y.example/c", 1},
      {"http://x.example/*-http://x.example/", 1},
      {"http://x.example/*http://y.example/*http://x.example", 0},
      {"http://x.example/http://y.example/", 0},
      {"", 0},
  };
  TBLOCKVECT all;
  for (const auto& c : cases) {
    TBLOCKVECT urls;
    urls.append(toBlock(c.url));
    all.append(urls[0]);
    EXPECT_EQ(CheckUrlForward(urls), c.count) << c.url;
  }
  // All six URLs in one vector: the second and the third count, the others don't.
  EXPECT_EQ(CheckUrlForward(all), 2);
}

TEST(CheckUrlForward, TakesLinearTime) {
  // A million bytes full of markers. No time is measured, but a search that went over the rest
  // again for each marker would take noticeably long.
  std::string url = "http://x.example";
  while (url.size() < 1000000) url += "/*-http:";
  TBLOCKVECT urls;
  urls.append(toBlock(url));
  EXPECT_EQ(CheckUrlForward(urls), 1);
}

}  // namespace
