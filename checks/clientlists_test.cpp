/*
 * Builds messages whose facts are set by hand or parsed from a header, gives them a configuration
 * text, runs checkBlackAndWhite and compares the recorded causes with the expected text. The first
 * test goes through the kinds of list and their order of precedence; the second is about several
 * senders in one From field. An empty expectation means that no entry fitted, or that a white one
 * wasn't enough.
 */
#include "checks/checks.h"
#include "message/testmessage.h"

namespace {

TEST(ClientLists, TheFirstEntryThatFitsDecides) {
  const struct {
    const char *config, *causes;
  } cases[] = {
      {"", ""},
      {"[whitefrom]\n*@b.example\n[from]\n*\n[subject]\n*\n", "ClientWhiteFrom : *@b.example (-2009)"},
      {"[from]\nA@B.example\n", "ClientBlackFrom : A@B.example (2009)"},
      {"[domain]\ntext.example\nhtml.example\n", "ClientBlackDomain : text.example (2007)"},
      {"[url]\n*html.example*\n[whiteurl]\n*last*\n", "ClientWhiteUrl : *last* (-2008)"},
      {"[whitesubject]\nThis is a rather long subject that goes on and on\n",
       "ClientWhiteSubject : This is a rather long subject that goes ... (-2010)"},
      {"[header]\nX-Bulk:*\n", "ClientBlackHeader : X-Bulk:* (2011)"},
      {"[header]\nSubject: gr\xD6sse*\n", "ClientBlackHeader : Subject: gr\xD6sse* (2011)"},
      {"[whiteheader]\nSubject: GR\xD6SSE*\n", "ClientWhiteHeader : Subject: GR\xD6SSE* (-2011)"},
      {"[whiteheader]\nSender: jo@bar.example\n", ""},
      {"[whiteqxpattern]\n0123\n[qxpattern]\n0123\n", "ClientWhiteQxPattern : 0123 (-2012)"},
      {"[ip]\n192.0.2.*\n", "ClientBlackIp : 192.0.2.* (2013)"},
      {"[whiteip]\n192.0.2.*\n", ""},
      {"[whiteip]\n198.51.100.*\n[ip]\n192.0.2.*\n", "ClientWhiteIp : 198.51.100.* (-2013)"},
  };
  for (const auto& c : cases) {
    const QxConfig config(c.config);
    TestMessage message;
    message.config = &config;
    // Bytes above 127 are read as Latin-1: the entries with \xD6 must fit the \xF6 of the subject,
    // as upper and lower case of one letter, while \xE4 must not pass for a plain a.
    message.msg.parse(
        toBlock("From: a@b.example\r\nX-Bulk: yes\r\n"
                "Subject: Gr\xF6sse\r\nSender: jo@b\xE4r.example\r\n\r\n"));
    message.mailboxes.fromMailbox.address = toBlock("a@b.example");
    // Differs from the Subject line parsed above, so subject entries and header entries are tried
    // on different texts.
    message.header.hdrSubject = toBlock("This is a rather long subject that goes on and on");
    message.links.qxPattern = "0123";
    message.host.smtpIp = toBlock("198.51.100.1");
    // The delivering address and one more client: an entry for 192.0.2.* counts when black, but
    // not when white.
    message.host.ip.append(message.host.smtpIp);
    message.host.ip.append(toBlock("192.0.2.7"));
    std::string urls[] = {"http://text.example/first", "http://text.example/last", "http://html.example/"};
    for (std::string& url : urls) {
      WBLOCK text = writable(url);
      TLINKVECT& links = url.find("html") == url.npos ? message.textContext.links : message.htmlContext.links;
      links.add(text, {}, nullptr)->url.domain = toBlock(url).from(7).first(12);
    }
    checkBlackAndWhite(message, message.evidence);
    EXPECT_EQ(message.causes(), c.causes);
  }
}

TEST(ClientLists, OneBlackSenderIsEnoughWhiteMustBeAll) {
  const struct {
    const char *config, *causes;
  } cases[] = {
      {"[from]\njoe@c.example\n", "ClientBlackFrom : joe@c.example (2009)"},
      {"[whitefrom]\nann@b.example\n", ""},
      {"[whitefrom]\nann@b.example\n*@c.example\n", "ClientWhiteFrom : ann@b.example (-2009)"},
      {"[whitefrom]\nann@b.example\n[from]\n*@c.example\n", "ClientBlackFrom : *@c.example (2009)"},
  };
  for (const auto& c : cases) {
    const QxConfig config(c.config);
    TestMessage message;
    message.config = &config;
    message.load("From: Ann <ann@b.example>, joe@c.example\r\n\r\n");
    message.parseHeader();
    checkBlackAndWhite(message, message.evidence);
    EXPECT_EQ(message.causes(), c.causes) << c.config;
  }
}

}  // namespace
