// BLOCKDSN: a delivery-status report. Its views point into the report's text and its own.
#pragma once

#include <array>
#include <cstdint>

#include "core/str.h"
#include "core/tblock.h"

struct BLOCKDSN {
  enum Field { reportingMta, arrivalDate, finalRecipient, actionField, status, diagnosticCode, fieldCount };
  enum Action { noAction, delivered, failed, delayed, relayed, expanded };
  enum State { noFailure, unknownRecipient, mailboxFull, virusReported, refused, expired };

  int32_t state = noFailure;
  int32_t action = noAction;
  std::array<TBLOCK, fieldCount> fields;
  TBLOCK recipient;        // of type rfc822
  int32_t statusCode = 0;  // 5.1.1 is 511
  STR recipientText;       // whose remarks are taken out

  void clear() { *this = BLOCKDSN{}; }
  void setContent(TBLOCK report);
};
