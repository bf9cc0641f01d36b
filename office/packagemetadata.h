// The properties that a package keeps in two of its parts.
#pragma once

#include <string_view>

#include "office/package.h"

// False when an element is malformed; sound ones are kept all the same.
bool readCoreProperties(std::string_view part, ooxml_metadata_s& metadata);
bool readExtendedProperties(std::string_view part, ooxml_metadata_s& metadata);
