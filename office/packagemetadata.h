// The properties that a package keeps in two of its parts.
#pragma once

#include <string_view>

#include "office/package.h"
#include "toolkit/budget.h"

// False when an element is malformed or the budget is spent; sound ones are kept all the same.
bool readCoreProperties(std::string_view part, Budget& budget, ooxml_metadata_s& metadata);
bool readExtendedProperties(std::string_view part, Budget& budget, ooxml_metadata_s& metadata);
