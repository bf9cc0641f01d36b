// Shows records of an analysis to people, as indented lines. Scans never do.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <span>
#include <string>
#include <string_view>

#include "core/flagset.h"

struct FlagName {
  uint64_t mask;
  std::string_view name;
};

class Dump {
 public:
  explicit Dump(std::FILE* out = stdout) : out_(out) {}

  // Indents what follows by so many blanks more, never by less than none; the blanks from now on.
  int indent(int more);

  // A formatted text of at most 4095 characters, behind "- " when it is an item. `text` leaves the line open.
  [[gnu::format(printf, 3, 4)]] void line(bool item, const char* format, ...);
  [[gnu::format(printf, 3, 4)]] void text(bool item, const char* format, ...);

  // The names of flags of which any bit is set; nothing when there are none.
  void flags(std::string_view label, uint64_t flags, std::span<const FlagName> names);
  void list(std::string_view label, std::span<const std::string> texts);

  // Bytes up to a line end: all, with those that can't be printed as "\x00", or without them.
  void bytes(std::string_view data);
  void printable(std::string_view data);
  // All bytes in lines of about `width` characters; of more than `limit` bytes the first and the last ones.
  void wrapped(std::string_view data, int width);
  void excerpt(std::string_view data, int width, size_t limit);

 private:
  void begin(bool item);
  void write(std::string_view text) { std::fwrite(text.data(), 1, text.size(), out_); }

  std::FILE* out_;
  int indent_ = 0;
};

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

// The names stand at the numbers of the flags.
template <size_t count, class Flag>
void printFlags(Dump& out, FlagSet<Flag> flags, const std::string_view (&names)[count]) {
  std::array<FlagName, count> rows;
  for (size_t i = 0; i < count; ++i) rows[i] = {uint64_t{1} << i, names[i]};
  out.flags("flags: ", flags.bits(), rows);
}
