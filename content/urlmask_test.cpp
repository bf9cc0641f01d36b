#include "content/urlmask.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <regex>

namespace {

TEST(UrlMask, ReplacesCharactersByOthersOfTheirKind) {
  const struct {
    const char *url, *mask, *anonymous;
  } cases[] = {
      {"http://H/ab12?id=XY9&lang=en", "sssss/ssdd?ss=ssd&ssss=ss",
       "http://H/[a-z]{2}\\d{2}\\?id=(?!XY)[A-Z]{2}\\d&lang=(?!en)[a-z]{2}"},
      {"https://H/zzzzzzzz-ZZZZZZZZ", "s/xxxxxxxx-hhhhhhhh", "https://H/[a-f]{8}-[A-F]{8}"},
      {"H.com/aaaa/bbbb", "s/dd", "H.com/[a-z]{2}aa/bbbb"},
      {"http://user:pass1@H/aa", "ssss:ssssd@s/p", "http://(?!user)[a-z]{4}:(?!pass)[a-z]{4}\\d@H/aa"},
  };
  for (const auto& c : cases) {
    STR out, again;
    EXPECT_TRUE(AnonymizeUrl(toBlock(c.url), toBlock(c.mask), out));
    EXPECT_TRUE(std::regex_match(out, std::regex(c.anonymous))) << out;
    EXPECT_NE(out, c.url);
    AnonymizeUrl(toBlock(c.url), toBlock(c.mask), again);
    EXPECT_EQ(out, again);
  }
  for (const char* url : {"ftp://H/a1", "mailto:L@H", "http://H/a1"}) {
    STR out;
    EXPECT_FALSE(AnonymizeUrl(toBlock(url), toBlock("s/pp"), out));
    EXPECT_EQ(out, url);
  }
}

// Reports of the same URL must agree between versions.
TEST(UrlMask, DrawsTheNumbersOfTheCLibrary) {
  STR out;
  ASSERT_TRUE(AnonymizeUrl(toBlock("http://H/aB1"), toBlock("s/ssd"), out));
  std::srand('/' * 1 + 'a' * 2 + 'B' * 3 + '1' * 4);
  std::string expected = "http://H/";
  for (const auto& [first, count] : {std::pair('a', 26), {'A', 26}, {'0', 10}})
    expected += static_cast<char>(first + std::rand() % count);
  EXPECT_EQ(out, expected);
}

TEST(UrlMask, HidesPersonalData) {
  const struct {
    const char *url, *masked;
  } cases[] = {
      {"http://H/track/am9obkBhYi5jb20=/x", "http://H/track/{{emailb64}}/x"},
      {"http://H/p?Email=x&id=7&login=a=b", "http://H/p?Email={{email}}&id=7&login={{email}}"},
      {"http://H/p?e=am9obkBhYi5jb20=&mail=x", "http://H/p?e={{emailb64}}&mail={{email}}"},
      {"http://H/u/L@AB.com?to=to:L@AB.com", "http://H/u/{{email}}?to=to:{{email}}"},
      {"H.com/L@AB.com?t=12:30", "H.com/{{email}}?t=12:30"},
      {"http://L@AB.com:secret@H:80/x?y@AB.com", "http://{{user}}@H:80/x?{{email}}"},
      {"ftp://user:secret@AB.com", "ftp://{{user}}@AB.com"},
  };
  for (const auto& c : cases) {
    STR out;
    EXPECT_TRUE(HideUrlPII(toBlock(c.url), out));
    EXPECT_EQ(out, c.masked);
  }
  for (const char* url : {"", "http://H/p?login=&email", "http://H/p?user=x", "http://H/YUBiLmM/x",
                          "mailto:L@AB.com", "http://H//a?&&b==c&"}) {
    STR out = "old";
    EXPECT_FALSE(HideUrlPII(toBlock(url), out));
    EXPECT_EQ(out, url);
  }
}

}  // namespace
