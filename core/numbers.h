// Decimal numbers in texts.
#pragma once

#include <cstdint>
#include <string_view>

// The number that a text begins with, after white space and a sign if any; what follows is ignored. 0 when
// there is no digit. Values beyond the type give its limit.
int32_t toInt32(std::string_view text);
int64_t toInt64(std::string_view text);

// The same for a text that is nothing but the number, as settings have it: false, and the limit, beyond 32
// bits; false, and nothing stored, when it isn't a number. A minus sign counts down from 2^32.
bool parseUint32(std::string_view text, uint32_t& value);
