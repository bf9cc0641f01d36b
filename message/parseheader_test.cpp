/*
 * Feeds written-out headers through the header stage and compares the fields that rules would see
 * with expected ones. One small dictionary serves all tests; the fixture resets the message, sets
 * what the host tells, adds a body and parses. Causes of earlier scans are encrypted on the spot,
 * so these tests cover the way from joined lines to handed-on fields. The last test expects no
 * values and only loads the parser with long input.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

#include "core/scanlimits.h"
#include "core/spamcause.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The two list marks have scores of opposite sign, so a sum shows that both were used. Earlier
// causes are read only if the Subject is "trusted", which lets a test switch them on and off by
// that word.
constexpr const char* headerRules = R"(
[$Tld]
com
org
[#RegexFieldByHeader]
SmtpHelo: X-Helo
SmtpFrom:X-Envelope-From,Return-Path
Unknown:From
[!HdrMailingList]
<10>^List-
<-3>^from list
[^HeaderSpamCause]
on: (Subject=trusted)
)";

struct ParseHeader : testing::Test, TestMessage {
  ParseHeader() : TestMessage(headerRules) {}
  void read(const std::string& text, const char* hostParams = "") {
    // Must come first: with header.parsed still set from the read before, parseHeader would return
    // at once.
    clear();
    setParams(hostParams);
    load(text + "\r\n\r\nbody");
    parseHeader();
  }
  // The lines of a header that hold the cause of an earlier scan.
  static std::string earlierCause(std::string text, const char* name = "X-Cause") {
    STR code;
    QMSpamCause::Crypt(toBlock("Ostrel 1;" + text), code);
    // The line break stands in front, so that the result can be appended to a header that doesn't
    // end in one.
    return "\r\n" + std::string(name) + ": " + code;
  }
};

TEST_F(ParseHeader, GivesFields) {
  const struct {
    const char *header, *field;
    std::vector<std::string> values;
  } cases[] = {
      {"X: 1", "From", {}},
      {"X: 1", "Emails", {}},
      {"From: =?utf-8?q?J=C3=A9r=C3=B4me?= <a@b.com>", "Alias", {"J\xE9r\xF4me"}},
      {"From: a@b.com\r\nReply-To: <A@B.com>\r\nSender: c@d.com", "Emails", {"a@b.com", "c@d.com"}},
      {"From: A <a@b.com>, Joe <joe@c.com>\r\nFrom: A@B.com, d@e.com",
       "Emails",
       {"a@b.com", "joe@c.com", "d@e.com"}},
      {"From: \"Jo\" <jo@b.com (buy pills)>", "From", {"\"Jo\" <jo@b.com (buy pills)>"}},
      {"X-Sender: c@d.com", "SenderEmail", {"c@d.com"}},
      {"X-Sender: c@d.com\r\nSender: e@f.com", "SenderEmail", {"e@f.com"}},
      {"Date: 1\r\nDate: 2\r\nSubject: one\r\nSubject: two", "Date", {"2"}},
      {"Date: 1\r\nDate: 2\r\nSubject: one\r\nSubject: two", "Subject", {"one"}},
      {"Subject: [SPAM] Re: Offer 5 \r\n", "Subject", {"Re: Offer 5"}},
      {"Subject: [SPAM] Re: Offer 5 \r\n", "AdnSubject", {"RE: cllll d"}},
      {"Subject: Re: Offer 5", "AlphaSubject", {"reoffer#"}},
      {"Subject: =?utf-8?Q?Buy_cheap=5Fpills?=", "Subject", {"Buy cheap_pills"}},
      {"Subject: voil\xC3\xA0", "Subject", {"voil\xE0"}},
      {"Received: by voil\xC3\xA0", "Received", {"by voil\xC3\xA0"}},
      {"From: Li <li@b.com>\r\nTo: Offer <c@d.com>\r\nSubject: Offer li@b.com",
       "AlphaSubject",
       {"{to_alias}{from}"}},
      {"From: \"Offer Gil\" <li@b.com>\r\nTo: Offer <c@d.com>", "AlphaAlias", {"{to_alias}gil"}},
      {"Message-ID:  < a@b.com > ", "Id", {"a@b.com"}},
      {"Message-ID: <>", "Id", {""}},
      {"Message-ID: <a@b.com", "Id", {"<a@b.com"}},
      {"Content-Type: multipart/mixed; boundary=\"a b\"", "Bound", {"a b"}},
      {"Received: \"a\"\r\nReceived:\r\nReceived : b\r\nX: c\r\nreceived: d", "Received", {"a", "", "d"}},
      {"X-Helo: a.com\r\nReturn-Path: <b@a.com>", "SmtpHelo", {"a.com"}},
      {"X-Helo: a.com\r\nReturn-Path: <b@a.com>", "SmtpFrom", {"b@a.com"}},
      {"Return-Path: b@a.com", "FromUserId", {"2F6786DEC21CB3F82C75E696466876DC"}},
  };
  for (const auto& c : cases) {
    read(c.header);
    EXPECT_EQ(field(c.field), c.values) << c.header << " " << c.field;
  }
  // The comma of the first name is written as =2C. The list must therefore be split before names
  // are decoded, or there would be more than three recipients.
  read("To: =?utf-8?Q?M=C3=BCller=2C_Joe?= <joe@b.com>, c@d.com\r\nCc: =?utf-8?B?eCx5?= <e@f.com>");
  EXPECT_EQ(mailboxes.recipients.count(), 3u);
  EXPECT_EQ(mailboxes.firstRecipient.name.view(), "M\xFCller, Joe");
  EXPECT_EQ(mailboxes.firstRecipient.address.view(), "joe@b.com");
  read("To: a@b.com");
  EXPECT_EQ(mailboxes.firstRecipient.address.view(), "a@b.com");
  EXPECT_EQ(mailboxes.recipientBase64, "YUBiLmNvbQ");
  // 190 + 6 = 196 characters need 262 in base64, more than identifySender's buffer of 255 holds,
  // so nothing is stored.
  read("To: " + std::string(190, 'a') + "@b.com");
  EXPECT_EQ(mailboxes.recipientBase64, "");
  // List-Id and List-Post give 10 each and the Received value -3, together 17. X-List-Id gives
  // nothing, as the mark is tied to the start of the line.
  read("List-Id: a\r\nList-Post: b\r\nReceived: from list\r\nX-List-Id: c");
  EXPECT_EQ(header.mailingListScore, 17);
  EXPECT_EQ(relays.receivedCount, 1);
}

TEST_F(ParseHeader, KnowsMailsByTheirFields) {
  for (const char* field : {"from: a", "X-Sender: a", "List-Unsubscribe:", "Delivered-To: a@b.com"}) {
    read(std::string("X-Own: 1\r\n") + field);
    EXPECT_TRUE(header.isMail) << field;
  }
  TBLOCK value;
  // "Subjects" must not pass for "subject", and X-Priority can be read but isn't among the fields
  // that make a mail.
  read("Subjects: 1\r\nX-Priority: 3");
  EXPECT_TRUE(readHeaderField("X-Priority", value));
  EXPECT_FALSE(header.isMail);
}

TEST_F(ParseHeader, KnowsSendersByNetworkAndDigest) {
  // The pattern needs an address that arrives as bare digits and dots. A port or a word before the
  // brackets still leads to one, brackets alone don't.
  const struct {
    const char *params, *pattern;
  } cases[] = {
      {"inet=192.0.2.44", "b.com@192.0.2"},
      {"inet=192.0.2.44:25", "b.com@192.0.2"},
      {"inet=ipv4 [192.0.2.44]", "b.com@192.0.2"},
      {"inet=[192.0.2.44]", ""},
      {"inet=2001:db8::1", ""},
      {"inet=::ffff:1234", ""},
      {"", ""},
  };
  for (const auto& c : cases) {
    read("From: a@mail.b.com", c.params);
    EXPECT_THAT(field("SenderPattern"), ElementsAre(c.pattern)) << c.params;
  }
  // With both a login and an envelope sender given, the id is the MD5 digest of the login "abc".
  // Each recipient gets its own digest, in the order given.
  read("From: a@b.com", "mailfrom=a@b.com\nauth_user=abc\nrcptto=abc\nrcptto=a");
  EXPECT_THAT(field("FromUserId"), ElementsAre("900150983CD24FB0D6963F7D28E17F72"));
  EXPECT_THAT(field("ToUserId"),
              ElementsAre("900150983CD24FB0D6963F7D28E17F72", "0C9A8074F8640985DA6ABE73BA57ACCD"));
}

TEST_F(ParseHeader, ReadsEarlierCausesWhereTheDictionaryTrustsThem) {
  // The line break inside the profile checks that control bytes are dropped while the space behind
  // them stays.
  const std::string earlier =
      earlierCause("Profile: Small\r\n ones;Hdr=DFS@1234567890;Param=a,mode=proxy,b;ClusterSize=7");
  read("Subject: unknown" + earlier, "autoprofile");
  EXPECT_THAT(field("HeaderSpamCause"), IsEmpty());
  EXPECT_EQ(host.profiles, "");

  // The host's own parameter comes first and those of the cause follow. Hdr is cut to six
  // characters behind its "@".
  read("Subject: trusted" + earlier, "autoprofile");
  EXPECT_THAT(field("HeaderSpamCause"), SizeIs(1));
  EXPECT_THAT(field("Hdr"), ElementsAre("DFS@123456"));
  EXPECT_THAT(field("SortHdr"), ElementsAre("DFS@123456"));
  EXPECT_THAT(field("Param"), ElementsAre("autoprofile", "a", "mode=proxy", "b"));
  EXPECT_THAT(field("ClusterSize"), ElementsAre("7"));
  EXPECT_EQ(host.profiles, "Small ones");

  // A cause that brings the parameter autoprofile itself must not switch on the use of its
  // profile; the host has to ask for it.
  read("Subject: trusted" + earlierCause("Profile: x;Param=autoprofile"));
  EXPECT_EQ(host.profiles, "");

  std::string many = "Subject: trusted";
  // Twice as many causes as the limit allows, so the count below can only come from the limit.
  for (uint32_t i = 0; i < 2 * ScanLimits::earlierCauses; ++i) many += earlier;
  read(many);
  EXPECT_THAT(field("HeaderSpamCause"), SizeIs(ScanLimits::earlierCauses));
}

TEST_F(ParseHeader, JoinsTheLinesOfACause) {
  const std::string earlier = earlierCause("abcdef", "");
  // With an empty name the line starts with a line break, a colon and a space; behind these four
  // characters the bare code begins.
  const std::string code = earlier.substr(4);
  const auto part = [&](const char* name, size_t from, size_t to) {
    return "\r\n" + std::string(name) + ": " + code.substr(from, to - from);
  };
  // Number 4 comes where 3 is expected, so 20 + 4 = 24 letters are joined. Two letters make one
  // character, which gives the 12 of "Ostrel 1;abc". The small "x-c-2" shows that case doesn't
  // matter.
  read("Subject: trusted" + part("X-C-1", 0, 20) + part("x-c-2", 20, 24) + part("X-C-4", 24, 30));
  EXPECT_THAT(field("HeaderSpamCause"), ElementsAre("Ostrel 1;abc"));
  // A name that ends in "-2" starts no series, so its 20 letters stand alone and give 10
  // characters.
  read("Subject: trusted" + part("X-C-2", 0, 20) + part("X-C-3", 20, 30));
  EXPECT_THAT(field("HeaderSpamCause"), ElementsAre("Ostrel 1;a"));
}

// Nothing is compared here; a step whose time grows with the square of the input would show only
// in how long the test runs.
TEST_F(ParseHeader, TakesLinearTime) {
  for (const char* name : {"From", "To", "Subject", "Message-ID", "Received"})
    for (const char* unit : {"a.", "a@b.com,", "(", "[spam]", "=?a?q?", "=?a?q?,?= "})
      read(std::string(name) + ": " + repeated(unit));
  // The id "ab" of the relays doesn't occur in a Message-ID of nothing but "a", so the search for
  // it can't stop at an early match.
  read("Message-ID: " + repeated("a") + repeated("\r\nReceived: id ab"));
  // Drops the first line break, which would otherwise end the header before its first field.
  read(repeated("\r\nTo:a@b.com").substr(2));
  read("Subject: trusted" + repeated(earlierCause("Param=a,b,c")));
}

}  // namespace
