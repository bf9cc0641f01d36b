#include "toolkit/escapes.h"

size_t findUnescaped(std::string_view text, char c) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\\') {
      ++i;
    } else if (text[i] == c) {
      return i;
    }
  }
  return std::string_view::npos;
}

size_t openString(std::string_view text) {
  for (size_t open = text.find('('); open != text.npos;) {
    const size_t length = findUnescaped(text.substr(open), ')');
    if (length == text.npos) return open;
    open = text.find('(', open + length);
  }
  return text.npos;
}
