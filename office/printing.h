// What the functions that show documents have in common.
#pragma once

#include <string_view>

#include "toolkit/dump.h"

// An empty text drops the label too, so callers can pass fields unchecked. The count is in bytes:
// "abc" labelled "title" begins with "title (3): ".
inline void printText(Dump& out, const char* label, std::string_view text) {
  if (text.empty()) return;
  out.text(true, "%s (%zu): ", label, text.size());
  out.printable(text);
}

inline void printName(Dump& out, const char* label, std::string_view name) {
  if (name.empty()) return;
  out.text(true, "%s: ", label);
  out.printable(name);
}

inline void printBytes(Dump& out, std::string_view data) {
  constexpr int width = 120;
  if (!data.empty()) out.excerpt(data, width, 600);
}

inline void printData(Dump& out, const char* label, std::string_view data) {
  out.line(true, "%s (%zu):", label, data.size());
  printBytes(out, data);
}

// Unlike printName, this writes its line for empty data as well, with a size of 0; printBytes then
// adds nothing.
inline void printSize(Dump& out, const char* label, std::string_view data) {
  out.line(true, "%s: %zu", label, data.size());
  printBytes(out, data);
}

inline const char* yesNo(bool value) {
  return value ? "yes" : "no";
}
