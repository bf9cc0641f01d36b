// What a text must hold for a pattern to match it.
#pragma once

#include <string>
#include <vector>

#include "regex/zb_regex.h"

// Literals of which every match holds at least one, whatever its case: ASCII in lower case. None when nothing
// is known.
std::vector<std::string> needed_literals(const zb_regex& re);
