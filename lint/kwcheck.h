// What can be wrong in a compiled dictionary although its text is well formed.
#pragma once

#include <vector>

#include "compiler/kwsource.h"
#include "dictionary/hstuff.h"

// Reports rules that don't parse, patterns that don't compile, lines that can never fit or lack the name they
// need or stand twice, names of sections and rules that don't exist, patches that don't fit and sections that
// nothing asks for. `image` is what `source` was compiled to. `base`, where given, is the dictionary that it
// is added to.
void checkKeywords(const KwSource& source, const BLOCK& image, const HSTUFF* base,
                   std::vector<KwReport>& reports);
