// Tokens that mass mailers add to make each message differ.
#pragma once

#include "core/tblock.h"
#include "dictionary/hstuff.h"
#include "ostrel_export.h"

// Judges a text by its last word that tells: 1 a marker text, 2 a length tag; with strict also 3 unknown
// trigrams, 4 more than 15 digits, 5 letters between digits. 0 none.
OSTREL_EXPORT int IsBlockSpamSignature(TBLOCK b, int strict);
bool IsBlockRandomSignature(TBLOCK token);
// Number of machine-made tokens; chars: their total length. None without a dictionary.
OSTREL_EXPORT int RandomStringCount(const HSTUFF* dico, TBLOCK text, int& chars);
