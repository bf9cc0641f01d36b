// Texts in which a backslash escapes the character behind it.
#pragma once

#include <string_view>

// Where the first c stands that isn't escaped, or npos.
size_t findUnescaped(std::string_view text, char c);

// Where the string in parentheses opens that is still open at the end of the text, or npos. Parentheses don't
// nest: the first unescaped ")" closes a string.
size_t openString(std::string_view text);
