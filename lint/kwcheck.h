// What can be wrong in a compiled dictionary although its text is well formed.
#pragma once

#include <vector>

#include "compiler/kwsource.h"

// Reports rules that don't parse, patterns that don't compile, lines without the name they need, names of
// sections and rules that don't exist and sections that nothing asks for. `image` is what `source` was
// compiled to.
void checkKeywords(const KwSource& source, const BLOCK& image, std::vector<KwReport>& reports);
