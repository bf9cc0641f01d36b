#pragma once

#include <string_view>

#include "core/str.h"

// Appends what the summary of an Office document, a stream of properties, tells of its code page and its
// count of characters. False, and nothing appended, when the stream is damaged.
bool describeSummary(std::string_view stream, STR& fingerprint);
