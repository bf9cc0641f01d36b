// Searches a text for a compiled pattern.
//
// The element that the optimiser chose, the pivot, is looked for first; from each of its places the elements
// before it are matched leftwards and those after it rightwards. A pattern that ends in $ is first tried
// leftwards from the end of the text.
//
// Two limits end a search without a decision: 1000 failed repetitions at one place of the pivot, and steps
// that grow with the length of the text.
#pragma once

#include <cstdint>

#include "regex/zb_regex.h"

// `work` grows by what the search cost, in bytes passed over in a simple loop. Without it a hard search pays
// for itself.
zb_reg_errcode_t search_text(const zb_regex& re, const uint8_t* text, uint32_t len, uint32_t nmatch,
                             zb_regmatch_t* pmatch, uint64_t* work = nullptr);
