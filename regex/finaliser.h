// Works out what searches want to know of an optimised tree: its anchors, the pivot, which bytes and literals
// stand where.
#pragma once

#include "regex/element.h"
#include "regex/zb_regex.h"

void finalise_pattern(zb_regex& re);
