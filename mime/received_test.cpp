#include "mime/received.h"

#include <gtest/gtest.h>

#include <string>

namespace {

BLOCKRECEIVED parsed(const char* value) {
  return BLOCKRECEIVED(toBlock(value), nullptr);
}

TEST(Received, SplitsIntoItsParts) {
  const struct {
    const char *value, *from, *by, *via, *with, *id, *forWhom, *date;
    bool leadingText = false;
  } cases[] = {
      {"from H1 (H2 [192.0.2.7]) by H3 with ESMTP id 4F2A1 for <A@H4>; Mon, 1 Jan 2024 10:00:00 +0000",
       "H1 (H2 [192.0.2.7])", "H3", "", "ESMTP", "4F2A1", "A@H4", "Mon, 1 Jan 2024 10:00:00 +0000"},
      {"FROM a;b through c via d from e;f;", "a;b", "", "c", "", "", "", ""},
      {"(a by b) x By H (id 1 \\) from c) id \"for\" ; 2 Jan", "", "H (id 1 \\) from c)", "", "", "\"for\"",
       "", "2 Jan"},
      {"by \"a\\\" from b\" id 1", "", "\"a\\\" from b\"", "", "", "1", "", ""},
      {"x from H", "H", "", "", "", "", "", "", true},
      {"by H Mon, 15 Jan 2024", "", "H", "", "", "", "", " Mon, 15 Jan 2024"},
      {"by H Mon, 5 Jan 2024", "", "H Mon, 5 Jan 2024", "", "", "", "", ""},
      {"by H  Mon, 15 Jan 2024", "", "H", "", "", "", "", " Mon, 15 Jan 2024"},
      {"by (a;b", "", "(a;b", "", "", "", "", ""},
      {"  ", "", "", "", "", "", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.value);
    const BLOCKRECEIVED r = parsed(c.value);
    EXPECT_EQ(r.source.view(), c.value);
    EXPECT_EQ(r.fromPart.view(), c.from);
    EXPECT_EQ(r.byPart.view(), c.by);
    EXPECT_EQ(r.viaPart.view(), c.via);
    EXPECT_EQ(r.withPart.view(), c.with);
    EXPECT_EQ(r.idPart.view(), c.id);
    EXPECT_EQ(r.forPart.view(), c.forWhom);
    EXPECT_EQ(r.datePart.view(), c.date);
    EXPECT_EQ(r.leadingText, c.leadingText);
  }
}

TEST(Received, FindsTheLastAddressOfTheSender) {
  const struct {
    const char *value, *ip;
  } cases[] = {
      {"from H1 (H2 [192.0.2.7]) by [192.0.2.8]", "192.0.2.7"},
      {"from [IPv6:2001:db8::1]", "2001:db8::1"},
      {"from ([::ffff:198.51.100.4])", "198.51.100.4"},
      {"from 1.2.3.4:25", "1.2.3.4"},
      {"from 1.2.3.4 ([5.6.7.8]:25) (H)", "5.6.7.8"},
      {"from 1.2.3", ""},
      {"from 9.9.9.9 (IDENT:root@[8.8.4.4]) by H", "8.8.4.4"},
      {"from H (user@8.8.4.4)", "8.8.4.4"},
      {"from H([8.8.4.4])", "8.8.4.4"},
  };
  for (const auto& c : cases) EXPECT_EQ(parsed(c.value).fromIp.view(), c.ip) << c.value;
}

TEST(Received, NamesTheDomainOfAPart) {
  const struct {
    const char *part, *domain;
  } cases[] = {
      {"mail.a.com (b.org)", "a.com"},
      {"(a (b) \\) c.com) mail.d.com", "d.com"},
      {"(x) Unknown", ""},
      {"203.0.113.9 (mail.a.com)", ""},
      {"(mail.a.com", ""},
      {"", ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(parsed("").getFieldDomain(toBlock(c.part)).view(), c.domain) << c.part;
}

TEST(Received, TellsRemarksFromHops) {
  EXPECT_TRUE(parsed("(qmail 1234 invoked by uid 89); 3 Jan 2024 10:00:00 -0000").isSmtpComment());
  EXPECT_TRUE(parsed("From not found").isSmtpComment());
  EXPECT_FALSE(parsed("(qmail 1234 invoked by uid 89)").isSmtpComment());
  EXPECT_FALSE(parsed("x; 3 Jan 2024").isSmtpComment());
  EXPECT_FALSE(parsed("(a) by H; 3 Jan 2024").isSmtpComment());
  EXPECT_FALSE(parsed("(a) for A; 3 Jan 2024").isSmtpComment());
}

}  // namespace
