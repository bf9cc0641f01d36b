/*
 * Checks types by their first bytes, including data too short for a magic, and names at and beyond
 * the table's end.
 */
#include "toolkit/filetype.h"

#include <gtest/gtest.h>

using namespace std::string_view_literals;

namespace {

TEST(FileTypeTest, KnowsFilesByTheirFirstBytes) {
  EXPECT_EQ(fileType("PK"), FileType::zip);
  EXPECT_EQ(fileType("P"), FileType::unknown);
  EXPECT_EQ(fileType(""), FileType::unknown);
  // The suffix keeps the zero byte, at which a plain literal would end.
  EXPECT_EQ(fileType("L\0"sv), FileType::shortcut);
  EXPECT_EQ(fileType("\xFF\xD8\xFF"), FileType::jpeg);
  EXPECT_EQ(fileType("\x7F"
                     "ELF"),
            FileType::elf);
  EXPECT_EQ(nameOf(FileType::gif), "GIF file");
  EXPECT_EQ(nameOf(FileType{13}), "unknown");
}

}  // namespace
