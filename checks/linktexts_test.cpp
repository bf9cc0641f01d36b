/*
 * Checks what is found in the links of HTML mail: shown addresses that differ from the target,
 * texts listed in the dictionary, and targets that are escaped or covered by another attribute.
 * The messages are put together from one HTML head and links built by a helper, and the causes are
 * compared as text with their scores.
 */
#include "checks/testcheck.h"

namespace {

// Neither argument is escaped, so a text may bring tags of its own, such as images or an early end
// of the link.
std::string linked(const char* url, const char* text) {
  return std::string("<a href=\"") + url + "\">" + text + "</a> ";
}

const std::string kHtml = "Content-Type: text/html\r\n\r\n<html><body>";

TEST(LinkTexts, FindsAddressesThatLeadElsewhere) {
  const struct {
    const char *url, *text, *causes;
  } cases[] = {
      {"http://a.example/", "https://www.bank.example/", "Forged HTTPS (40)"},
      {"https://a.example/", "https://www.bank.example/", ""},
      {"http://a.example/", "http://www.bank.example/", ""},
      {"http://a.example/", "secure: https://www.bank.example/", ""},
      {"http://203.0.113.9/", "www.bank.example", "Forged IP link (80)"},
      {"http://203.0.113.9/", "//bank.example", "Forged IP link (80)"},
      {"http://203.0.113.9/", "bank.example", ""},
      {"http://203.0.113.9/", "http://203.0.113.10/", ""},
      {"http://[2001:db8::1]/", "http://203.0.113.10/", ""},
      {"http://203.0.113.9/", "https://www.bank.example/", "Forged HTTPS (40)"},
      {"http://0xcb007109/", "www.bank.example", "Forged IP link (80)"},
      {"http://a.example/", "<img src=x> ! <img src='cid:x'>(https://www.bank.example/)",
       "Forged HTTPS (40)"},
      {"http://a.example/", "-</a>!", ""},
      // Counters of clicks, and machines in the reader's own network.
      {"http://clicks.bank.example/1", "https://www.bank.example/", ""},
      {"http://192.168.1.10/", "http://nas.bank.example/", ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkPhishing, kHtml + linked(c.url, c.text), "[$Tld]\nexample\n"), c.causes)
        << c.url << ' ' << c.text;
  // Both links are forged, but the check ends at the first one, so the second adds no cause.
  EXPECT_EQ(causesOf(checkPhishing, kHtml + linked("http://a.example/", "https://b.example/") +
                                        linked("http://203.0.113.9/", "www.bank.example")),
            "Forged HTTPS (40)");
  // In plain text nothing is shown apart from the target, so even a numeric one is no forgery.
  EXPECT_EQ(causesOf(checkPhishing, "Subject: a\r\n\r\nhttp://203.0.113.9/"), "");
}

TEST(LinkTexts, AreComparedWithTheDictionary) {
  // The & makes an entry count per match: two links with "click here" give 2 x 10 = 20. Without it
  // "order*" stays at 20, though "Order now" and "Order!" both fit.
  const std::string dictionary =
      "[LinkWords]\n<30>claim your\n[#LinkText]\n<&10>click here\n<20>order*\n<5>*never*\n";
  const std::string links =
      linked("http://a.example/1", "Click here") + linked("http://a.example/2", "Claim your prize") +
      linked("http://a.example/3", "click here") + linked("http://a.example/4", "Order now") +
      linked("http://a.example/5", "Order!");
  EXPECT_EQ(causesOf(checkLinkText, kHtml + links, dictionary),
            "claim your in link words (30);click here in link text2x (20);order* in link text (20)");
  // The same words outside of links cost nothing.
  EXPECT_EQ(causesOf(checkLinkText, kHtml + "Click here, claim your prize", dictionary), "");
}

TEST(LinkTexts, HiddenAddresses) {
  // %61 is a plain "a", which needs no escape and so counts as hiding. %20 below is a blank, which
  // can't stand in an address unescaped, and is left alone.
  const std::string escaped = "http://a.example/%61";
  EXPECT_EQ(causesOf(checkHiddenUrl, kHtml + linked(escaped.c_str(), "x")), "$Hidden url(s) (90)");
  EXPECT_EQ(causesOf(checkHiddenUrl, "Subject: a\r\n\r\n" + escaped, "[$Tld]\nexample\n"),
            "$Hidden url(s) (90)");
  EXPECT_EQ(causesOf(checkHiddenUrl, kHtml + linked("http://a.example/%20b", "x")), "");

  // An address in another attribute ahead of href is what costs 90 here; a fitting rule
  // No-hidehrefurl lifts it.
  const std::string shown = kHtml + "<a x=\"http://bank.example/\" href=\"http://a.example/\">x</a>";
  EXPECT_EQ(causesOf(checkHiddenUrl, shown), "Hide href url (90)");
  EXPECT_EQ(causesOf(checkHiddenUrl, shown, "[^No-hidehrefurl]\nhtml: Html=.\n"), "");
}

}  // namespace
