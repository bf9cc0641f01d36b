// Dates that no honest mail program writes.
#include "checks/checks.h"

void checkDates(const TQXMSG& message, Evidence& evidence) {
  const HeaderFacts& header = message.header;
  const BLOCKDATE& date = header.hdrDateParsed;
  const mailtime_t received = message.relays.receivedTime;
  if (header.isMail && header.hdrDate.empty()) evidence.add(49, "No date field");
  if (date.utc > 0 && date.utc > received + 10 * kDay) evidence.add(21, "Date in future");
  // Without the test for a positive time, a date of 0 would count as past. The bounds are strict:
  // exactly 180 days before receipt, or 10 after, gives no evidence.
  if (date.utc > 0 && date.utc < received - 180 * kDay) evidence.add(21, "Date in past");
  if (date.invalid) evidence.add(21, "Date anomaly");
  if (message.relays.rcvdDate.invalid) evidence.add(21, "Rcvd Date anomaly");
}
