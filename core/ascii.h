// Classes and comparisons of characters as the C locale has them, whatever the host's locale says.
#pragma once

#include <algorithm>
#include <string_view>

// Objects, so that algorithms inline them.
inline constexpr auto isSpace = [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); };
inline constexpr auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
inline constexpr auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };

constexpr bool isGraph(char c) {
  return c > ' ' && c < '\x7F';
}
constexpr bool isPrint(char c) {
  return c >= ' ' && c < '\x7F';
}
constexpr char toLower(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
}
constexpr char toUpper(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c;
}
// The value of a hexadecimal digit, -1 for any other character.
constexpr int hexValue(char c) {
  if (isDigit(c)) return c - '0';
  const char lower = toLower(c);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

constexpr bool isBlank(std::string_view text) {
  return std::all_of(text.begin(), text.end(), isSpace);
}
constexpr bool equalsNoCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return toLower(x) == toLower(y); });
}
constexpr bool startsWithNoCase(std::string_view text, std::string_view start) {
  return equalsNoCase(text.substr(0, start.size()), start);
}
constexpr bool endsWithNoCase(std::string_view text, std::string_view end) {
  return text.size() >= end.size() && equalsNoCase(text.substr(text.size() - end.size()), end);
}
