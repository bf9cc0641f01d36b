/*
 * Pins down what callers can observe of the slot table: results on an empty table, exact slot
 * order, folds, prefix search, deletion, collisions and the limits of growth. The table holds
 * views only, so generated keys live in containers that don't move their strings while the table
 * uses them. Expected sizes follow from the slot count, which is the capacity plus a quarter plus
 * one.
 */
#include "core/hashtab.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <deque>
#include <limits>
#include <string>

namespace {

using testing::ElementsAre;

std::string text(TBLOCK b) {
  return std::string(b.view());
}

// Walks with first() and next(), so the result is in slot order, not in order of insertion.
std::vector<std::string> keysInOrder(const HASHTAB& table) {
  std::vector<std::string> keys;
  for (int32_t i = table.first(); i >= 0; table.next(i)) keys.push_back(text(table.getBlock(i)));
  return keys;
}

TEST(HashTab, EmptyTableHoldsNothing) {
  HASHTAB table;
  uintptr_t data = 7;
  // The 7 and the 5 are marks: find() must replace its data with 0, while insertKey() must leave
  // idx alone.
  int32_t idx = 5;
  EXPECT_EQ(table.findKey(toBlock("a")), -1);
  EXPECT_EQ(table.find(toBlock("a"), data), -1);
  EXPECT_EQ(data, 0u);
  EXPECT_EQ(table.first(), -1);
  EXPECT_TRUE(table.longestMatch(toBlock("a")).empty());
  EXPECT_FALSE(table.insertKey({}, 1, idx));
  EXPECT_EQ(idx, 5);
  EXPECT_EQ(table.getKey(0), nullptr);
}

TEST(HashTab, AddsAKeyOnce) {
  HASHTAB table;
  int32_t first, second;
  EXPECT_TRUE(table.insertKey(toBlock("one"), 1, first));
  EXPECT_FALSE(table.insertKey(toBlock("one"), 2, second));
  EXPECT_EQ(first, second);
  // The refused insertion must not replace the stored 1 by its 2.
  EXPECT_EQ(table.getData(first), 1u);
  EXPECT_EQ(table.count(), 1);
  // The first key raises the capacity from 0 to 32, and so the slots to 32 + 8 + 1 = 41.
  EXPECT_EQ(table.space(), 41u * 16 + 52);

  table.flags = HASHTAB::duplicates;
  EXPECT_TRUE(table.insertKey(toBlock("one"), 2, second));
  EXPECT_NE(first, second);
}

// The order is part of reports: it must be the same for ever, on every machine.
TEST(HashTab, OrderOfSlotsNeverChanges) {
  // A deque, because push_back leaves its strings in place; a growing vector would move short ones
  // away from under the table's views.
  std::deque<std::string> keys;
  HASHTAB table;
  const auto grow = [&](size_t n) {
    while (keys.size() < n) {
      keys.push_back("key" + std::to_string(keys.size()));
      // The data is the key's number, which the digest below uses.
      ASSERT_TRUE(table.insert(toBlock(keys.back()), keys.size() - 1));
    }
  };
  grow(12);
  EXPECT_THAT(keysInOrder(table), ElementsAre("key4", "key9", "key1", "key6", "key11", "key3", "key8", "key0",
                                              "key5", "key10", "key2", "key7"));
  EXPECT_EQ(text(table.getBlock(4)), "key4");
  EXPECT_EQ(text(table.getBlock(39)), "key7");

  const std::vector<std::string> twelve = keysInOrder(table);

  grow(100000);
  // Doubling from 32 reaches 131072 as the first capacity that holds 100000 keys; with 32768 + 1
  // more that makes 163841 slots.
  EXPECT_EQ(table.space(), 163841u * 16 + 52);
  uint32_t digest = 0;
  // Mixes each occupied slot's position with its key's number, so one value stands for the whole
  // layout. The unsigned arithmetic wraps by intent.
  for (int32_t i = -1; table.next(i);)
    digest = digest * 31 + i * 7u + static_cast<uint32_t>(table.getData(i));
  EXPECT_EQ(digest, 2298387558u);

  // Nor does it depend on what the table held before.
  table.clear();
  // Also restarts the numbering: grow() names keys by the size of this container, so the same
  // twelve come again.
  keys.clear();
  grow(12);
  EXPECT_EQ(keysInOrder(table), twelve);
}

TEST(HashTab, FoldsKeysAsItsOwnerChose) {
  // In each case "same" must find the stored key and "other" must not. The ascii fold, for one,
  // drops the accent but keeps the case, so "Ete" matches and "ete" doesn't.
  const struct {
    uint32_t fold;
    const char *stored, *same, *other;
  } cases[] = {
      {HASHTAB::exact, "Abc", "Abc", "abc"},
      {HASHTAB::lower, "\xC9TE", "\xE9te", "ete"},
      {HASHTAB::ascii, "\xC9te", "Ete", "ete"},
      {HASHTAB::asciiLower, "\xC9TE", "ete", "et"},
  };
  for (const auto& c : cases) {
    HASHTAB table;
    table.flags = c.fold;
    table.insert(toBlock(c.stored), 1);
    EXPECT_GE(table.findKey(toBlock(c.same)), 0) << c.fold;
    EXPECT_EQ(table.findKey(toBlock(c.other)), -1) << c.fold;
    // This class views the caller's bytes, so the key reads back unfolded.
    EXPECT_EQ(keysInOrder(table), std::vector<std::string>{c.stored});
    table.clear();
    EXPECT_EQ(table.flags, 0u);
    EXPECT_EQ(table.first(), -1);
  }
}

TEST(HashTab, FindsTheLongestPrefix) {
  HASHTAB table;
  table.flags = HASHTAB::lower;
  table.insert(toBlock("ab"), 0);
  table.insert(toBlock("abcd"), 0);
  // The result is cut from the text searched, hence the capitals, although the key was stored in
  // lower case.
  EXPECT_EQ(text(table.longestMatch(toBlock("ABCDEF"))), "ABCD");
  EXPECT_EQ(text(table.longestMatch(toBlock("abc"))), "ab");
  EXPECT_TRUE(table.longestMatch(toBlock("bcd")).empty());
  // Raises the longest key to 6 bytes, so the search now starts with the whole text.
  table.insert(toBlock("abcdef"), 0);
  EXPECT_EQ(text(table.longestMatch(toBlock("abcdef"))), "abcdef");
}

TEST(HashTab, ReusesDeletedSlotsWithoutDoublingKeys) {
  HASHTAB table;
  const TBLOCK key = toBlock("a");
  int32_t idx[3], again;
  table.flags = HASHTAB::duplicates;  // so that the three stand on one probe path
  for (int32_t& i : idx) table.insertKey(key, 0, i);
  table.flags = 0;
  table.deleteEntry(idx[0]);
  // The second deletion finds the slot free already and must not lower the count again.
  table.deleteEntry(idx[0]);
  EXPECT_EQ(table.count(), 2);
  // The first slot is free, but the key still stands behind it. Taking the free slot without
  // searching on would store the key twice.
  EXPECT_FALSE(table.insertKey(key, 0, again));
  EXPECT_EQ(again, idx[1]);
  table.deleteEntry(idx[1]);
  table.deleteEntry(idx[2]);
  // With all three gone, the key takes the first free slot on its path again.
  EXPECT_TRUE(table.insertKey(key, 0, again));
  EXPECT_EQ(again, idx[0]);
}

TEST(HashTab, SearchesEndWhenNoSlotWasEverLeftEmpty) {
  HASHTAB table;
  std::deque<std::string> keys;
  // At most one key is held at a time, so the table stays at 41 slots and no rebuilding removes
  // the deleted marks. A search then has to end by its number of steps.
  for (int i = 0; i < 2000; ++i) {
    int32_t idx;
    ASSERT_TRUE(table.insertKey(toBlock(keys.emplace_back(std::to_string(i))), 0, idx));
    table.deleteEntry(idx);
  }
  EXPECT_EQ(table.count(), 0);
  table.insert(toBlock("there"), 0);
  EXPECT_EQ(table.findKey(toBlock("absent")), -1);
  EXPECT_GE(table.findKey(toBlock("there")), 0);
}

// Keys made to collide stand one behind the other, and yet each is found at once.
TEST(HashTab, CopesWithCollidingKeys) {
  std::vector<std::string> keys(1 << 15);
  // Each of the 15 bits of i picks one of two pairs with the same hash: 97 * 131 + 196 and 98 *
  // 131 + 65 are both 12903. That gives 32768 different keys with one hash.
  for (size_t i = 0; i < keys.size(); ++i)
    for (int bit = 0; bit < 15; ++bit) keys[i] += i >> bit & 1 ? "a\xC4" : "bA";  // equal hashes
  HASHTAB table;
  table.setCapacity(40000);
  // 40000 + 10000 + 1. The capacity is set beforehand so that no growth moves the keys.
  const int32_t slots = 50001;
  int32_t home, idx;
  ASSERT_TRUE(table.insertKey(toBlock(keys[0]), 0, home));
  for (size_t i = 1; i < keys.size(); ++i) {
    ASSERT_TRUE(table.insertKey(toBlock(keys[i]), i, idx));
    ASSERT_EQ(idx, static_cast<int32_t>((home + i) % slots));
  }
  // This key stands 20000 slots behind its home, far beyond kNear, so it is found through the far
  // index.
  EXPECT_FALSE(table.insertKey(toBlock(keys[20000]), 0, idx));
  EXPECT_EQ(table.getData(idx), 20000u);

  table.deleteEntry((home + 10000) % slots);
  EXPECT_EQ(table.findKey(toBlock(keys[10000])), -1);
  // The gap left at 10000 must not hide keys behind it.
  EXPECT_EQ(table.findKey(toBlock(keys[30000])), (home + 30000) % slots);
  table.flags = HASHTAB::duplicates;
  EXPECT_TRUE(table.insertKey(toBlock(keys[30000]), 0, idx));
  // The copy fills the gap, which is nearer to home than slot 30000, and so it becomes the one
  // that is found.
  EXPECT_EQ(idx, (home + 10000) % slots);
  EXPECT_EQ(table.findKey(toBlock(keys[30000])), idx);  // the first of the two

  table.clear();
  table.setCapacity(40000);
  // Fails if clear() leaves entries in the far index.
  EXPECT_EQ(table.findKey(toBlock(keys[30000])), -1);
  EXPECT_TRUE(table.insertKey(toBlock(keys[1]), 0, idx));
  EXPECT_EQ(idx, home);
}

TEST(HashTab, KeepsItsKeysWhenItCannotGrow) {
  HASHTAB table;
  table.insert(toBlock("a"), 1);
  // A quarter more than this maximum doesn't fit 32 bits, so the call is refused before anything
  // changes.
  EXPECT_FALSE(table.setCapacity(std::numeric_limits<int32_t>::max()));
  EXPECT_GE(table.findKey(toBlock("a")), 0);
  // Below the present capacity of 32 nothing is done, and that counts as success.
  EXPECT_TRUE(table.setCapacity(10));
  EXPECT_EQ(table.space(), 41u * 16 + 52);
}

TEST(HashTab, ReadOnlyTableStaysAsItIs) {
  HASHTAB table;
  int32_t idx;
  table.insertKey(toBlock("a"), 1, idx);
  table.flags = HASHTAB::readOnly;
  table.setData(idx, 2);
  table.deleteEntry(idx);
  table.grow();
  table.clear();
  EXPECT_EQ(table.getData(table.findKey(toBlock("a"))), 1u);
  EXPECT_EQ(table.space(), 41u * 16 + 52);

  std::deque<std::string> keys;
  // The flag stops growth but not insertion: keys go in until all 41 slots are taken, one of them
  // by "a". The assertion keeps the loop from running on if growth should happen.
  while (table.insert(toBlock(keys.emplace_back(std::to_string(keys.size()))), 0))
    ASSERT_LT(keys.size(), 100u);
  EXPECT_EQ(table.count(), 41);
  // No slot is empty now, so the search has to stop after one round.
  EXPECT_EQ(table.findKey(toBlock("absent")), -1);
}

}  // namespace
