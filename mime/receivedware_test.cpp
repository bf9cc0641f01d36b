#include "mime/receivedware.h"

#include <gtest/gtest.h>

#include <string>

namespace {

class ReceivedShape : public testing::Test {
 protected:
  ReceivedShape() { pool_.addAllHardCodedRegexes(); }
  std::string shape(std::string_view text, bool single = false) {
    STR out;
    ware_.getReceivedAdn(toBlock(text), out, single);
    return out;
  }

  REGEXPOOL pool_;
  RECEIVEDWARE ware_{&pool_};
};

TEST_F(ReceivedShape, KeepsTheStructure) {
  const struct {
    const char *text, *shape;
  } cases[] = {
      {"from a.b.com (d.e.com [192.0.2.7]) by g.h.com with ESMTP id 4F2A1 for <A@k.lm>; Mon, 1 Jan 2024 "
       "10:00:00 +0000",
       "from host (host [LIP]) by host with esmtp id for <@>;DATE"},
      {"from [203.0.113.5] by mail.a.com; Tue, 2 Jan 2024 10:00:00 +0100 (CET)", "from [LIP] by host;DATE"},
      {"from [8.8.4.4] by mail.a.com;Tue, 2 Jan 2024 10:00:00 +0100 (CET) through",
       "from [IP] by host;DATE th"},
      {"by a.com; 2 Jan 2024 by", "by dom;NUM NUM by"},
      {"helo=ehlo (port \"smtp\" no)", "helo=ehlo (port \"smtp\"no)"},
      {"x \"", "\""},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(shape(c.text), c.shape) << c.text;
}

TEST_F(ReceivedShape, RecognisesServersByTheirComments) {
  const struct {
    const char *text, *shape;
  } cases[] = {
      {"by (Microsoft SMTPSVC(6.0.3790.4675));", "by ($exc);"},
      {"(Lotus Domino Release 6.5.4a) (Netscape Messaging Server 4.15)", "($lot) ($nst)"},
      {"(8.14.4/8.14.4)", "($sm)"},
      {"(Sun Java System Messaging Server 6.2 ((built Jul 14 2004))) as", "($sun) as"},
      {"(no (Lotus Domino Release 6.5.4) (8.14.4/8.14.4", "($sm"},
      {"(no (Lotus Domino Release 6.5.4) no)", "(no ($lot) no)"},
      {"(no \\(Lotus Domino Release 6.5.4) no", "(no ($lot) no"},
      {"(user \\) 8.1.1/8.1.1) no", "($sm) no"},
      {"(user \\( 8.1.1/8.1.1) no", "($sm) no"},
  };
  for (const auto& c : cases) EXPECT_EQ(shape(c.text), c.shape) << c.text;
}

TEST_F(ReceivedShape, ClassifiesWords) {
  const struct {
    const char *word, *token;
  } cases[] = {
      {"THROUGH", "th"},
      {"172.16.0.1", "LIP"},
      {"172.31.255.255", "LIP"},
      {"172.15.0.1", "IP"},
      {"172.32.0.1", "IP"},
      {"172.16::", "IP"},
      {"10.0.0.1:25", "LIP"},
      {"IPv6:fe80::1", "LIP"},
      {"fd00::1", "LIP"},
      {"::1", "LIP"},
      {"2001:db8::1", "IP"},
      {"a@b.c", "@"},
      {"a@b", ""},
      {"http://mail.a.com/x", "UR"},
      {"http://mail.a.com/|", "host"},
      {"12345", "NUM"},
      {"ESMTPSA", "esmtpsa"},
      {"smtps", ""},
      {"localhost", "localhost"},
      {"localhost.localdomain", "lh.ld"},
      {"localhost.a.com", "lh.dom"},
      {"a.com", "dom"},
      {"_.com", "dom"},
      {"a.b.c", ""},
      {"a.b.com", "host"},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(shape(c.word, true), c.token) << c.word;
}

TEST_F(ReceivedShape, TakesLinearTimeForNestedComments) {
  const std::string deep(1 << 20, '(');
  EXPECT_EQ(shape(deep), deep);
}

}  // namespace
