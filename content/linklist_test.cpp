/*
 * Tests the lists of links and of images: which addresses share one record, how addresses inside a
 * query become records of their own, and what the lists tell about hosts, mails and phones. The
 * fixture gives both lists the same dictionary of top-level domains. Links go in through a helper
 * that copies the address first, and come out as strings in the order of their records.
 */
#include "content/linklist.h"

#include <gmock/gmock.h>

#include "core/testing.h"
#include "dictionary/testdictionary.h"

namespace {

using testing::ElementsAre;

class Links : public testing::Test {
 protected:
  Links() { links.dico = images.dico = dictionary.get(); }

  TLINKITEM* add(const char* url, const char* text = "", uint32_t depth = 0) {
    // The list wants a block it can write to, so the literal is copied into `kept`.
    WBLOCK b = writable(kept.append(STR(url)));
    return links.add(b, toBlock(text), &nested, depth);
  }
  std::vector<std::string> urls() const {
    TBLOCKVECT all;
    links.unfoldUrlsAsRepeatedBlocks(all);
    return texts(all);
  }

  // Declared first and so destroyed last: both lists hold only the bare pointer to it.
  std::shared_ptr<HSTUFF> dictionary = testDictionary("[$Tld]\ncom\nnet\n");
  STRVECT kept, nested;
  TLINKVECT links;
  TIMGVECT images;
};

TEST_F(Links, EqualOnesAreCountedOnOneRecord) {
  TLINKITEM* link = add("http://AB.com/x", "one");
  // Blanks, "blocked::", case and the escape %58, an X, make no other link.
  EXPECT_EQ(add(" blocked::HTTP://AB.COM/%58 ", "two"), link);
  EXPECT_EQ(link->count, 2u);
  EXPECT_THAT(texts(link->texts), ElementsAre("one", "two"));
  // The literal is split because b is a hex digit, which the escape \xC4 would swallow.
  EXPECT_NE(add("http://\xC4"
                "b.com/x"),
            link);
  EXPECT_THAT(urls(), ElementsAre("http://AB.com/x",
                                  "http://\xC4"
                                  "b.com/x"));
}

TEST_F(Links, NestedUrlsAreLinksOfTheirOwn) {
  add("http://CD.com/r?u=http%3A%2F%2FAB.com%2F&v=aHR0cDovL0VGLmNvbQ");
  EXPECT_THAT(urls(), ElementsAre("http://CD.com/r?u=http://AB.com/&v=aHR0cDovL0VGLmNvbQ", "http://AB.com/",
                                  "http://EF.com"));
  EXPECT_FALSE(links.get(0)->nested);
  EXPECT_TRUE(links.get(1)->nested);
  EXPECT_THAT(texts(links.get(1)->texts), ElementsAre("HttpInUrl"));
  EXPECT_THAT(texts(links.get(2)->texts), ElementsAre("HttpInUrlBase64"));

  // A link of the text isn't counted on a nested record, a nested one on any.
  const TLINKITEM* top = add("http://AB.com/");
  // Record 1 has this address but is nested, so the link gets a fourth record.
  EXPECT_EQ(top, links.get(3));
  EXPECT_EQ(add("http://AB.com/", "", 1), links.get(1));
  // Written without escapes, it still meets record 0, whose escapes were resolved.
  EXPECT_EQ(add("http://CD.com/r?u=http://AB.com/&v=aHR0cDovL0VGLmNvbQ", "", 1), links.get(0));

  links.clear();
  WBLOCK plain = writable(kept.append("http://CD.com/?u=http://AB.com"));
  // Without a vector for nested addresses the query yields no link, nor does that of the mailto
  // link below: two added, two records.
  links.add(plain, {}, nullptr);
  add("mailto:x@CD.com?body=http://AB.com");
  EXPECT_EQ(links.count(), 2u);
}

TEST_F(Links, HostsInOtherNumbersAreAddresses) {
  const TLINKITEM* link = add("http://u@0xC0000201/x");
  EXPECT_EQ(link->url.url.view(), "http://u@0xC0000201/x");
  EXPECT_EQ(link->url.host.view(), "192.0.2.1");
  EXPECT_EQ(link->url.domain.view(), "192.0.2.1");
  EXPECT_EQ(add("/3221225985")->url.host.view(), "3221225985");  // of a path
  images.add(toBlock("\\\\3221225985\\x"), {}, {});
  EXPECT_EQ(images.get(0)->image.host.view(), "192.0.2.1");
  EXPECT_EQ(images.get(0)->image.protocol, upHttps);
}

TEST_F(Links, DeletedOnesAreForgotten) {
  TLINKITEM* last = (add("http://AB.com"), add("http://CD.com"), add("http://EF.com"));
  links.del(1);
  // An index past the end deletes nothing.
  links.del(7);
  EXPECT_EQ(links.get(1), last);
  EXPECT_EQ(links.get(2), nullptr);
  // The deleted record is not found again, so counting starts anew.
  EXPECT_EQ(add("http://CD.com")->count, 1u);
  EXPECT_EQ(add("http://AB.com")->count, 2u);
}

TEST_F(Links, ListsOfTheirParts) {
  for (const char* url : {"http://AB.com", "https://CD.com", "www.EF.net", "ftp://AB.com", "GH.com",
                          "mailto:L@AB.com?subject=x", "MAILTO:l@ab.com", "tel:0100;ext=2"})
    add(url);
  TBLOCKVECT tlds, mails;
  PHONELIST phones;
  links.getdHttpTldList(tlds);
  links.getMailtoEmails(mails);
  links.getPhoneFromTelUrl(phones);
  // Each is listed once, and net comes from the address without a scheme.
  EXPECT_THAT(texts(tlds), ElementsAre("com", "net"));
  EXPECT_THAT(texts(mails), ElementsAre("L@AB.com"));
  ASSERT_EQ(phones.numbers.size(), 1u);
  EXPECT_EQ(phones.numbers[0].raw.view(), "tel:0100");
}

TEST_F(Links, ImagesTakeWhatLaterOnesAdd) {
  images.add(toBlock("http://AB.com/i.png"), {}, {});
  // Equal but for case, so the first record counts it and takes the link and text it lacked.
  images.add(toBlock("HTTP://ab.com/i.png"), toBlock("http://CD.net"), toBlock("alt"));
  images.add(toBlock("cid:1"), {}, {});
  ASSERT_EQ(images.count(), 2u);
  EXPECT_EQ(images.get(0)->count, 2u);
  EXPECT_EQ(images.get(0)->alt.view(), "alt");
  EXPECT_EQ(images.get(0)->link.domain.view(), "CD.net");
  EXPECT_EQ(images.get(1)->link.protocol, upNone);
  TBLOCKVECT tlds;
  images.getdHttpTldList(tlds);
  // The net of the link around the image is not listed.
  EXPECT_THAT(texts(tlds), ElementsAre("com"));
}

}  // namespace
