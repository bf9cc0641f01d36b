// Texts in which a backslash escapes the character behind it.
#pragma once

#include <string_view>

// Where the first c stands that isn't escaped, or npos.
size_t findUnescaped(std::string_view text, char c);
