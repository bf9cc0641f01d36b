// Rewrites a parsed tree into fewer and cheaper elements.
#pragma once

#include "regex/element.h"
#include "regex/zb_regex.h"

// Merges literals, specialises classes, unwraps groups of one element. On an error the root keeps what was
// done so far.
zb_reg_errcode_t optimise_tree(zb_regex_element& root);
