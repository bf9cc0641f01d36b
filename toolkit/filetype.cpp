/*
 * Names a file's type by the first row of a table whose magic begins the data. Row numbers are the
 * values of FileType, which both functions rely on.
 */
#include "toolkit/filetype.h"

#include <algorithm>
#include <iterator>

using namespace std::string_view_literals;

namespace {

struct Row {
  std::string_view name;
  std::string_view magic;
};

// By FileType. The first that fits counts.
constexpr Row types[] = {
    {"compound file", "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"sv},
    {"executable file", "MZ"},
    {"ELF file",
     "\x7F"
     "ELF"},
    {"zip compressed file", "PK"},
    {"RAR compressed file", "Rar!\x1A\x07"},
    {"7z compressed file", "7z\xBC\xAF\x27\x1C"},
    {"PDF file", "%PDF"},
    {"file shortcut file", "L\0"sv},
    {"unix/linux script", "#!"},
    {"JPEG file", "\xFF\xD8"},
    {"PNG file", "\x89PNG\r\n\x1A\n"},
    {"GIF file", "GIF8"},
};
// Catches a missing or surplus row, but not two that are swapped.
static_assert(std::size(types) == static_cast<size_t>(FileType::unknown));

}  // namespace

FileType fileType(std::string_view data) {
  const auto* row = std::find_if(std::begin(types), std::end(types),
                                 [&](const Row& r) { return data.starts_with(r.magic); });
  // When no row fits, find_if gives the end, whose distance of 12 is FileType::unknown. Empty data
  // end there too, since no magic is empty.
  return static_cast<FileType>(row - types);
}

std::string_view nameOf(FileType type) {
  return type < FileType::unknown ? types[static_cast<size_t>(type)].name : "unknown";
}
