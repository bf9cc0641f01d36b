// What a file is by its first bytes.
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
// Whether readers of PDF documents open it: they pass what stands in front of the first 1024 bytes' mark.
bool isPdf(std::string_view data);
// Whether data are a document that can hold macros, links or further documents.
bool isDocument(std::string_view data);
std::string_view nameOf(FileType type);

// Where the first JPEG or PNG file begins in the data, or npos.
size_t findImage(std::string_view data);
