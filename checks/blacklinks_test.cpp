#include "checks/testcheck.h"

namespace {

const std::string kHeader = "To: joe@host.example\r\n\r\n";
const std::string kDomains = "[$Tld]\ncom\nexample\n";

TEST(BlackLinks, FindsOddAddresses) {
  const struct {
    const char *links, *causes;
  } cases[] = {
      {"no link", ""},
      {"http://joe@site.example/", "user in link (60)"},
      {"https://joe@site.example/", "user in link (60)"},
      {"https://joe:secret@site.example/ mailto:ann@site.example", ""},
      {"http://203.0.113.9", "Suspicious URL (50)"},
      {"http://203.0.113.9/page", ""},
      {"http://192.168.1.5", ""},
      {"http://10.0.0.1 http://172.16.0.1", ""},
      {"http://203.0.113.9:8080", ""},
      {"http://203.0.113.9 http://203.0.113.10", "IP URL (50)"},
      {"http://203.0.113.9/a http://203.0.113.9/b http://203.0.113.9/c", "IP URL (50)"},
      {"http://203.0.113.9 http://203.0.113.10 http://site.example/", ""},
      {"http://203.0.113.9 http://203.0.113.10 http://203.0.113.11 http://203.0.113.12", ""},
      {"http://qzxwvk.site.com/", "Early spring (70)"},
      {"http://holiday.site.com/", ""},
      {"http://qzxwvk.site.com/1 http://site.com/2 http://site.com/3 http://site.com/4 http://site.com/5",
       "Early spring (70)"},
      {"http://qzxwvk.site.com/1 http://site.com/2 http://site.com/3 http://site.com/4 http://site.com/5 "
       "http://site.com/6",
       ""},
      {"http://abc.site.example/ http://abd.site.example/", "forged links (100)"},
      {"http://abc.site.example/ http://www.site.example/", ""},
      {"http://abc.site.example/ http://abd.other.example/", ""},
      {"http://abc.site.example/1 http://abc.site.example/2", ""},
      {"http://abc.site.example/ http://abcd.site.example/", ""},
      {"http://abc.site.example/ https://abd.site.example/", ""},
      {"http://site.example/?to=joe!host.example", "Tracking1 (50)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkBlackLinks, kHeader + c.links, kDomains), c.causes) << c.links;
}

TEST(BlackLinks, FindsTagsInAddresses) {
  const std::string html = "Content-Type: text/html\r\n\r\n<html><body><a href=\"http://site.example/";
  EXPECT_EQ(causesOf(checkBlackLinks, html + "a<.b\">x</a>"), "Suspicious URL (50)");
  EXPECT_EQ(causesOf(checkBlackLinks, html + "a<b.c\">x</a>"), "");
}

TEST(BlackLinks, LooksForWordsInPathsAndQueries) {
  const std::string dictionary = kDomains + "[HrefWords]\n<40>pharmacy\n<30>pills+cheap\n";
  const auto causes = [&](const char* links) {
    return causesOf(checkBlackLinks, kHeader + links, dictionary);
  };
  EXPECT_EQ(causes("http://site.example/my-pharmacy?pills=cheap"), "pharmacy # (40);pills+cheap # (30)");
  EXPECT_EQ(causes("http://pharmacy.example/ mailto:pharmacy@site.example?subject=pharmacy"), "");
  EXPECT_EQ(causesOf(checkBlackLinks, kHeader + "http://site.example/pharmacy",
                     dictionary + "[^No-HrefWords]\nto: To=joe\n"),
            "");
}

TEST(BlackLinks, CanLeaveRandomHostsAlone) {
  EXPECT_EQ(causesOf(checkBlackLinks, kHeader + "http://qzxwvk.site.com/",
                     kDomains + "[^No-EarlySpring]\nto: To=joe\n"),
            "");
}

}  // namespace
