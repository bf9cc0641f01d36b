#include "toolkit/reader.h"

#include <gtest/gtest.h>

using namespace std::string_view_literals;

namespace {

TEST(ReaderTest, ReadsNumbersInBothOrders) {
  Reader reader("\x01\x02\x03\x84\x05\x06\x07\x88\x09\x0A\x0B\x0C\x0D\x0E\x0F"sv);
  uint64_t big = 0;
  uint32_t middle = 0;
  uint16_t small = 0;
  uint8_t byte = 0;
  EXPECT_TRUE(reader.read(big));
  EXPECT_TRUE(reader.read(middle, std::endian::big));
  EXPECT_TRUE(reader.read(small));
  EXPECT_TRUE(reader.read(byte));
  EXPECT_EQ(big, 0x8807060584030201u);
  EXPECT_EQ(middle, 0x090A0B0Cu);
  EXPECT_EQ(small, 0x0E0D);
  EXPECT_EQ(byte, 0x0F);
  EXPECT_EQ(reader.left(), 0u);
}

TEST(ReaderTest, FailsWithoutMoving) {
  const std::string_view data = "\x02\0\0\0ab\x03\0\0\0cd"sv;
  uint16_t number = 7;
  std::string_view bytes = "before";
  for (const size_t offset : {data.size() - 1, data.size(), data.size() + 1, SIZE_MAX}) {
    Reader reader(data, offset);
    EXPECT_FALSE(reader.read(number));
    EXPECT_FALSE(reader.read(bytes, 2));
    EXPECT_FALSE(reader.skip(UINT64_MAX));
    EXPECT_FALSE(reader.expect<uint16_t>(0));
    EXPECT_FALSE(reader.readCounted(bytes));
    EXPECT_FALSE(reader.readTerminated(bytes));
    EXPECT_EQ(reader.offset(), offset);
  }
  EXPECT_EQ(number, 7);
  EXPECT_EQ(bytes, "before");

  Reader reader(data);
  EXPECT_FALSE(reader.expect<uint16_t>(3));  // an optional record that is absent
  EXPECT_TRUE(reader.readCounted(bytes));
  EXPECT_EQ(bytes, "ab");
  EXPECT_FALSE(reader.readCounted(bytes));
  EXPECT_EQ(reader.offset(), 6u);
  EXPECT_TRUE(reader.expect<uint16_t>(3));
  EXPECT_TRUE(reader.readTerminated(bytes));
  EXPECT_EQ(bytes, "");
  EXPECT_TRUE(reader.skip(1));
  EXPECT_EQ(reader.rest(), "cd");
}

TEST(ReaderTest, MeasuresTextsOf16BitUnits) {
  EXPECT_EQ(utf16Size("A\0\0\0B\0"sv, true), 4u);
  EXPECT_EQ(utf16Size("\0A\0\0"sv, true), 4u);
  EXPECT_EQ(utf16Size("A\0B\0C"sv, false), 4u);
  EXPECT_EQ(utf16Size("A\0B\0\0"sv, true), 0u);
}

}  // namespace
