// One word of a text against one word of a keyword line.
#pragma once

#include "compiler/kwimage.h"
#include "core/tblock.h"
#include "core/tblockvect.h"

// moFound and the tolerances that were used, among those that `options` allow; 0 when the words differ. With
// `prefix` the text may go on behind the keyword. `words` and `index`, the text's place in it, serve keywords
// that are split over two words: index then moves to the second.
uint32_t BlockCompareKeyword(TBLOCK text, TBLOCK keyword, uint32_t options, bool prefix = false,
                             const TBLOCKVECT* words = nullptr, uint32_t* index = nullptr);

// The same for a keyword that may have a star at its start, at both ends or once elsewhere.
uint32_t BlockCompareStarKeyword(TBLOCK text, TBLOCK keyword, uint32_t options,
                                 const TBLOCKVECT* words = nullptr, uint32_t* index = nullptr);
