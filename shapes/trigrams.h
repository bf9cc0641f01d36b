// How word-like a text is, by its trigrams: three letters in a row, accents and case ignored.
#pragma once

#include <cstdint>

#include "core/hashfile.h"
#include "core/tblock.h"
#include "ostrel_export.h"

// Trigrams that no ordinary word has; 0 for a text of fewer than three different bytes.
OSTREL_EXPORT int BadSeqCount(TBLOCK b);
// Counts each of them by its three bytes.
void CountUnknownTrigramsInto(TBLOCK b, HASHCOUNT& counts);
// Sum of the classes of all trigrams: 0 common, 1 uncommon, 2 rare, 3 in no ordinary word.
OSTREL_EXPORT int DibitWordScore(TBLOCK w);
// Digits, changes of case and letters behind a digit; other bytes between them don't matter.
OSTREL_EXPORT void EdgeCount(TBLOCK b, uint16_t& digits, uint16_t& caseEdges, uint16_t& digitEdges);
