// Random words and the statistics of characters.
#pragma once

#include "core/tblock.h"
#include "ostrel_export.h"

OSTREL_CONSTANT int NonLatinWordMinLen = 5;
OSTREL_CONSTANT int NonLatinWordMaxLen = 20;

// Shaped like a word of a non-Latin script in an 8-bit charset.
OSTREL_EXPORT bool IsRussianWord(TBLOCK w);
// Percentage of vowels among the ASCII letters; 50 without any.
OSTREL_EXPORT int CharFreq(TBLOCK b);
// Percentage of letters above 0xBF among the distinct ones: tells the alphabet of a text.
OSTREL_EXPORT int HighCharCount(TBLOCK b);
// A word of random letters; whether a text has one. Hosts pass a second argument, which isn't used.
OSTREL_EXPORT bool IsRandomBlock(TBLOCK b, int = 0);
OSTREL_EXPORT bool CheckRandomWords(TBLOCK text, int = 0);
