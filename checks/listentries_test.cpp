/*
 * Holds entries of each kind of list against the fault that faultOfEntry finds, with a small
 * dictionary that knows two ends of domains. Entries that can fit must give no fault, and for the
 * others a telling piece of the advice is looked up in the text. So the wording may change as long
 * as the piece stays.
 */
#include "checks/listentries.h"

#include "dictionary/testdictionary.h"

namespace {

TEST(ListEntries, ThatNeverFitAreTold) {
  // Letters beyond ASCII are written as bytes, since it matters whether they are UTF-8 or
  // Windows-1252: "jö" is a fault as C3 B6 but not as F6. Some strings are cut in two after such a
  // byte, because a hex escape would swallow a following "e" or "a" as a further digit.
  const struct {
    ListKind kind;
    const char *entry, *right;  // what the fault names; "" without one
  } cases[] = {
      {ListKind::from, "jo@shop.com", ""},
      {ListKind::from, "*@partner.example", ""},
      {ListKind::from, "*.shop.com", ""},
      {ListKind::from, "jo@*", ""},
      {ListKind::from, "root@localhost", ""},
      {ListKind::from, "*shop*", ""},
      {ListKind::from, "*", ""},
      {ListKind::from, "\"jo smith\"@shop.com", ""},
      {ListKind::from, "jo@shop.com\xC2\xA0", "U+00A0"},
      {ListKind::from, "jo@shop.com\xE2\x80\x8B", "U+200B"},
      {ListKind::from, "jo@shop.com\xE2\x80\x9D", "U+201D"},
      {ListKind::from, "j\xC3\xB6@shop.com", "Windows-1252"},
      {ListKind::from, "j\xF6@shop.com", ""},
      {ListKind::from, "*@m\xC3\xBCller.com", "ASCII"},
      {ListKind::from, "*@m\xFCller.com", "ASCII"},
      {ListKind::from, "*.m\xC3\xBCller.com", "ASCII"},
      {ListKind::from, "m\xC3\xBCller.com", "ASCII"},
      {ListKind::from, "J\xC3\xB6 <jo@shop.com>", "such as jo@shop.com"},
      {ListKind::from, "j?@shop.com", "star"},
      {ListKind::from, "!jo@shop.com", "star"},
      {ListKind::from, "*shop.com", "*@shop.com and *.shop.com"},
      {ListKind::from, "*jo@shop.com", ""},
      {ListKind::from, "shop.com", "*@shop.com"},
      {ListKind::from, "@shop.com", "*@shop.com"},
      {ListKind::from, "<jo@shop.com>", "jo@shop.com"},
      {ListKind::from, "Jo <jo@shop.com>", "jo@shop.com"},
      {ListKind::from, "jo@*.com", "such as"},
      {ListKind::from, "*@*.shop.com", " *.shop.com"},
      {ListKind::from, "*@shop.com>", "*@shop.com"},
      {ListKind::from, "mailto:jo@shop.com", " jo@shop.com"},
      {ListKind::from, "j*o@shop.com", "such as"},
      {ListKind::from, "jo@shop.com # ours", "such as jo@shop.com"},
      {ListKind::from, "jo@shop.com, ann@shop.com", "such as jo@shop.com"},
      {ListKind::ip, "198.51.100.7", ""},
      {ListKind::ip, "198.51.*", ""},
      {ListKind::ip, "*.7", ""},
      {ListKind::ip, "2001:db8::1", ""},
      {ListKind::ip, "2001:db8:*", ""},
      {ListKind::ip, "2001:DB8:0::1", "2001:db8::1"},
      {ListKind::ip, "198.51.100.0/24", "198.51.100.*"},
      {ListKind::ip, "198.51.100", "198.51.100.*"},
      {ListKind::ip, "198.51.300.*", "198.51.100.*"},
      {ListKind::ip, "mx.shop.com", "198.51.100.*"},
      {ListKind::ip, "192.0.2.7 # ours", "192.0.2.7"},
      {ListKind::ip, "2001:db8::/32", "2001:db8:*"},
      {ListKind::domain, "shop.com", ""},
      {ListKind::domain, "shop.co.uk", ""},
      {ListKind::domain, "shop.local", "*shop.local*"},
      {ListKind::domain, "198.51.100.7", ""},
      {ListKind::domain, "www.shop.com", " shop.com"},
      {ListKind::domain, "*.shop.com", " shop.com"},
      {ListKind::domain, "https://www.shop.co.uk/x", " shop.co.uk"},
      {ListKind::domain, "shop.com:8080", " shop.com"},
      {ListKind::domain, "2001:db8::1", ""},
      {ListKind::domain, "m\xC3\xBCller.com", "ASCII"},
      {ListKind::domain, "shop", "example.com"},
      {ListKind::url, "https://shop.com/*", ""},
      {ListKind::url, "*shop.com*", ""},
      {ListKind::url, "shop.com/*", "*shop.com/*"},
      {ListKind::url, "https://*.shop.com/*", "star"},
      {ListKind::url, "https://m\xC3\xBCller.com/*", "ASCII"},
      {ListKind::url, "*m\xC3\xBCller.com*", "ASCII"},
      {ListKind::url,
       "*stra\xC3\x9F"
       "e.html*",
       ""},
      {ListKind::url, "https://shop.com/a%20b", "https://shop.com/a b"},
      {ListKind::subject, "Minutes of*", ""},
      {ListKind::subject, "Re: 5* hotel *NEW*", ""},
      {ListKind::subject, "*NEW* # 12", ""},
      {ListKind::subject, "Minutes of* June", "star"},
      {ListKind::subject, "Minutes # weekly", "remark"},
      {ListKind::subject, "G\xC3\xBCnstig*", "ASCII"},
      {ListKind::subject, "G\xFCnstig*", ""},
      {ListKind::subject,
       "contrase\xF1"
       "a",
       ""},
      {ListKind::subject, "Subject: Minutes*", "behind"},
      {ListKind::subject, "=?utf-8?q?a?=", "decoded"},
      {ListKind::subject, "/minutes/i", "slashes"},
      {ListKind::header, "X-Mailer: Own Tool*", ""},
      {ListKind::header, "X-Own*", ""},
      {ListKind::header, "X-Own: yes", ""},
      {ListKind::header, "*Own Tool*", ""},
      {ListKind::header, "X-Tool: B\xC3\xBCro*", ""},
      {ListKind::header, "From: M\xC3\xBCller*", "encoded"},
      {ListKind::header, "Own Tool*", "X-Mailer: Own Tool*"},
      {ListKind::header, "X-Mailer=Own*", "X-Mailer: Own Tool*"},
      {ListKind::header, "X-Mailer", "X-Mailer: Own Tool*"},
      {ListKind::qxpattern, "67CC0AD612E3BA365998B124A63F4579", ""},
      {ListKind::qxpattern, "67cc0ad612e3ba365998b124a63f4579", "capitals"},
  };
  const auto dictionary = testDictionary("[$Tld]\ncom\nco.uk\n");
  for (const auto& c : cases) {
    const std::string fault = faultOfEntry(c.kind, toBlock(c.entry), *dictionary);
    // Needed besides the search below, which finds an empty piece in any text and so would let a
    // fault pass where none is expected.
    EXPECT_EQ(fault.empty(), !*c.right) << c.entry << ": " << fault;
    // For a fault, the piece must occur somewhere in the advice.
    EXPECT_NE(fault.find(c.right), fault.npos) << c.entry << ": " << fault;
  }
}

}  // namespace
