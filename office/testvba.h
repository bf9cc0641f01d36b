// Builds VBA projects for tests.
#pragma once

#include <string>
#include <vector>

#include "office/testcompound.h"
#include "toolkit/testzip.h"

// A source as offices pack it, here without saving anything.
inline std::string testVbaSource(const std::string& source) {
  // Behind the mark 1 come chunks, each with a header of two bytes. A zero byte before every 8
  // bytes says that all are literal. "abc" becomes 01, 03 B0, 00 and the three letters.
  std::string packed = "\1";
  for (size_t at = 0; at < source.size(); at += 3000) {
    std::string chunk;
    const std::string part = source.substr(at, 3000);
    for (size_t i = 0; i < part.size(); i += 8) chunk += '\0' + part.substr(i, 8);
    // The low 12 bits hold the size less one, so a chunk may have 4096 bytes. 3000 bytes of source
    // make 3375, but 4096 would make 4608.
    packed += le(0xB000 | (chunk.size() - 1), 2) + chunk;
  }
  return packed;
}

inline std::string testWide(const std::string& text) {
  std::string wide;
  for (const char c : text) wide += {c, '\0'};
  return wide;
}

// What the "dir" stream tells about a module, whose names differ only in tests.
struct TestModule {
  // The names below default to this one, which therefore has to be declared first.
  std::string name;
  uint32_t offset = 0;
  std::string streamName = name;
  std::string wideStreamName = testWide(streamName);
  uint16_t type = 0x21;

  // The name opens the module's records and 0x2B closes them, as readRecords() expects.
  std::string record() const {
    const auto counted = [](uint16_t id, const std::string& bytes) {
      return le(id, 2) + le(bytes.size(), 4) + bytes;
    };
    return counted(0x19, name) + counted(0x47, testWide(name)) + counted(0x1A, streamName) +
           counted(0x32, wideStreamName) + counted(0x1C, "") + counted(0x48, "") +
           counted(0x31, le(offset, 4)) + counted(0x1E, le(0, 4)) + counted(0x2C, le(0, 2)) +
           counted(type, "") + counted(0x28, "") + counted(0x2B, "");
  }
};

inline std::string testVbaDir(const std::vector<TestModule>& modules) {
  // "before" is no sound record: its last four letters, as a length, ask for more than there is,
  // and readRecords() goes on at the next name record.
  std::string dir =
      "before" + le(0x0F, 2) + le(2, 4) + le(modules.size(), 2) + le(0x13, 2) + le(2, 4) + le(0, 2);
  for (const TestModule& module : modules) dir += module.record();
  return testVbaSource(dir);
}
