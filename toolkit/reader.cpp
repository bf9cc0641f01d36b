#include "toolkit/reader.h"

size_t utf16Size(std::string_view text, bool terminated) {
  const size_t whole = text.size() - text.size() % 2;
  Purse::pay(whole);
  for (size_t i = 0; i < whole; i += 2) {
    if (!text[i] && !text[i + 1]) return i + 2;
  }
  return terminated ? 0 : whole;
}
