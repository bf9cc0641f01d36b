/*
 * Writes indented lines, lists and raw bytes as readable text, all through write(). Lines and
 * lists start with begin(), which puts the current indent and the dash of an item in front. Bytes
 * that can't be printed become escapes of four characters, and excerpt() combines these with
 * wrapping and centred titles.
 */
#include "toolkit/dump.h"

#include <algorithm>
#include <cstdarg>
#include <vector>

#include "core/ascii.h"

namespace {

constexpr size_t longest = 4095;

std::string formatted(const char* format, va_list arguments) {
  char text[longest + 1];
  // Longer texts are cut to 4095 characters; the array has one more for the final zero.
  std::vsnprintf(text, sizeof text, format, arguments);
  return text;
}

std::string shown(char c) {
  if (isPrint(c)) return {c};
  char escape[5];
  // Without the cast a negative char would be widened with its sign and give more than two digits.
  std::snprintf(escape, sizeof escape, "\\x%02x", static_cast<uint8_t>(c));
  return escape;
}

std::string centred(const std::string& title, int width) {
  // Signed, since a title wider than the line gives a negative number, which then counts as no
  // blanks.
  const int blanks = (width - static_cast<int>(title.size())) / 2;
  return std::string(static_cast<size_t>(std::max(blanks, 0)), ' ') + title + "\n";
}

}  // namespace

int Dump::indent(int more) {
  // Stops at 0, as begin() turns the indent into the length of a string.
  return indent_ = std::max(indent_ + more, 0);
}

void Dump::begin(bool item) {
  write(std::string(static_cast<size_t>(indent_), ' ') + (item ? "- " : ""));
}

void Dump::line(bool item, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  begin(item);
  write(formatted(format, arguments) + "\n");
  va_end(arguments);
}

void Dump::text(bool item, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  begin(item);
  write(formatted(format, arguments));
  va_end(arguments);
}

void Dump::flags(std::string_view label, uint64_t flags, std::span<const FlagName> names) {
  if (!flags) return;
  std::vector<std::string> set;
  for (const FlagName& flag : names) {
    // Bits without a name are left out.
    if (flags & flag.mask) set.emplace_back(flag.name);
  }
  list(label, set);
}

void Dump::list(std::string_view label, std::span<const std::string> texts) {
  begin(true);
  write(label);
  for (size_t i = 0; i < texts.size(); ++i) write((i ? ", " : "") + texts[i]);
  write("\n");
}

void Dump::bytes(std::string_view data) {
  for (const char c : data) write(shown(c));
  write("\n");
}

void Dump::printable(std::string_view data) {
  for (const char c : data) {
    if (isGraph(c) || isSpace(c)) write({&c, 1});
  }
  write("\n");
}

void Dump::wrapped(std::string_view data, int width) {
  int column = 0;
  const auto breakBehind = [&](int last) {
    if (column <= last) return;
    write("\n");
    column = 0;
  };
  for (const char c : data) {
    const std::string text = shown(c);
    // An escape isn't split: with a width of 80 the line is broken first when more than 76 columns
    // are used.
    if (text.size() > 1) breakBehind(width - static_cast<int>(text.size()));
    write(text);
    column += static_cast<int>(text.size());
    breakBehind(width);
  }
  // Ends a line that was begun, and writes nothing if there is none.
  breakBehind(0);
}

void Dump::excerpt(std::string_view data, int width, size_t limit) {
  const auto part = [&](const char* which, std::string_view bytes) {
    write(centred("-------- " + std::string(which) + " " + std::to_string(bytes.size()) + " bytes --------",
                  width));
    wrapped(bytes, width);
  };
  part("first", data.substr(0, limit));
  // The parts may overlap: of 150 bytes with a limit of 100, bytes 50 to 99 appear in both.
  if (data.size() > limit) part("last", data.substr(data.size() - limit));
  write(centred(std::string(24, '-'), width));
}
