// Documents that offices save as text, in XML or as a web page with its parts (MIME).
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "toolkit/budget.h"

// The compound files in such a text: its macros are among them. They stand there in base64, some packed.
std::vector<std::string> compoundFilesIn(std::string_view text, Budget& budget);
