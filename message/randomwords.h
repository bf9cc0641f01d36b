// Random words and the statistics of characters.
#pragma once

#include "core/tblock.h"

bool IsRussianWord(TBLOCK w);  // shaped like a word of an 8-bit non-Latin charset
int CharFreq(TBLOCK b);        // percentage of vowels among the letters; 50 without letters
int HighCharCount(TBLOCK b);   // percentage of high letters among the distinct ones
bool IsRandomBlock(TBLOCK b);
bool CheckRandomWords(TBLOCK text);
