/*
 * Runs the checks of link domains and top level domains on small messages with a dictionary made
 * for the test, and compares the causes they leave. The first test covers words, patterns and
 * hosts. The second covers the average over the domains' ends, at last straight on the evidence's
 * subtotals.
 */
#include "checks/testcheck.h"

namespace {

TEST(LinkDomains, AreScored) {
  // An entry worth 0 leaves no cause: fine.example fits both ^fine[.] with 0 and ^fine with 30,
  // and the patterns add nothing.
  const std::string dictionary =
      "[$Tld]\nexample\n[#DomainWords]\n<50>pills=buy,cheap\n"
      "[!DomainsRegex]\n<0>^fine[.]\n<40>^[a-z]+[0-9]{3}[.]\n<30>^fine\n<70>^b[.]\n"
      "[$BlackHost]\n<60>www.black.example\n<0>www.none.example\n";
  const struct {
    const char *links, *causes;
  } cases[] = {
      {"http://www.site.example/ http://www.none.example/", ""},
      {"http://buy-pills.example/", "DomainWords (50)"},
      {"http://buy-pills.example/ http://x.example/ http://cheappills.example/",
       "DomainWords (50);DomainWords (50)"},
      {"http://buypills123.example/ http://b.example/ http://www.black.example/",
       "DomainWords (50);SummerRegex (40)"},
      {"http://fine.example/ http://WWW.black.example/", "BlackHost (60)"},
      {"http://black.example/", ""},
      {"ftp://b.example/", ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkSpamDomains, std::string("Subject: a\r\n\r\n") + c.links, dictionary), c.causes)
        << c.links;
  // Such a link costs 50 above, until a fitting rule No-DomainWords switches the words off.
  EXPECT_EQ(causesOf(checkSpamDomains, "Subject: a\r\n\r\nhttp://buypills.example/",
                     dictionary + "[^No-DomainWords]\na: Subject=a\n"),
            "");
}

// An end counts once however many links have it: two in top and one in com make (40 + 0) / 2 = 20.
// Halves are cut towards zero, so -25 / 2 gives -12.
TEST(LinkDomains, TopLevelDomainsAreAveraged) {
  const std::string dictionary = "[$Tld]\n<40>top\n<-10>xyz\n<-15>org\n<0>com\n";
  const struct {
    const char *links, *more, *causes;
  } cases[] = {
      {"none", "", ""},
      {"http://a.top/ http://b.xyz/", "", "Url TLD (15)"},
      {"http://a.top/1 http://b.top/2 http://c.com/", "", "Url TLD (20)"},
      {"http://a.xyz/ http://b.org/", "", "Url TLD (-12)"},
      {"http://a.com/", "<30>unknown\n", ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkTld, std::string("Subject: a\r\n\r\n") + c.links, dictionary + c.more), c.causes)
        << c.links;

  TestMessage message("[$Tld]\n<-20>org\n<10>unknown\n");
  message.links.tld.append(toBlock("co.uk"));
  checkTld(message, message.evidence);
  // co.uk isn't listed, so the 10 of "unknown" applies; a negative score, as org's below, goes to
  // the other subtotal.
  EXPECT_EQ(message.evidence.subtotalB, 10);
  message.links.tld.set(toBlock("org"), 0);
  checkTld(message, message.evidence);
  EXPECT_EQ(message.evidence.subtotalA, -20);
  EXPECT_FALSE(message.evidence.subtotalSelect);
}

}  // namespace
