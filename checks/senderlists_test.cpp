/*
 * Runs the black and white lists over small messages and checks which lines score, and under which
 * label. Most cases build a dictionary of one section and compare the exact causes, while a few
 * only ask whether there are causes at all. Several cases list two entries to show which of them
 * wins, or that neither fits.
 */
#include "checks/testcheck.h"

namespace {

TEST(SenderLists, KnowAddressesAndDomains) {
  constexpr char text[] =
      "From: Ann <ann@a.com>\r\nReply-To: tom@c.com\r\nSubject: x\r\n\r\nWrite to mailto:eva@d.com please";
  // "%" stands for the colour, in the sections as in the causes. The message has a different
  // address in From, Reply-To and the text, so each case shows which of them its section looks at.
  // The domain case expects c.com although d.com has more points.
  const struct {
    const char *section, *causes;
  } cases[] = {
      {"[^%EmailRegex]\n<10>Ann: From=Ann\n<20>Tom: From=Tom\n<5>X: Subject=x\n", "^Ann (10);^X (5)"},
      {"[$%EmailAddr]\n<30>TOM@c.com\n<10>eva@d.com\n", "RTA (30)"},
      {"[$%EmailDomain]\n<40>d.com\n<20>c.com\n", "% email domain:c.com (20)"},
      {"[$%ReplyTo]\n<50>tom@c.com\n<10>ann@a.com\n", "% ReplyTo:tom@c.com (50)"},
      {"[$%Alias]\n<60>ann@a.com\n<10>tom@c.com\n", "% Alias (60)"},
  };
  // Ends because no colour contains "%". The pattern is a copy, so the cases can be used again for
  // the other colour.
  const auto with = [](std::string pattern, const char* colour) {
    while (pattern.find('%') != std::string::npos) pattern.replace(pattern.find('%'), 1, colour);
    return pattern;
  };
  for (const auto& c : cases)
    for (const bool white : {false, true}) {
      const auto check = [=](const TQXMSG& message, Evidence& evidence) {
        checkEmails(message, evidence, white);
      };
      const char *colour = white ? "white" : "black", *other = white ? "black" : "white";
      EXPECT_EQ(causesOf(check, text, with(c.section, colour)), with(c.causes, colour)) << c.section;
      // The same lines under the other colour must not score, or black and white would mix.
      EXPECT_EQ(causesOf(check, text, with(c.section, other)), "") << c.section;
    }
}

TEST(SenderLists, AStrangerBesideAKnownSenderMakesTheMessageStrange) {
  const auto check = [](const TQXMSG& message, Evidence& evidence) { checkEmails(message, evidence, true); };
  const char* list = "[$whiteEmailAddr]\n<-9>ann@a.com\n[$whiteEmailDomain]\n<0>b.com\n";
  EXPECT_NE(causesOf(check, "From: ann@a.com, joe@b.com\r\n\r\n", list), "");
  EXPECT_EQ(causesOf(check, "From: ann@a.com, joe@c.com\r\n\r\n", list), "");
}

TEST(SenderLists, AccentsMakeAnotherAddress) {
  const auto check = [](const TQXMSG& message, Evidence& evidence) { checkEmails(message, evidence, true); };
  // The address, the domain and the Reply-To are all listed, so the empty result below shows that
  // none of the three lookups takes \xE4 for a plain "a".
  const char* lists =
      "[$whiteEmailAddr]\n<-9>jo@bar.com\n[$whiteEmailDomain]\n<-9>bar.com\n[$whiteReplyTo]\n<-9>jo@bar."
      "com\n";
  EXPECT_NE(causesOf(check, "From: jo@bar.com\r\nReply-To: jo@bar.com\r\n\r\n", lists), "");
  EXPECT_EQ(causesOf(check, "From: jo@b\xE4r.com\r\nReply-To: jo@b\xE4r.com\r\n\r\n", lists), "");

  // \xD6 is the capital of \xF6, so case is ignored for accented letters too. Where "jo" and
  // "j\xF6" are both listed, only the second scores, with 9 rather than 7; "jo" and "j\xF2" don't
  // fit at all.
  const struct {
    const char *section, *causes;
  } cases[] = {
      {"[$blackEmailDomain]\n<9>bar.com\n", "black email domain:bar.com (9)"},
      {"[$blackEmailAddr]\n<9>J\xD6@bar.com\n", "RTA (9)"},
      {"[$blackEmailAddr]\n<7>jo@bar.com\n<9>j\xF6@bar.com\n", "RTA (9)"},
      {"[$blackEmailAddr]\n<9>jo@bar.com\n<9>j\xF2@bar.com\n", ""},
  };
  for (const auto& c : cases) {
    const auto black = [](const TQXMSG& message, Evidence& evidence) {
      checkEmails(message, evidence, false);
    };
    EXPECT_EQ(causesOf(black, "From: j\xF6@bar.com\r\n\r\n", c.section), c.causes) << c.section;
  }
}

TEST(SenderLists, RecipientsKnownByNameAreWhite) {
  // A recipient needs a name from which the address follows, and "Somebody" is none for
  // joe.miller. One such recipient is enough, even beside the sender's own address.
  const struct {
    const char* to;
    bool white;
  } cases[] = {
      {"Joe Miller <joe.miller@b.com>", true},
      {"joe.miller@b.com", false},
      {"Ann Smith <ann.smith@a.com>", false},  // the sender
      {"Ann Smith <ann.smith@a.com>, Joe Miller <joe.miller@b.com>", true},
      {"Somebody <joe.miller@b.com>", false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkWhiteRecip,
                       std::string("From: Ann Smith <ann.smith@a.com>\r\nTo: ") + c.to + "\r\n\r\n"),
              c.white ? "@!Recipients (-100)" : "")
        << c.to;
}

}  // namespace
