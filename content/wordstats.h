// Statistics of word lists and of bytes, and letters imitated by punctuation.
#pragma once

#include "core/str.h"
#include "core/tblockvect.h"

int PriceCount(const TBLOCKVECT& words);  // for other programs
int MultiLowersWordCount(const TBLOCKVECT& words, int minRun);
bool SameLetterCount(const TBLOCKVECT& words, int minDistinct, uint32_t minLen);  // for other programs
// 0-9, A-Z, a-z for 0 to 61; 'z' above.
char GetCountChar(uint32_t n);
// For each byte value its count letter, and whether it occurs (256 characters each).
void GetBlockCharAdn(TBLOCK block, STR& counts, STR& presence);
void CheckForgedChars(WBLOCK text);
// Words of an invisible text: two letters and more, without signs.
uint32_t CountHiddenWords(TBLOCK text);
