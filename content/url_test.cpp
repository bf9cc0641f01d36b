/*
 * Checks URLs from whole to part: how parseUrl splits them, how CompareUrl matches the start of
 * one with another, and how hosts are reduced to a registered domain or recognized as IP
 * addresses. Most tests are tables with one row per spelling, and an empty string in a row means
 * that the part must be empty. Where a dictionary matters, a small one is shared by the rows;
 * elsewhere null turns off the check of top-level domains.
 */
#include "content/url.h"

#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"

namespace {

const HSTUFF* dictionary() {
  // Static, since callers get a bare pointer that must stay valid after the return.
  static const auto index = testDictionary("[$Tld]\ncom\nuk\nco.uk\n");
  return index.get();
}

TBLOCKURL parsed(const char* url, const HSTUFF* dico = nullptr) {
  TBLOCKURL record;
  // The record has views into the text, so the argument must outlive it, as string literals do.
  record.parseUrl(toBlock(url), dico);
  return record;
}

TEST(Url, SplitsIntoItsParts) {
  const struct {
    const char* url;
    uint32_t protocol;
    const char *user, *password, *host, *port, *path, *file, *query;
  } cases[] = {
      {"HTTP://www.A.com/", upHttp, "", "", "www.A.com", "", "", "", ""},
      {"http://U:P@H:8080/a/b/c.html?x=1#frag", upHttp, "U", "P", "H", "8080", "a/b/c.html", "c.html",
       "x=1#frag"},
      {"https:\\\\a@b@H.\\d?#?q?r", upHttps, "a@b", "", "H", "", "d", "d", "q?r"},
      {"http://(H.com)./", upHttp, "", "", "H.com", "", "", "", ""},
      {"http://H@/x/", upHttp, "", "", "H", "", "x/", "", ""},
      {"mailto:L@H?subject=hi", upMailto, "L", "", "H", "", "", "", "subject=hi"},
      {"mailto:L", upMailto, "L", "", "", "", "", "", ""},
      {"tel:0100;ext=12", upTel, "", "", "", "", "", "", "ext=12"},
      {"cid:part1@local", upCid, "", "", "", "", "", "part1@local", ""},
      {"javascript:f()", upJavascript, "", "", "f", "", "", "", ""},
      {"www.A.com/x", upNone, "", "", "www.A.com", "", "x", "x", ""},
      {"http:", upNone, "", "", "http", "", "", "", ""},
      {"http://u@[::1]:80/x", upHttp, "u", "", "::1", "80", "x", "x", ""},
  };
  // Among the rows, "H." and "(H.com)." show the trimming of hosts, "a@b@H" the last "@" as the
  // end of the user, and "?#?q?r" that all leading marks of a query go.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.url);
    const TBLOCKURL url = parsed(c.url);
    EXPECT_EQ(url.protocol, c.protocol);
    EXPECT_EQ(url.url.view(), c.url);
    EXPECT_EQ(url.user.view(), c.user);
    EXPECT_EQ(url.password.view(), c.password);
    EXPECT_EQ(url.host.view(), c.host);
    EXPECT_EQ(url.port.view(), c.port);
    EXPECT_EQ(url.path.view(), c.path);
    EXPECT_EQ(url.file.view(), c.file);
    EXPECT_EQ(url.query.view(), c.query);
  }
  EXPECT_TRUE(parsed("http://A..com/").doubleDot);
  // Dots in the path don't count, just those in the host.
  EXPECT_FALSE(parsed("http://A.com/..").doubleDot);
}

TEST(Url, HostsHaveNamesAndTopLevelDomains) {
  EXPECT_EQ(parsed("http://www.A.co.uk").hostName().view(), "www");
  EXPECT_EQ(parsed("http://A.com").hostName().view(), "");
  // Three dots would be enough for a name, but an address has none.
  EXPECT_EQ(parsed("http://192.0.2.1").hostName().view(), "");
  EXPECT_EQ(TBLOCKURL::BlockTld(toBlock("A.com")).view(), "com");
  EXPECT_EQ(TBLOCKURL::BlockTld(toBlock("localhost")).view(), "");
  EXPECT_TRUE(parsed("http://A.COM").isCommonTld());
  // Without a dictionary its top-level domain is "uk", which isn't in the short list.
  EXPECT_FALSE(parsed("http://A.co.uk").isCommonTld());
}

TEST(Url, ComparesWithTheStartOfAnother) {
  const auto compare = [](const char* a, const char* b) {
    return TBLOCKURL::CompareUrl(toBlock(a), toBlock(b));
  };
  EXPECT_TRUE(compare("http://www.A.com/page", "A.com"));
  // The shorter URL can't begin with the longer one, so swapping the arguments changes the answer.
  EXPECT_FALSE(compare("A.com", "http://www.A.com/page"));
  EXPECT_FALSE(compare("https://A.com", "http://A.com"));
  // Case, the slash and "?" at the end and the missing scheme make no difference.
  EXPECT_TRUE(compare("blocked::http://A.com/", "a.COM/?"));
  // An empty URL would begin every other, so it is made to match none.
  EXPECT_FALSE(compare("http://A.com", ""));
}

