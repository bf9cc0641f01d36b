// A pattern that an address text and its like share, whatever the names in it.
#pragma once

#include "core/str.h"
#include "dictionary/hstuff.h"

// Replaces `pattern`. Separators stay. A word becomes its runs: capitals m, u, U (1, 2, more), lower-case
// letters c, l, L, digits n, d, D. Where it begins or ends with an earlier word it refers to it: "w0" is the
// first, "W0" the first to the letter, not all in lower case. Top-level domains and the users that the
// dictionary lists ("AdnEmailUsers") are written out.
void GetEmailRegex(TBLOCK text, const HSTUFF& dico, STR& pattern);
