/*
 * Parses small hand-written headers and checks what parseHeader draws from their Received lines:
 * relay fields, origin address, times, recipient, delivering addresses and the idFromMta flag. The
 * fixture is itself a TestMessage, so the tests look at its members directly once a header is
 * parsed. One object serves several headers in turn, so each new one starts with clear().
 * Parameters, where a test has them, are set between clear() and load().
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "message/testmessage.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Relays : testing::Test, TestMessage {
  void read(const std::string& text) {
    clear();
    // The blank line ends the header, so callers pass their lines without a final line break.
    load(text + "\r\n\r\n");
    parseHeader();
  }
};

TEST_F(Relays, FirstAndSecondAreKept) {
  read(
      "Received: from c.com by d.com with ESMTP id 3; Mon, 1 Jan 2024 10:00:03 +0000\r\n"
      "Received: (qmail 7 invoked by uid 0); 1 Jan 2024 10:00:02 -0000\r\n"
      "Received: from b.com ([5.6.7.8]) by c.com with SMTP id 2; Mon, 1 Jan 2024 10:00:01 +0000\r\n"
      "Received: from a (a [10.1.2.3]) by b.com (1.2) with Microsoft SMTPSVC id A12; never\r\n"
      "Received: (qmail 6 invoked from network); 1 Jan 2024 10:00:00 -0000");
  EXPECT_THAT(field("ById"), ElementsAre("A12"));
  // These fields hold the shape of the text, not the text itself: A12 becomes udd, and b.com (1.2)
  // becomes l.l (d.d).
  EXPECT_THAT(field("AdnById"), ElementsAre("udd"));
  EXPECT_THAT(field("AdnRcvdFrom"), ElementsAre("l (l [i])"));
  EXPECT_THAT(field("AdnRcvdBy"), ElementsAre("l.l (d.d)"));
  EXPECT_THAT(field("AdnRcvdWith"), ElementsAre("Microsoft SMTPSVC"));
  EXPECT_THAT(field("AdnLabo"), ElementsAre("from dom ([IP]) by dom with smtp id NUM;DATE"));
  EXPECT_EQ(relays.rcvdTop, &relays.received.back());
  EXPECT_THAT(field("Ip"), ElementsAre("5.6.7.8"));  // the first public one
  EXPECT_EQ(relays.originIp.view(), "5.6.7.8");
  EXPECT_EQ(relays.receivedTime, 1704103200);  // a comment has a clock too
  // 1704103200 is 10:00:00 UTC on 1 January 2024, the time inside the lowest line, which has only
  // a qmail comment. The value here is three seconds more, the date of the topmost line.
  EXPECT_EQ(relays.rcvdTopDate.utc, 1704103203);

  read("Received: from b (b [IPv6:2001:db8::1]) by c\r\nReceived: from a by b\r\nDelivered-To: x");
  EXPECT_EQ(relays.rcvdTop, relays.rcvd);
  EXPECT_EQ(relays.labo, &relays.received.back());
  EXPECT_THAT(field("Ip"), ElementsAre("2001:db8::1"));
  EXPECT_THAT(field("For"), ElementsAre("x"));

  // Without a Received line the pointer must be null and the date zero, and nothing may be left
  // from the header parsed before.
  read("X: 1");
  EXPECT_THAT(field("Rcvd"), IsEmpty());
  EXPECT_EQ(relays.rcvdTop, nullptr);
  EXPECT_EQ(relays.rcvdTopDate.utc, 0);
}

TEST_F(Relays, TheLastNamesTheRecipient) {
  read("Received: for a@b\r\nReceived: for <\"c d\"@e.com>\r\nReceived: for f@g.com");
  // The middle line's address is expected: its angle brackets are dropped, while the quotes and
  // the space within them stay.
  EXPECT_THAT(field("For"), ElementsAre("\"c d\"@e.com"));
}

TEST_F(Relays, OnlyTheNewestSurelyHandedTheMessageIn) {
  const struct {
    const char* params;
    std::vector<std::string> addresses;
  } cases[] = {{"", {"9.9.9.9"}}, {"inet=7.7.7.7", {"7.7.7.7"}}, {"inet=10.0.0.1", {"10.0.0.1", "9.9.9.9"}}};
  for (const auto& c : cases) {
    clear();
    setParams(c.params);
    load(
        "Received: from relay ([10.0.0.2]) by d.com id 3\r\nReceived: from evil (evil [9.9.9.9]) by mx.d.com "
        "id 2\r\n"
        "Received: from x ([8.8.8.8])\r\n\r\n");
    parseHeader();
    EXPECT_EQ(texts(deliverers()), c.addresses) << c.params;
  }
}

TEST_F(Relays, MayGiveTheMessageId) {
  const struct {
    const char* text;
    bool given;
    const char* id;
  } cases[] = {
      {"X: 1", true, ""},
      {"Message-ID: <1@a.com>", false, "1@a.com"},
      {"Message-ID: <1@a.com> (added by b@c.com)", true, "1@a.com"},
      {"Message-ID: 0123456789ab$01234567$89abcdef@a.com (Added by b)", false,
       "0123456789ab$01234567$89abcdef@a.com (Added by b)"},
      {"Message-ID: <2.XY7.1@a>\r\nReceived: by b id xy7", true, "2.XY7.1@a"},
      {"Message-ID: <1@mail.a.com>\r\nReceived: from x by MAIL.a.com (1.2)", true, "1@mail.a.com"},
      {"Message-ID: <1@mail.a.com>\r\nReceived: from x (y)by mail.a", true, "1@mail.a.com"},
      {"Message-ID: <1@a.com>\r\nReceived: by a.com.b.org; x", true, "1@a.com"},
      {"Message-ID: <1@a.com>\r\nReceived: from baby by a.com", false, "1@a.com"},
      {"Message-ID: <1@a.com>\r\nReceived: by a.com\r\nFrom: x@A.com", false, "1@a.com"},
      {"Message-ID: <1@a.com>\r\nReceived: by a.com\r\nReply-To: x@a.com", false, "1@a.com"},
      {"Message-ID: <1@a>\r\nReceived: by a", false, "1@a"},
  };
  for (const auto& c : cases) {
    read(c.text);
    // The id can be marked although it is well formed: XY7 matches the relay's id xy7 whatever the
    // case, and mail.a.com matches a relay named mail.a. The same domain in From or Reply-To
    // leaves the mark off.
    EXPECT_EQ(relays.idFromMta, c.given) << c.text;
    EXPECT_EQ(header.hdrMessageId.view(), c.id) << c.text;
  }
}

}  // namespace
