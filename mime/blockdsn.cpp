/*
 * Sorts the lines of a delivery report into the fields of a BLOCKDSN and works out what became of
 * the mail. setContent takes the lines one by one, then reads action, recipient and status from
 * the fields so found. parseStatus makes a number of the status, and parseState turns it into a
 * State, with the words of the diagnostic where the number alone doesn't tell.
 */
#include "mime/blockdsn.h"

#include <algorithm>

#include "core/compare.h"
#include "mime/mailbox.h"

namespace {

// In the order of BLOCKDSN::Field.
constexpr const char* kReportFields[] = {"reporting-mta", "arrival-date", "final-recipient",
                                         "action",        "status",       "diagnostic-code"};
// In the order of BLOCKDSN::Action, from delivered on.
constexpr const char* kActions[] = {"delivered", "failed", "delayed", "relayed", "expanded"};

struct Wording {
  const char* text;
  BLOCKDSN::State state;
};
// Of the diagnostics of status 5.0.0. The first one found tells.
constexpr Wording kWordings[] = {
    {"user unknown", BLOCKDSN::unknownRecipient},
    {"not listed in", BLOCKDSN::unknownRecipient},
    {"no such recipient", BLOCKDSN::unknownRecipient},
    {"user not found", BLOCKDSN::unknownRecipient},
    {"mailbox not found", BLOCKDSN::unknownRecipient},
    {"mailbox unavailable", BLOCKDSN::unknownRecipient},
    {"mailbox full", BLOCKDSN::mailboxFull},
    {"over quota", BLOCKDSN::mailboxFull},
    {"virus", BLOCKDSN::virusReported},
};

// "5.1.1" as 511.
int32_t parseStatus(TBLOCK status) {
  // Each number must have one digit: 5.1.10 is six characters long and gives 0, which no case of
  // parseState knows.
  if (status.len != 5 || status[1] != '.' || status[3] != '.') return 0;
  const uint8_t digits[] = {status[0], status[2], status[4]};
  return TBLOCK::BlockToInt({sizeof digits, digits});
}

BLOCKDSN::State parseState(int32_t statusCode, TBLOCK diagnostic) {
  switch (statusCode) {
    case 511:
      return BLOCKDSN::unknownRecipient;
    case 522:
      return BLOCKDSN::mailboxFull;
    case 447:
      return BLOCKDSN::expired;
    case 270:
    case 571:
      return TBLOCK::BlockContainsStr(diagnostic, "virus") ? BLOCKDSN::virusReported : BLOCKDSN::refused;
    case 500:
      // The order of the table decides, not that of the words: "over quota, user unknown" is an
      // unknown recipient.
      for (const Wording& wording : kWordings)
        if (TBLOCK::BlockContainsStr(diagnostic, wording.text)) return wording.state;
  }
  // Also for codes that have no case, so noFailure doesn't mean that the mail arrived.
  return BLOCKDSN::noFailure;
}

}  // namespace

void BLOCKDSN::setContent(TBLOCK report) {
  clear();
  while (!report.empty()) {
    TBLOCK line = TBLOCK::BlockNextLine(report);
    const auto* const field = std::ranges::find_if(
        kReportFields, [&](const char* name) { return TBLOCK::BlockToken(line, name, ':'); });
    // A later line of the same name replaces the earlier one, so the last recipient in a report
    // counts.
    if (field != std::end(kReportFields)) fields[static_cast<size_t>(field - kReportFields)] = line;
  }
  const auto* const found = std::ranges::find_if(
      kActions, [this](const char* name) { return syntax::isSame(fields[actionField].trimmed(), name); });
  // One more, as noAction is 0: "failed" at index 1 becomes 2.
  if (found != std::end(kActions)) action = static_cast<int32_t>(found - kActions) + 1;
  TBLOCK name = fields[finalRecipient];
  if (syntax::isSame(TBLOCK::BlockBeforeChar(name, ';', true), "rfc822")) {
    recipientText = STR(ParseMailBox(name, nullptr).address);
    recipient = recipientText.block();
  }
  statusCode = parseStatus(fields[status].firstWord());
  state = parseState(statusCode, fields[diagnosticCode]);
}
