// Rewrites a parsed tree into the form that searches read.
#pragma once

#include "regex/element.h"
#include "regex/zb_regex.h"

// Merges literals, specialises classes, unwraps groups of one element, chooses the pivot. On an error re.root
// keeps what was done so far.
zb_reg_errcode_t optimise_pattern(zb_regex& re);
