/*
 * Writes into blocks of known capacity to check the exact fit, the refusal of a line that is too
 * long, the text of null and extreme values, and a block without memory.
 */
#include "core/kvdata.h"

#include <gtest/gtest.h>

#include <cstdint>

namespace {

TEST(KVData, LineThatDoesNotFitLeavesNoTrace) {
  BLOCK buffer(10);
  KVData writer(buffer);
  EXPECT_TRUE(writer.writeBlock(toBlock("a"), toBlock("bcdef")));
  // The first line took 9 of the 10 bytes, so the 5 of "a=b" CR LF must be refused without a stray
  // byte.
  EXPECT_FALSE(writer.writeBlock(toBlock("a"), toBlock("b")));
  EXPECT_TRUE(writer.finish());
  EXPECT_EQ(buffer.block().view(), "a=bcdef\r\n");
  EXPECT_EQ(buffer.data()[buffer.length()], 0);
}

TEST(KVData, ShorterLineFitsAfterOneThatDidNotUpToTheLastByte) {
  BLOCK buffer(10);
  KVData writer(buffer);
  // 3 + 1 + 5 + 2 = 11 bytes, one too many; with a digit less the line fits exactly.
  EXPECT_FALSE(writer.writeBlock(toBlock("key"), toBlock("12345")));
  EXPECT_TRUE(writer.writeBlock(toBlock("key"), toBlock("1234")));
  EXPECT_TRUE(writer.finish());
  EXPECT_EQ(buffer.block().view(), "key=1234\r\n");
  EXPECT_EQ(buffer.data()[10], 0);
}

TEST(KVData, StringsAndNumbers) {
  BLOCK buffer(100);
  KVData writer(buffer);
  EXPECT_TRUE(writer.writeString(toBlock("s"), "text"));
  EXPECT_TRUE(writer.writeString(toBlock("none"), nullptr));
  for (int32_t value : {0, -5, INT32_MAX, INT32_MIN}) EXPECT_TRUE(writer.writeTime(toBlock("t"), value));
  EXPECT_TRUE(writer.finish());
  EXPECT_EQ(buffer.block().view(), "s=text\r\nnone=\r\nt=0\r\nt=-5\r\nt=2147483647\r\nt=-2147483648\r\n");
}

TEST(KVData, BufferWithoutMemoryIsAFailure) {
  BLOCK buffer(10);
  buffer.reset();
  KVData writer(buffer);
  EXPECT_FALSE(writer.writeString(toBlock("a"), "b"));
  EXPECT_FALSE(writer.finish());
}

}  // namespace
