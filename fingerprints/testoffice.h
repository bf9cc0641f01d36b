// Office documents for tests.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "office/testcompound.h"
#include "office/testvba.h"
#include "toolkit/testzip.h"

// As RTF has objects.
inline std::string testHex(const std::string& file) {
  constexpr char digits[] = "0123456789abcdef";
  std::string text;
  for (const char c : file) text += {digits[c >> 4 & 15], digits[c & 15]};
  return text;
}

// The summary of a document with properties of 32 bits.
inline std::string testSummary(const std::vector<std::pair<uint32_t, uint32_t>>& properties) {
  std::string ids, values;
  const size_t first = 8 + 8 * properties.size();
  for (const auto& [id, value] : properties) {
    ids += le(id, 4) + le(first + values.size(), 4);
    values += le(3, 4) + le(value, 4);
  }
  return std::string(44, '\0') + le(48, 4) + le(first + values.size(), 4) + le(properties.size(), 4) + ids +
         values;
}

// The stream "_VBA_PROJECT" that lists modules, whose sources begin where their streams do.
inline std::string testVbaProject(const std::vector<std::string>& modules) {
  std::string project = le(0x61CC, 2) + std::string(32, '\0') + std::string(6, '\xFF') +
                        std::string(100, '\0') + le(modules.size(), 2);
  for (const std::string& name : modules) {
    project += le(2 * name.size(), 2);
    for (const char c : name) project += {c, '\0'};
    project += le(2, 2) + "id" + le(0, 2) + std::string(10, '\0') + le(0, 2) + std::string(5, '\0') +
               le(0, 4) + std::string(2, '\0');
  }
  return project;
}

// A document with one macro, as offices have kept it since 2000.
inline std::string testProject(const std::string& source) {
  TestCompound file;
  const uint32_t vba = file.storage(u"VBA");
  file.stream(u"PROJECT", "Module=M");
  file.stream(u"dir", testVbaDir({{"M"}}), vba);
  file.stream(u"M", testVbaSource(source), vba);
  return file.build();
}
