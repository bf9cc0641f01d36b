/*
 * Runs checkDates on messages with a chosen Received time and date field, and compares the causes.
 */
#include "checks/testcheck.h"

namespace {

TEST(Dates, ThatNoHonestProgramWrites) {
  constexpr const char* received = "Received: from a by b; ";
  // 21 March is exactly 10 days after 11 March, and 13 September 2023 exactly 180 days before it;
  // one second beyond either counts.
  const struct {
    const char *received, *date, *causes;
  } cases[] = {
      {"Mon, 11 Mar 2024 12:00:00 +0000", "Date: Thu, 21 Mar 2024 12:00:00 +0000", ""},
      {"Mon, 11 Mar 2024 12:00:00 +0000", "Date: Thu, 21 Mar 2024 12:00:01 +0000", "Date in future (21)"},
      {"Mon, 11 Mar 2024 12:00:00 +0000", "Date: Wed, 13 Sep 2023 12:00:00 +0000", ""},
      {"Mon, 11 Mar 2024 12:00:00 +0000", "Date: Wed, 13 Sep 2023 11:59:59 +0000", "Date in past (21)"},
      {"Mon, 11 Mar 2024 12:00:00 +0000", "To: a@b.example", "No date field (49)"},
      {"Mon, 11 Mar 2024 12:00:00 +0000", "Date: yesterday", "Date anomaly (21)"},
      {"yesterday", "To: a@b.example", "No date field (49);Rcvd Date anomaly (21)"},
  };
  for (const auto& c : cases) {
    const std::string text = std::string(received) + c.received + "\r\n" + c.date + "\r\n\r\n";
    EXPECT_EQ(causesOf(checkDates, text), c.causes) << text;
  }
  // A text without a header isn't taken for mail, so the missing date is no evidence.
  EXPECT_EQ(causesOf(checkDates, "no header"), "");
}

}  // namespace
