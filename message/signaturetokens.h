// Tokens that mass mailers add to make each message differ.
#pragma once

#include "core/tblock.h"
#include "dictionary/hstuff.h"

// 0 none; 1 a marker text, 2 a length tag; with strict also 3 unknown trigrams, 4 digits, 5 mixed.
int IsBlockSpamSignature(TBLOCK b, bool strict);
bool IsBlockRandomSignature(TBLOCK token);
// Number of machine-made tokens; chars: their total length.
int RandomStringCount(const HSTUFF* dico, TBLOCK text, int& chars);
