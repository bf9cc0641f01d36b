// BLOCKRECEIVED: one Received value, split into its parts. Its views point into the header.
#pragma once

#include "core/str.h"
#include "core/tblock.h"
#include "regex/regexpool.h"

struct BLOCKRECEIVED {
  BLOCKRECEIVED() = default;
  BLOCKRECEIVED(TBLOCK text, const REGEXPOOL* pool) { parse(text, pool); }
  void parse(TBLOCK text, const REGEXPOOL* pool);

  TBLOCK getFieldDomain(TBLOCK part) const;  // of the host named first in it
  bool isSmtpComment() const;                // a server's remark, not a relay hop

  STR shape;  // written by RECEIVEDWARE
  TBLOCK source, fromPart, byPart, viaPart, withPart, idPart, forPart, datePart;
  TBLOCK fromIp;
  bool leadingText = false;  // text other than a comment before the first keyword
};

// Reads the next atom of a Received value.
TBLOCK nextReceivedAtom(TBLOCK& rest);
// Keyword of an atom: 0 from, 1 by, 2 via, 3 with, 4 id, 5 for, 6 ";", 7 through; -1 none.
int receivedKeyword(TBLOCK atom);
