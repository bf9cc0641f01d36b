// Scanners for e-mail addresses and words in text.
#pragma once

#include "core/tblock.h"
#include "core/tblockvect.h"

// Finds the next address, also with "%40" as its sign. before: the text up to it; text moves behind it, or
// becomes empty when there is none.
bool FindEmail(TBLOCK& text, TBLOCK& before, TBLOCK& email);

// Whether a text is a plausible address: "@" outside quotes, and behind it a host with a dot. local and
// domain (where given) receive its halves.
bool IsMailAddress(TBLOCK text, TBLOCK* local = nullptr, TBLOCK* domain = nullptr);

// Appends the words of text until `words` holds max entries (0: no limit).
void BlockToWords(TBLOCK text, TBLOCKVECT& words, uint32_t max);

// Appends the parts of hyphenated words and words without their elided article, behind TBLOCKVECT::sepBlock.
void ParseDashWords(TBLOCKVECT& words, uint32_t max);
