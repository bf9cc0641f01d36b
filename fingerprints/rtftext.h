// What an RTF document says without its markup.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct RtfText {
  std::string data;  // all texts in small letters without blanks, also objects in hexadecimal
  std::vector<std::string> templates;  // what it is attached to
  bool hasInnerGroups = false;         // within the data of objects

  // Readers don't agree whether the groups within an object's data belong to it.
  explicit RtfText(std::string_view rtf, bool withInnerGroups = true);
};
