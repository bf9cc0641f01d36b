/*
 * Feeds setContent whole reports, then pairs of status and diagnostic, and checks the fields,
 * codes and states that come out.
 */
#include "mime/blockdsn.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(BlockDsn, ReadsAReport) {
  BLOCKDSN dsn;
  // Two recipients in one report: the second Final-Recipient and Action replace the first, while
  // Reporting-MTA stands once and stays. Names and values vary in case and blanks.
  dsn.setContent(
      toBlock("Reporting-MTA: dns; mx.a.example\r\n\r\nFinal-Recipient: rfc822; <old@a.example>\r\nAction: "
              "delayed\r\n"
              "X: y\r\n\r\nfinal-recipient : RFC822 ; < j.doe (gone) @b.example >\r\n action: Failed "
              "\r\nStatus: 5.1.1 "
              "(gone)\r\n"));
  EXPECT_EQ(dsn.fields[BLOCKDSN::reportingMta].view(), "dns; mx.a.example");
  EXPECT_EQ(dsn.recipient.view(), "j.doe@b.example");
  EXPECT_EQ(dsn.action, BLOCKDSN::failed);
  EXPECT_EQ(dsn.statusCode, 511);
  EXPECT_EQ(dsn.state, BLOCKDSN::unknownRecipient);

  // The same object again, so nothing of the first report may be left; an x400 address isn't taken
  // as the recipient.
  dsn.setContent(toBlock("Final-Recipient: x400; a@b.example"));
  EXPECT_TRUE(dsn.recipient.empty());
  EXPECT_EQ(dsn.action, BLOCKDSN::noAction);
  EXPECT_EQ(dsn.state, BLOCKDSN::noFailure);
}

TEST(BlockDsn, ClassifiesFailures) {
  const struct {
    const char *status, *diagnostic;
    int32_t code, state;
  } cases[] = {
      {"5.2.2", "", 522, BLOCKDSN::mailboxFull},
      {"4.4.7", "", 447, BLOCKDSN::expired},
      {"5.7.1", "a VIRUS", 571, BLOCKDSN::virusReported},
      {"2.7.0", "spam", 270, BLOCKDSN::refused},
      {"5.0.0", "MAILBOX FULL", 500, BLOCKDSN::mailboxFull},
      {"5.0.0", "over quota, user unknown", 500, BLOCKDSN::unknownRecipient},
      {"5.0.0", "virus", 500, BLOCKDSN::virusReported},
      {"5.0.0", "", 500, BLOCKDSN::noFailure},
      {"5.1.10", "", 0, BLOCKDSN::noFailure},
      {"5.x.1", "", 5, BLOCKDSN::noFailure},
      {"", "virus", 0, BLOCKDSN::noFailure},
  };
  // 5.x.1 has the right length and dots, but the number read from 5x1 ends at the x, hence 5.
  // Without a status the word virus isn't looked at.
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.status) + " " + c.diagnostic);
    const std::string report = std::string("Status: ") + c.status + "\nDiagnostic-Code: " + c.diagnostic;
    BLOCKDSN dsn;
    dsn.setContent(toBlock(report));
    EXPECT_EQ(dsn.statusCode, c.code);
    EXPECT_EQ(dsn.state, c.state);
  }
}

}  // namespace
