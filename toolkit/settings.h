// Settings that a text file of lines "key = value" can change.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

struct Setting {
  std::string_view name;  // matched without regard to case
  // What holds the value, or a function that takes it and tells whether it will do.
  std::variant<bool*, uint32_t*, std::function<bool(std::string_view)>> target;
  uint32_t least = 0;  // of a number; smaller ones are refused
};

// False when the file can't be opened, and at the first line that isn't accepted; earlier ones hold then.
// Lines that are empty or begin with "#" are skipped; a value ends at white space.
bool readSettings(std::span<const Setting> settings, const char* path);

// A value that is a list: the texts between its commas, blanks included. Empty ones don't count.
std::vector<std::string> splitAtCommas(std::string_view text);
