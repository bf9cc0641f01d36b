// What in a regular expression means something else here than its writer will think.
#pragma once

#include <string>

#include "core/tblock.h"
#include "regex/regex.h"

// Empty when there is nothing to tell.
std::string faultOfPattern(TBLOCK pattern);
// Whether one of its alternatives needs nothing and is found everywhere.
bool fitsEveryText(const REGEX& pattern);
// The same for a criterion's pattern that has swallowed the next criterion.
std::string faultOfJoint(TBLOCK pattern);
