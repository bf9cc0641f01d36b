/*
 * Sets the codes of an earlier scan beside those of the message and checks the points that
 * checkSpamCause gives for their differences.
 */
#include "checks/testcheck.h"

namespace {

TEST(EarlierCause, BelongsToTheMessage) {
  // In the case of 200, t against T and the letters PMOU make five differences of 40; the second
  // letter and what follows the sixth don't count.
  const struct {
    const char *hdr, *rawHdr, *causes;
  } cases[] = {
      {"DF@tbpmou", "DFX@tbpmou", ""},     {"DF@tbpmou", "DF@txpmou", ""}, {"DF@tbpmou", "DF@hbpmou", "40"},
      {"DF@tbpmou7", "DF@TxPMOU8", "200"}, {"DF@tb", "DF@hbpmou", "40"},   {"DF", "DF@hbpmou", ""},
  };
  for (const auto& c : cases) {
    TestMessage message;
    message.read("Received: from a by b\r\n\r\n");
    message.marks.hdr = c.hdr;
    message.shapes.rawHdr = c.rawHdr;
    checkSpamCause(message, message.evidence);
    // Without a field from an earlier scan the check must stay silent.
    EXPECT_EQ(message.causes(), "");
    message.header.headerSpamCause.append(STR("Hdr=" + std::string(c.hdr)));
    checkSpamCause(message, message.evidence);
    EXPECT_EQ(message.causes(), *c.causes ? "$Low forged spamcause (" + std::string(c.causes) + ")" : "");

    message.evidence.clear();
    message.relays.receivedCount = 0;
    checkSpamCause(message, message.evidence);
    EXPECT_EQ(message.causes(), "$Forged spamcause (150)");
  }
}

}  // namespace
