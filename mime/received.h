// BLOCKRECEIVED: one Received value, split into its parts. Its views point into the header.
#pragma once

#include "core/str.h"
#include "core/tblock.h"
#include "regex/regexpool.h"

// The words that begin the parts of a Received value. The semicolon begins the date.
enum ReceivedKey { rkNone = -1, rkFrom, rkBy, rkVia, rkWith, rkId, rkFor, rkDate, rkThrough };
ReceivedKey receivedKey(TBLOCK word);

struct BLOCKRECEIVED {
  BLOCKRECEIVED() = default;
  BLOCKRECEIVED(TBLOCK text, const REGEXPOOL* pool) { parse(text, pool); }
  void parse(TBLOCK text, const REGEXPOOL* pool);

  // The registered domain of the host named first in a part; empty for addresses.
  TBLOCK getFieldDomain(TBLOCK part) const;  // for other programs
  bool isSmtpComment() const;                // a server's remark, not a relay hop
  // Cuts off the next atom: a word, a special character, a comment or a quoted text.
  static TBLOCK nextAtom(TBLOCK& rest);

  mutable STR shape;  // written by RECEIVEDWARE when first asked for
  TBLOCK source, fromPart, byPart, viaPart, withPart, idPart, forPart, datePart;
  TBLOCK fromIp;             // the last address in fromPart
  bool leadingText = false;  // text other than a comment before the first keyword

 private:
  void setBlockValue(ReceivedKey key, TBLOCK value);
  void parseFromIp();
};
