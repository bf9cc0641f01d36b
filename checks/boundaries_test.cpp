/*
 * Runs checkBoundary on small messages and compares the causes it adds, each written with its
 * points in parentheses and joined by semicolons. Two helpers put a boundary, some fields and a
 * zone into a header whose clock reads 10:00 throughout, so that neighbouring cases can differ by
 * a single field. Stamps are reckoned from kSentAt, moved by hours, days or ticks to either side
 * of a limit.
 */
#include "checks/testcheck.h"
#include "shapes/teststamp.h"

namespace {

// Must be the moment that the Date field in causes() names with zone +0000, or the limits in days
// and hours below shift.
constexpr int64_t kSentAt = 1'704'103'200;  // Mon, 1 Jan 2024 10:00:00 +0000

std::string outlookBoundary(int64_t seconds, uint64_t ticks = 0) {
  return "----=_NextPart_000_0001_" + stampText(seconds, ".", ticks);
}

std::string causes(const std::string& boundary, const std::string& fields, const char* zone = "+0000",
                   const std::string& dictionary = "") {
  return causesOf(checkBoundary,
                  "Date: Mon, 1 Jan 2024 10:00:00 " + std::string(zone) +
                      "\r\nContent-Type: multipart/mixed; boundary=\"" + boundary + "\"\r\n" + fields +
                      "\r\n",
                  dictionary);
}

TEST(Boundaries, RepeatNoMessageId) {
  // What follows "=_" must be the whole part before the @, in small or capital letters. A boundary
  // of "=_" alone must not fit a message without an ID, though nothing is left on either side.
  const char* const id = "Message-ID: <4F2A.1B@a.example>\r\n";
  EXPECT_EQ(causes("=_4f2a.1b", id), "BdId (150)");
  EXPECT_EQ(causes("=_4f2a.1b2", id), "");
  EXPECT_EQ(causes("4f2a.1b", id), "");
  EXPECT_EQ(causes("=_", ""), "");
}

TEST(Boundaries, HaveShapesOfPrograms) {
  // The pattern runs over the boundary's shape, in which digits stand as d. Its name, before the
  // colon, becomes the end of the cause.
  const char* const tools = "[:AdnBoundRegex]\nTool:^=_d+$\n";
  EXPECT_EQ(causes("=_123456", "", "+0000", tools), "AdnBound-Tool (300)");
  EXPECT_EQ(causes("=-123456", "", "+0000", tools), "");
}

TEST(Boundaries, ShowOutlooksClock) {
  const std::string outlook = "X-Mailer: Microsoft Outlook Express 6.00\r\nX-MimeOLE: V6.00\r\n",
                    id = "Message-ID: <0001" + stampText(kSentAt, "$") + "$0100000a@host>\r\n",
                    forged = outlookBoundary(kSentAt - 20000 * kDay);  // of 1969
  // Kept days: the message is of day 19723, and 19723 - 30 = 19693 is not above a stamp of day
  // 19693, but is above 19692, so 31 days score and 30 don't. With zone +0100, 10:00 is 09:00 UTC;
  // a stamp of 11:00 shows the zone added instead of taken away. 12'340'000 ticks are 1234 whole
  // milliseconds, 12'345'678 are not.
  const struct {
    std::string boundary, fields;
    const char *zone, *causes;
  } cases[] = {
      {outlookBoundary(kSentAt), outlook + id, "+0000", ""},
      {forged, outlook, "+0000", "Forged Boundary (50);Vonty3 high (300)"},
      {forged, "X-Mailer: Microsoft Outlook 14.0\r\nX-MSMail-Priority: Normal\r\n", "+0000",
       "Vonty3 high (300)"},
      {forged, "X-Mailer: Microsoft Outlook 14.0\r\n", "+0000", ""},
      {forged, "X-MimeOLE: V6.00\r\n", "+0000", "Forged Boundary (50)"},
      {forged, "", "+0000", ""},

      {outlookBoundary(kSentAt - 30 * kDay), outlook + id, "+0000", ""},
      {outlookBoundary(kSentAt - 31 * kDay), outlook + id, "+0000", "Vonty3 low (100)"},
      {outlookBoundary(kSentAt - 31 * kDay), outlook, "+0000", ""},
      {outlookBoundary(12486 * kDay), outlook + id, "+0000", ""},

      {outlookBoundary(kSentAt + kHour), "", "+0100", "Vonty7 (300)"},
      {outlookBoundary(kSentAt - kHour), "", "+0100", ""},
      {outlookBoundary(kSentAt), "", "+0000", ""},

      {outlookBoundary(kSentAt, 12'340'000), outlook, "+0000", ""},
      {outlookBoundary(kSentAt, 12'345'678), "", "+0000", ""},
      {outlookBoundary(kSentAt, 12'345'678), outlook, "+0000", "bVonty9 (300)"},
      {outlookBoundary(kSentAt, 12'345'678),
       outlook + "X-OriginalArrivalTime: 01 Jan 2024 FILETIME=[4835D000:" +
           stampText(kSentAt, ".").substr(0, 8) + "]\r\n",
       "+0000", ""},
      {outlookBoundary(kSentAt, 12'345'678),
       outlook + "X-OriginalArrivalTime: FILETIME=[4835D000:01DA0000]\r\n", "+0000", "bVonty9 (300)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causes(c.boundary, c.fields, c.zone), c.causes) << c.boundary << '\n' << c.fields;
}

// The recipient's name fits his address, so the check returns before it looks at the stamp.
// X-MimeOLE is there because a forged stamp would score with it for a recipient who isn't known.
TEST(Boundaries, AreTrustedForWhiteRecipients) {
  TestMessage message;
  message.load(
      "To: Joe Miller <joe.miller@b.com>\r\nX-MimeOLE: V6.00\r\nContent-Type: multipart/mixed; boundary=\"" +
      outlookBoundary(0) + "\"\r\n\r\n");
  message.parse();
  checkBoundary(message, message.evidence);
  EXPECT_EQ(message.causes(), "");
}

}  // namespace
