// How word-like a text is, by its letter trigrams.
#pragma once

#include <cstdint>

#include "core/tblock.h"

int BadSeqCount(TBLOCK b);     // trigrams that no ordinary word has
int DibitWordScore(TBLOCK w);  // sum of the rarity classes (0 to 3) of its trigrams
void EdgeCount(TBLOCK b, uint16_t& digits, uint16_t& caseEdges, uint16_t& digitEdges);
