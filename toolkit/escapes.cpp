/*
 * Finds a character while stepping over escaped pairs.
 */
#include "toolkit/escapes.h"

size_t findUnescaped(std::string_view text, char c) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\\') {
      // A final backslash just ends the search.
      ++i;
    } else if (text[i] == c) {
      return i;
    }
  }
  return std::string_view::npos;
}
