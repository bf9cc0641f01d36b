// Lines that a section has twice.
#pragma once

#include <vector>

#include "compiler/kwsource.h"
#include "dictionary/hstuff.h"

// Reports those of `own`, the image of `source`, that `all` has more than once. `all` is `base`, or nothing,
// with the lines of `own` in it: what a patch removes before it adds the same anew stands there once.
void checkDoubles(const KwSource& source, const TQKFILE& own, const HSTUFF& all, const HSTUFF* base,
                  std::vector<KwReport>& reports);
