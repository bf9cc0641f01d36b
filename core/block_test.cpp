/*
 * Checks the byte buffer from growth and editing to searching, files and sorting. Several tests
 * carry one buffer through a chain of calls, so the expected contents depend on the steps before
 * them. The file test works in a folder of its own and also needs named pipes and /dev/full from
 * the host.
 */
#include "core/block.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "core/testing.h"

namespace {

TEST(BLOCK, GrowsByItsStep) {
  BLOCK b(0, 1024);
  EXPECT_EQ(b.data(), nullptr);
  EXPECT_TRUE(b.add(toBlock("0123456789")));
  EXPECT_EQ(b.capacity(), 1034u);
  EXPECT_TRUE(b.add('x'));
  EXPECT_EQ(b.capacity(), 1034u);
  EXPECT_TRUE(b.add(b.data(), 0));
  EXPECT_EQ(b.block().view(), "0123456789x");

  BLOCK stepless(0, 0);
  // With step 0 growth rests on doubling and on its minimum of 1.
  for (int i = 0; i < 100; ++i) EXPECT_TRUE(stepless.add(static_cast<uint8_t>(i)));
  EXPECT_EQ(stepless.length(), 100u);
}

TEST(BLOCK, RefusesSizesBeyond32Bits) {
  BLOCK b(16);
  b.add(toBlock("abc"));
  EXPECT_FALSE(b.addSpace(UINT32_MAX - 16));
  // The size is refused before any byte is read, so a pointer to a single byte will do.
  EXPECT_FALSE(b.add(toBlock("x").ptr, UINT32_MAX - 1));
  // Position 3 would append; 4 lies behind the end.
  EXPECT_FALSE(b.add(4, toBlock("x").ptr, 1));
  EXPECT_FALSE(b.remove(1, UINT32_MAX));
  uint32_t pos = 0;
  EXPECT_FALSE(b.has(toBlock("x").ptr, 1, pos, UINT32_MAX));
  EXPECT_EQ(b.capacity(), 16u);
  EXPECT_EQ(b.block().view(), "abc");
}

TEST(BLOCK, CommitsBytesWrittenBehindTheLast) {
  BLOCK b(8);
  b.add('a');
  // Length 1 and capacity 8 leave 7 spare bytes, so committing 3 must not grow the buffer.
  uint8_t* const spare = b.data() + b.length();
  std::copy_n("bcd", 3, spare);
  EXPECT_TRUE(b.add(spare, 3));
  EXPECT_EQ(b.block().view(), "abcd");
  EXPECT_EQ(b.capacity(), 8u);
}

TEST(BLOCK, Edits) {
  BLOCK b;
  b.add(toBlock("adef"));
  EXPECT_TRUE(b.add(1, toBlock("bc").ptr, 2));
  EXPECT_EQ(b.block().view(), "abcdef");
  EXPECT_FALSE(b.remove(4, 3));
  EXPECT_TRUE(b.remove(4, 2));
  // 5 is more than the 4 bytes present, so nothing is removed.
  b.removeEnd(5);
  EXPECT_EQ(b.block().view(), "abcd");
  b.removeEnd(1);
  b.shiftLeft(1);
  EXPECT_EQ(b.block().view(), "bc");
  b.shiftLeft(9);
  EXPECT_EQ(b.length(), 0u);
  // Shifting everything out clears the length but keeps the allocation, unlike reset below.
  EXPECT_NE(b.capacity(), 0u);
  b.reset();
  EXPECT_EQ(b.capacity(), 0u);
}

TEST(BLOCK, Searches) {
  BLOCK b;
  b.add(toBlock("abcabc"));
  uint32_t pos = 99;
  EXPECT_TRUE(b.has(toBlock("bc").ptr, 2, pos, 2));
  EXPECT_EQ(pos, 4u);
  // Looks at 1 and then 3, where the second 'a' stands.
  EXPECT_TRUE(b.has(toBlock("a").ptr, 1, pos, 1, 2));
  EXPECT_EQ(pos, 3u);
  // Looks at 1 and 4, both "bc", and passes over the "ab" at 3.
  EXPECT_FALSE(b.has(toBlock("ab").ptr, 2, pos, 1, 3));
  EXPECT_FALSE(b.has(toBlock("x").ptr, 1, pos, 0));
  EXPECT_TRUE(b.endsBy(toBlock("abcabc").ptr, 6));
  EXPECT_FALSE(b.endsBy(toBlock("xabcabc").ptr, 7));
}

TEST(BLOCK, Files) {
  const TestFolder folder("block");
  const std::string dir = folder, path = folder / "file";
  BLOCK b;
  EXPECT_TRUE(b.saveTo(path.c_str()));
  EXPECT_TRUE(b.loadFrom(path.c_str()));
  EXPECT_EQ(b.length(), 0u);
  b.add(toBlock("one"));
  EXPECT_TRUE(b.saveTo(path.c_str()));
  EXPECT_TRUE(b.saveTo(path.c_str(), true));
  // The file holds "oneone" by now and is appended to the "one" still in the buffer.
  EXPECT_TRUE(b.loadFrom(path.c_str(), 0, true));
  EXPECT_EQ(b.block().view(), "oneoneone");
  EXPECT_TRUE(b.loadFrom(path.c_str(), 2));
  EXPECT_EQ(b.block().view(), "on");
  EXPECT_TRUE(b.loadFrom(path.c_str(), 100));  // the file is shorter
  EXPECT_EQ(BLOCK(path.c_str()).block().view(), "oneone");

  uint32_t size = 0;
  EXPECT_TRUE(BLOCK::IsFile(path.c_str(), &size));
  EXPECT_EQ(size, 6u);
  std::filesystem::remove(path);
  EXPECT_FALSE(BLOCK::IsFile(path.c_str(), &size));
  // The status check fails before the buffer is cleared, so "oneone" survives.
  EXPECT_FALSE(b.loadFrom(path.c_str()));
  EXPECT_EQ(b.block().view(), "oneone");

  // Without a size the pipe is refused before it is opened; opening it would wait for a writer.
  ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
  EXPECT_FALSE(b.loadFrom(path.c_str()));
  std::filesystem::remove(path);
  EXPECT_FALSE(b.loadFrom(dir.c_str()));       // a directory
  EXPECT_FALSE(b.loadFrom(dir.c_str(), 100));  // opens, but can't be read
  // The failed read above has emptied the buffer, and an empty one would write nothing and so
  // succeed.
  b.add(toBlock("x"));
  EXPECT_FALSE(b.saveTo("/dev/full"));
}

// Compares the first byte alone, so the second can tell equal records apart.
int byFirstByte(const void* a, const void* b) {
  return *static_cast<const uint8_t*>(a) - *static_cast<const uint8_t*>(b);
}

TEST(BLOCK, HeapSort) {
  for (uint32_t records = 0; records < 40; ++records) {
    BLOCK b;
    // One byte in front, so that the records start at offset 1 and the sort has to respect it.
    b.add('#');
    std::vector<std::string> expected;
    for (uint32_t i = 0; i < records; ++i) {
      // The letters repeat from the 27th record on, which gives equal keys, while the second byte
      // stays unique.
      const uint8_t record[2] = {static_cast<uint8_t>('A' + i * 7 % 26), static_cast<uint8_t>(i)};
      b.add(record, 2);
      expected.emplace_back(record, record + 2);
    }
    uint8_t tmp[2];
    b.heapsort(2, byFirstByte, tmp, -1u, 1);
    std::vector<std::string> sorted;
    for (uint32_t i = 1; i < b.length(); i += 2) sorted.emplace_back(b.data() + i, b.data() + i + 2);
    EXPECT_TRUE(std::is_permutation(sorted.begin(), sorted.end(), expected.begin(), expected.end()));
    EXPECT_TRUE(std::is_sorted(sorted.begin(), sorted.end(),
                               [](const auto& x, const auto& y) { return x[0] < y[0]; }));
  }
  // The order of equal records is visible in results.
  BLOCK b;
  b.add(toBlock("b1a1b2a2b3"));
  uint8_t tmp[2];
  // b1 remains the root while the heap is built, since the equal b3 doesn't displace it. It is
  // therefore the first to be swapped to the end, behind b2 and b3.
  b.heapsort(2, byFirstByte, tmp);
  EXPECT_EQ(b.block().view(), "a1a2b2b3b1");
}

}  // namespace
