/*
 * Exercises key ownership, shared copies, zeroed records and counting through the public
 * functions. Keys are passed as temporary views, and the stored bytes are then read back by slot
 * number. The counting test depends on its order: it starts with an exact fold and changes to a
 * caseless one by calling clear().
 */
#include "core/hashfile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

TEST(HashFile, OwnsFoldedCopiesOfItsKeys) {
  HASHFILE table;
  for (const uint32_t fold : {HASHTAB::lower, HASHTAB::ascii, HASHTAB::asciiLower}) {
    // Set again in each round, because clear() at the end of the last one zeroed it.
    table.flags = fold;
    std::string key = "ABC\xC9";
    int32_t idx, again;
    EXPECT_TRUE(table.newKey(toBlock(key), idx));
    // Overwrites the caller's bytes, so that the lookup below can succeed only through the table's
    // own copy.
    key.assign(key.size(), 'x');
    EXPECT_EQ(table.findKey(toBlock("ABC\xC9")), idx);
    EXPECT_FALSE(table.newKey(toBlock("ABC\xC9"), again));
    EXPECT_EQ(again, idx);
    const char* stored = fold == HASHTAB::lower ? "abc\xE9" : fold == HASHTAB::ascii ? "ABCE" : "abce";
    EXPECT_EQ(table.getBlock(idx).view(), stored);
    EXPECT_FALSE(table.newKey({}, again));
    EXPECT_EQ(again, -1);
    table.clear();
    EXPECT_EQ(table.count(), 0);
  }
}

TEST(HashFile, EqualKeysShareOneCopy) {
  HASHFILE table;
  table.flags = HASHTAB::duplicates;
  int32_t first, second;
  EXPECT_TRUE(table.newKey(toBlock("a"), first));
  EXPECT_TRUE(table.newKey(toBlock("a"), second));
  EXPECT_NE(first, second);
  EXPECT_EQ(table.getBlock(first).ptr, table.getBlock(second).ptr);
  table.deleteEntry(first);
  // The second key stands behind the slot just deleted, so the search has to pass over that slot.
  EXPECT_EQ(table.findKey(toBlock("a")), second);
}

TEST(HashFile, GivesEveryNewKeyAZeroedRecord) {
  HASHFILE table;
  table.setRecSize(sizeof(uint64_t));
  uintptr_t one = 5, again = 5;
  EXPECT_TRUE(table.insertData(toBlock("a"), one));
  EXPECT_EQ(*reinterpret_cast<uint64_t*>(one), 0u);
  table.setRecSize(-1);  // too late
  EXPECT_TRUE(table.insertData(toBlock("a"), again));
  EXPECT_EQ(again, one);
  // The record size was not changed above, so this key gets a record too.
  EXPECT_TRUE(table.insertData(toBlock("b"), again));
  EXPECT_EQ(*reinterpret_cast<uint64_t*>(again), 0u);
  EXPECT_NE(again, one);
  // An empty key is accepted without a slot, and its data argument is left alone.
  EXPECT_TRUE(table.insertData({}, one));

  HASHFILE plain;
  uintptr_t value = 5;
  EXPECT_TRUE(plain.insertData(toBlock("a"), value));
  value = 6;
  // Without a record size the first value, 5, is what the slot holds; it replaces the 6 passed
  // here.
  EXPECT_TRUE(plain.insertData(toBlock("a"), value));
  EXPECT_EQ(value, 5u);
}

TEST(HashCount, CountsAndOrdersKeys) {
  HASHCOUNT counter;
  counter.incBlockCount(toBlock("Foo"));
  counter.incBlockCount(toBlock("foo"));
  // Flags are still 0 here, so the two spellings are different keys.
  EXPECT_EQ(counter.count(), 2);

  counter.clear();
  for (const char* key : {"Foo", "foo", "FOO", "bar"}) counter.incBlockCount(toBlock(key));
  // Three spellings now fold to "foo", which leaves two keys with counts 3 and 1.
  EXPECT_EQ(counter.count(), 2);
  const int32_t foo = counter.findKey(toBlock("foo")), bar = counter.findKey(toBlock("bar"));
  EXPECT_EQ(counter.getBlock(foo).view(), "foo");
  EXPECT_EQ(counter.counts(foo), 3u);
  EXPECT_EQ(counter.stringCount(toBlock("absent")), 0u);
  EXPECT_LT(counter.compare(foo, bar), 0);
  EXPECT_GT(counter.compare(bar, foo), 0);
  EXPECT_EQ(counter.compare(foo, foo), 0);

  // The count is 1 already, so this brings it to exactly UINT32_MAX, and one more wraps it to 0.
  counter.incBlockCount(toBlock("bar"), UINT32_MAX - 1);
  EXPECT_EQ(counter.counts(bar), UINT32_MAX);
  // Holds only if counts are compared unsigned: as a signed number this one would be -1 and sort
  // behind 3.
  EXPECT_LT(counter.compare(bar, foo), 0);
  counter.incBlockCount(toBlock("bar"));
  EXPECT_EQ(counter.counts(bar), 0u);
}

}  // namespace
