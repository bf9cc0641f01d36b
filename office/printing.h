// What the functions that show documents have in common.
#pragma once

#include <array>
#include <string_view>

#include "core/flagset.h"
#include "toolkit/dump.h"

// The names stand at the numbers of the flags.
template <size_t count, class Flag>
void printFlags(Dump& out, FlagSet<Flag> flags, const std::string_view (&names)[count]) {
  std::array<FlagName, count> rows;
  for (size_t i = 0; i < count; ++i) rows[i] = {uint64_t{1} << i, names[i]};
  out.flags("flags: ", flags.bits(), rows);
}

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

inline void printSize(Dump& out, const char* label, std::string_view data) {
  out.line(true, "%s: %zu", label, data.size());
  printBytes(out, data);
}

inline const char* yesNo(bool value) {
  return value ? "yes" : "no";
}

// Indents what is printed while it lives.
class Indented {
 public:
  explicit Indented(Dump& out) : out_(out) { out_.indent(2); }
  ~Indented() { out_.indent(-2); }
  Indented(const Indented&) = delete;
  Indented& operator=(const Indented&) = delete;

 private:
  Dump& out_;
};
