// Random words that pad a text to deceive statistics, told by their form alone: long runs of words in one
// letter case.
#pragma once

#include "core/tblockvect.h"

// Whether one of the last lines of a body is random letters, or random words with a comma and a full stop by
// turns.
bool checkBodyAntiBayes2006(const TBLOCKVECT& lines);
// How much padding a body or a subject seems to have; 0 for so little that it may be chance.
int32_t bodyAntiBayesState(TBLOCK text);
int32_t subjectAntiBayesState(TBLOCK subject);
// The number of words in runs of at least minRun words in one case, each of minLen to maxLen letters.
int32_t checkAntiBayesBlock(TBLOCK text, uint32_t minLen, uint32_t maxLen, int32_t minRun);
