// A pattern that an address and its like share.
#pragma once

#include "core/str.h"
#include "dictionary/hstuff.h"

void GetEmailRegex(TBLOCK text, const HSTUFF& dico, STR& pattern);
