/*
 * Checks how the envelope fields are filled from the host's parameters, from header lines and from
 * the cause of an earlier scan, and which value wins when two compete. The fixture has two ways
 * in: a parameter text takes the path through buildParams on a cleared message, while a field id
 * with texts goes straight to defineRegexFields. Results are read back by field name, as a list in
 * which no value and an empty value differ.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dictionary/regexfields.h"
#include "message/stages.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Envelope : testing::Test, TestMessage {
  void define(const char* text) {
    clear();
    setParams(text);
    buildParams(host, shapes.hdr);
  }
  // Doesn't clear, so calls in a row show what a later value does to an earlier one.
  void define(int id, std::initializer_list<const char*> texts, bool force = false) {
    TBLOCKVECT values;
    for (const char* text : texts) values.append(toBlock(text));
    defineRegexFields(host, shapes.hdr, id, values, force);
  }
};

TEST_F(Envelope, ComesFromTheHostsParameters) {
  // Both line ends occur, and a blank line, which must make no entry.
  define(
      "inet=192.0.2.1\r\nhelo=a.example\n\nmailfrom= <b@a.example> SIZE=5\nrcptto=<c@d.example>\n"
      "rcptto=C@D.example\nauth_user=e\n");
  EXPECT_THAT(field("Param"),
              ElementsAre("inet=192.0.2.1", "helo=a.example", "mailfrom= <b@a.example> SIZE=5", "nb_rcptto=2",
                          "rcptto=<c@d.example>", "rcptto=C@D.example", "auth_user=e"));
  EXPECT_THAT(field("Ip"), ElementsAre("192.0.2.1"));
  EXPECT_THAT(field("SmtpIp"), ElementsAre("192.0.2.1"));
  EXPECT_THAT(field("SmtpHelo"), ElementsAre("a.example"));
  EXPECT_THAT(field("SmtpFrom"), ElementsAre("b@a.example"));
  // The two recipients differ only in case and are kept once, though nb_rcptto counts both lines.
  EXPECT_THAT(field("SmtpTo"), ElementsAre("c@d.example"));
  EXPECT_THAT(field("SmtpAuthUser"), ElementsAre("e"));

  // The host's own number stands, although it gives just one recipient line.
  define("rcptto=a\nnb_rcptto=7\nmailfrom=<>");
  EXPECT_THAT(field("Param"), ElementsAre("rcptto=a", "nb_rcptto=7", "mailfrom=<>"));
  // "<>" is a sender that is empty; the last case below has no mailfrom line and so no value at
  // all.
  EXPECT_THAT(field("SmtpFrom"), ElementsAre(""));
  define("rcptto=a");
  EXPECT_THAT(field("Param"), ElementsAre("nb_rcptto=1", "rcptto=a"));
  define("");
  EXPECT_THAT(field("SmtpFrom"), IsEmpty());
}

TEST_F(Envelope, AddressesEndAtTheirBracket) {
  // Inside brackets unusual bytes, address literals and a quoted '>' survive. The last path has no
  // brackets: the sender is cut at the blank, the recipient is not.
  const struct {
    const char *path, *from, *to;
  } cases[] = {
      {"<j\xF6rg@a.example>", "j\xF6rg@a.example", "j\xF6rg@a.example"},
      {"<u@[192.0.2.1]>", "u@[192.0.2.1]", "u@[192.0.2.1]"},
      {"<c@d.example> NOTIFY=NEVER", "c@d.example", "c@d.example"},
      {"<\"a>b\"@c.example>", "\"a>b\"@c.example", "\"a>b\"@c.example"},
      {"c@d.example NOTIFY=NEVER", "c@d.example", "c@d.example NOTIFY=NEVER"},
  };
  for (const auto& c : cases) {
    define((std::string("mailfrom=") + c.path + "\nrcptto=" + c.path).c_str());
    EXPECT_THAT(field("SmtpFrom"), ElementsAre(c.from));
    EXPECT_THAT(field("SmtpTo"), ElementsAre(c.to));
  }
}

TEST_F(Envelope, ClientAddresses) {
  const struct {
    const char *text, *smtpIp, *ip;
  } cases[] = {
      {"1.2.3.4:25", "1.2.3.4", "1.2.3.4"},
      {"ipv4 [1.2.3.4]", "1.2.3.4", "1.2.3.4"},
      {"ipv4 1.2.3.4", "1.2.3.4", "1.2.3.4"},
      {"[1.2.3.4]", "", "1.2.3.4"},
      {"ipv6:::ffff:1.2.3.4", "1.2.3.4", "1.2.3.4"},
      {"fe80::1", "fe80::1", "fe80::1"},
      {"ipv4:[1.2.3.4]", "", ""},
      {"[1.2.3.4]:25", "", ""},
      {"a.b.c.d", "", ""},
  };
  for (const auto& c : cases) {
    // Needed in each round: "Ip" adds to its list and "SmtpIp" keeps its first value.
    clear();
    define(regexField("SmtpIp"), {c.text});
    define(regexField("Ip"), {c.text});
    EXPECT_EQ(host.smtpIp.view(), c.smtpIp) << c.text;
    EXPECT_EQ(host.ip[0].view(), c.ip) << c.text;
  }
  clear();
  define(regexField("Ip"), {"by=1.2.3.4; [5.6.7.8], x 1.2.3.4"});
  EXPECT_THAT(field("Ip"), ElementsAre("1.2.3.4", "5.6.7.8"));
  std::string many;  // a sender can write as many
  for (int i = 0; i < 1000; ++i)
    many += "1.2." + std::to_string(i / 250) + "." + std::to_string(i % 250) + " ";
  define(regexField("Ip"), {many.c_str()});
  EXPECT_LE(field("Ip").size(), 100u);
}

TEST_F(Envelope, WhatIsSetStaysUnlessForced) {
  // "Ip" and "ClusterSize" are left out, as they don't keep their first value. The texts are IP
  // addresses because "SmtpIp" takes nothing else.
  for (const char* name : {"Hdr", "SmtpHelo", "SmtpFrom", "SmtpTo", "SmtpIp", "SmtpAuthUser", "Param"}) {
    TBLOCK b = toBlock(name);
    const int id = HSTUFF::getRegexField(b);
    define(id, {"1.1.1.1"});
    define(id, {"2.2.2.2"});
    EXPECT_THAT(field(name), ElementsAre("1.1.1.1")) << name;
    define(id, {"3.3.3.3"}, true);
    // Looks at the last entry because a forced "Param" is appended behind the old one.
    EXPECT_EQ(field(name).back(), "3.3.3.3") << name;
  }
  define(regexField("ClusterSize"), {"1"});
  define(regexField("ClusterSize"), {"2"});
  EXPECT_THAT(field("ClusterSize"), ElementsAre("2"));
  // A known field that defineRegexFields has no case for stays unset, even when forced.
  define(regexField("Subject"), {"x"}, true);
  EXPECT_THAT(field("Subject"), IsEmpty());
}

TEST_F(Envelope, HeadersCanGiveIt) {
  msg.headerLines.append(toBlock("X-B: <b@a.example>"));
  msg.headerLines.append(toBlock("X-A: <a@a.example>"));
  // The names decide the order, so X-A comes first though its line is second. Case doesn't matter,
  // and the absent X-C adds nothing.
  defineRegexFieldsFromHeader(*this, host, shapes.hdr, regexField("SmtpTo"), toBlock("X-A, x-b,X-C"));
  EXPECT_THAT(field("SmtpTo"), ElementsAre("a@a.example", "b@a.example"));
  defineRegexFieldsFromHeader(*this, host, shapes.hdr, regexField("SmtpFrom"), toBlock("X-C"));
  EXPECT_THAT(field("SmtpFrom"), IsEmpty());
  msg.headerLines.append(toBlock("X-P: ForceWhiteList"));
  defineRegexFieldsFromHeader(*this, host, shapes.hdr, regexField("Param"), toBlock("X-P"));
  EXPECT_THAT(field("Param"), ElementsAre("ForceWhiteList"));
  EXPECT_FALSE(hasParam("ForceWhiteList"));  // what steers the engine is the host's alone
}

TEST_F(Envelope, SoCanTheCauseOfAnEarlierScan) {
  // Holds near misses for the key "Hdr": one inside quotes, the longer "Hdrs" and a second item
  // after the right one.
  const TBLOCK earlier = toBlock(
      " Ostrel 1; \"a; Hdr=no\"; Hdrs=no; Hdr=\"x,y;z\",,second,; Hdr=no; Param=helo=h,qxgni=a@1;"
      " ClusterSize=");
  const auto read = [&](const char* name) {
    TBLOCK key = toBlock(name);
    defineRegexFieldsFromSpamCause(host, shapes.hdr, HSTUFF::getRegexField(key), earlier, toBlock(name));
  };
  shapes.hdr = "old";
  read("Hdr");
  // The value replaces "old", as this source is forced. Of the list "x,y;z", an empty piece and
  // "second" the field takes the first, with its quotes.
  EXPECT_EQ(shapes.hdr, "\"x,y;z\"");
  read("Param");
  EXPECT_THAT(field("Param"), ElementsAre("helo=h", "qxgni=a@1"));
  EXPECT_FALSE(paramValue("qxgni="));
  // "helo=h" came in through "Param" and reached the envelope by way of buildParams.
  EXPECT_THAT(field("SmtpHelo"), ElementsAre("h"));
  read("ClusterSize");
  // Nothing follows the '=', so there are no values and the field isn't touched.
  EXPECT_THAT(field("ClusterSize"), IsEmpty());
}

TEST_F(Envelope, WritesIpv6InItsOneForm) {
  // One to rewrite, one without a colon, one already in its short form and one that is no address
  // despite its colons.
  for (const char* ip : {"2001:DB8:0:0:0:0:0:1", "10.0.0.1", "1::2", "::x"}) host.ip.append(toBlock(ip));
  unifyAddresses(host);
  EXPECT_THAT(field("Ip"), ElementsAre("2001:db8::1", "10.0.0.1", "1::2", "::x"));
}

}  // namespace