TEST(Url, ReducesHostsToRegisteredDomains) {
  const struct {
    const char *host, *domain, *tld;
    // Rows that don't name a dictionary use the test's own. With null, "mail.A.co.uk" is cut to
    // "co.uk", since nothing says that "co.uk" is a top-level domain as a whole.
    const HSTUFF* dico = dictionary();
  } cases[] = {
      {"www.A.com", "A.com", "com"},
      {"A.com.", "A.com", "com"},
      {"mail.A.co.uk", "A.co.uk", "co.uk"},
      {"mail.A.co.uk", "co.uk", "uk", nullptr},
      {"A.invalidtld", "", "invalidtld"},
      {"A.c(o)m", "A.c(o)m", "c(o)m"},
      {"b.com", "b.com", "com"},
      {"a.b.unlisted", "b.unlisted", "unlisted"},
      {"localhost", "", ""},
      {"192.0.2.10", "192.0.2.10", ""},
      {"ipv4 [ 192.0.2.10 ]", "ipv4 [ 192.0.2.10 ]", ""},
      {"192.0.2.10:25", "192.0.2.10:25", ""},
      {"ipv6:2001:db8::1", "ipv6:2001:db8::1", ""},
      {"::ffff:192.0.2.4", "::ffff:192.0.2.4", ""},
      {"1:2:3:4:5:6:7:8", "1:2:3:4:5:6:7:8", ""},
      {"0x7F000001", "0x7F000001", ""},
      {"2130706433", "2130706433", ""},
      {"a.1234567", "1234567", "", nullptr},
      {"a.1234567", "", "1234567"},
      {"my-app.appspot.com", "my-app.appspot.com", ""},
      {"beta-dot-my-app.AppSpot.com", "my-app.AppSpot.com", ""},
      {"a.b.my-app.appspot.com", "my-app.appspot.com", ""},
      {"x.beta-dot-my-app.uc.r.appspot.com", "my-app.uc.r.appspot.com", ""},
  };
  // The appspot.com rows keep one name per application: labels before it and a prefix ending in
  // "-dot-" are dropped, and no top-level domain is given. Addresses come back whole as their own
  // domain, even with a port or brackets.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.host);
    TBLOCK domain, tld;
    TBLOCKURL::HostToDomain(toBlock(c.host), domain, tld, c.dico);
    EXPECT_EQ(domain.view(), c.domain);
    EXPECT_EQ(tld.view(), c.tld);
  }
}

TEST(Url, HostsMayBeWrittenInOtherNumbers) {
  // The last number fills all the bytes that are left: in "192.513" it has three, and 513 is 2 *
  // 256 + 1, hence 0.2.1. A leading "0" means octal, so "0300" is 192 and "08" is no number.
  const struct {
    const char *host, *decimal;
  } cases[] = {
      {"0xC0000201", "192.0.2.1"},
      {"3221225985", "192.0.2.1"},
      {"0300.0.02.0X1", "192.0.2.1"},
      {"192.513", "192.0.2.1"},
      {"192.0.513.", "192.0.2.1"},
      {"0x", "0.0.0.0"},
      {"192.0.2.1", ""},
      {"4294967296", ""},
      {"192.256.1", ""},
      {"1.2.3.4.5", ""},
      {"08", ""},
      {"1..2", ""},
      {"1.2.com", ""},
      {"99999999999999999999", ""},
      {"", ""},
  };
  // An empty result also stands for a host already in plain decimal form. "4294967296" is 2^32,
  // one more than four bytes hold, and the 256 in "192.256.1" doesn't fit its single byte.
  for (const auto& c : cases) EXPECT_EQ(DecimalHost(toBlock(c.host)), c.decimal) << c.host;
}

TEST(Url, FindsTheAddressOfAnIpLiteral) {
  EXPECT_EQ(IpAddress(toBlock("IPv4 [192.0.2.10]")).view(), "192.0.2.10");
  // A bracket and port behind the address are cut off even if no bracket opened before it.
  EXPECT_EQ(IpAddress(toBlock("192.0.2.10]:25")).view(), "192.0.2.10");
  EXPECT_EQ(IpAddress(toBlock("ipv6:2001:db8::1]:25")).view(), "2001:db8::1");
  // An opening bracket is accepted behind "ipv4" but not at the very start.
  EXPECT_EQ(IpAddress(toBlock("[192.0.2.10]")).view(), "");
  // Short forms aren't literals here; DecimalHost is what turns them into four numbers.
  EXPECT_EQ(IpAddress(toBlock("1.2.3")).view(), "");
}

}  // namespace
