// What a file within an Office document is by its first bytes, as documents are described by it.
#pragma once

#include <cstdint>
#include <string_view>

enum class FileType : uint32_t {
  compound = 0,  // OLE2
  executable = 1,
  elf = 2,
  zip = 3,
  rar = 4,
  sevenZip = 5,
  pdf = 6,
  shortcut = 7,
  script = 8,
  jpeg = 9,
  png = 10,
  gif = 11,
  unknown = 12,
};

FileType fileType(std::string_view data);
std::string_view nameOf(FileType type);
