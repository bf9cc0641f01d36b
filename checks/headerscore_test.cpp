/*
 * Tests header scoring on parsed headers and on shapes set by hand. The first three tests cover
 * getHeaderScore and checkHeaderFields: which lines fit, how they add up and where the sum stops.
 * The others run checkSpamHdr and checkHeader and compare the causes they leave.
 */
#include "checks/checks.h"
#include "checks/scoring.h"
#include "message/testmessage.h"

namespace {

TEST(HeaderScore, ComparesFieldsWithStringsAndExpressions) {
  // Has a name twice, a field without a value and a double space. The quotes aren't part of the
  // compared value, since "^Cheap Pills$" fits it.
  constexpr const char* header =
      "Subject: \"Cheap Pills\"\r\nsubject: second\r\nX-Empty:\r\nX-Mailer: Bulk  Sender 2\r\n\r\n";
  const struct {
    const char* line;
    bool asString, asRegex;
  } cases[] = {
      {"Subject=cheap pills", true, false},
      {"Subject=Cheap", false, true},
      {"Subject=second", false, false},  // the first field of a name counts
      {"*=second", true, true},
      {"Subject=*pills", true, false},
      {"Subject=cheap*", true, false},
      {"Subject=*EAP P*", true, false},
      {"Subject=cheap*ills", true, false},
      {"X-Mailer=**", true, false},
      {"X-Empty=", true, false},
      {"X-None=", true, false},
      {"X-None", true, false},
      {"X-None=^$", false, true},
      {"X-None=*", false, false},
      {"Subject=", false, false},
      {"Subject=^Cheap Pills$", false, true},
  };
  for (const auto& c : cases)
    for (const bool regex : {false, true}) {
      // Some star patterns, such as "*pills", are no valid expressions, so a line with a star is
      // tried as one just where it should fit.
      if (regex && !c.asRegex && std::string_view(c.line).find('*') != std::string_view::npos) continue;
      // "!" makes a section of regular expressions and "#" one of strings, so the same line goes
      // through both ways of comparing.
      const std::string section = regex ? "[!SpamHeaderField]\n" : "[#SpamHeaderField]\n";
      TestMessage message(section + "<40>" + c.line + "\n");
      message.msg.parse(toBlock(header));
      EXPECT_EQ(getHeaderScore(message, "SpamHeaderField", nullptr),
                (regex ? c.asRegex : c.asString) ? 40 : 0)
          << section << c.line;
    }
}

TEST(HeaderScore, ScoresASectionOnce) {
  // -10, -20 and -40 count: "*" fits two fields but scores once, "Subject=b" fails, and the empty
  // pattern fits because there is no field X.
  TestMessage message("[#HamHeaderField]\n<-10>Subject=a\n<-20>*=a\n<-5>Subject=b\n<-40>X=\n");
  message.msg.parse(toBlock("Subject: a\r\nTo: a\r\n\r\n"));
  EXPECT_TRUE(checkHeaderFields(message, message.evidence, "HamHeaderField", nullptr));
  EXPECT_EQ(message.causes(), "HamHeaderField Header Scoring (-70)");
  EXPECT_FALSE(checkHeaderFields(message, message.evidence, "SpamHeaderField", nullptr));
}

TEST(HeaderScore, StaysInItsRange) {
  // Both lines fit, and their sum of 4000000000 is beyond 32 bits.
  TestMessage message("[#SpamHeaderField]\n<2000000000>Subject=a\n<2000000000>*=a\n");
  message.msg.parse(toBlock("Subject: a\r\n\r\n"));
  EXPECT_EQ(getHeaderScore(message, "SpamHeaderField", nullptr), INT32_MAX);
}

TEST(HeaderScore, LooksUpTheShape) {
  // The first lookup uses six codes and finds the second line. The other cuts eight codes to seven
  // and finds the third.
  TestMessage message("[$SpamHdr]\n<10>other\n<20>ft@123456\n<30>ft@1234567\n");
  message.shapes.hdr = "ft@123456";
  checkSpamHdr(message, message.evidence);
  message.shapes.hdr = "ft@12345678";
  checkHeader(message, message.evidence);
  EXPECT_EQ(message.causes(), "Hdr 2 (20);Hdr 3 (30)");
}

TEST(HeaderScore, ChecksTheRecipientInXPpt) {
  const struct {
    // "#86)C" is the length and code of "abc"; the other value differs in its last character. A
    // null value stands for a header without the field, which must cost nothing.
    const char *value, *cause;
  } cases[] = {{"#86)C", "Hixppt (200)"}, {"#86)D", "Loxppt (90)"}, {nullptr, ""}};
  for (const auto& c : cases) {
    TestMessage message;
    message.mailboxes.firstRecipient.address = toBlock("abc");
    const std::string header = c.value ? std::string("X-PPT: ") + c.value + "\r\n\r\n" : "A: b\r\n\r\n";
    message.msg.parse(toBlock(header));
    checkHeader(message, message.evidence);
    EXPECT_EQ(message.causes(), c.cause);
  }
}

}  // namespace
