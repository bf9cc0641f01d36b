/*
 * Checks that the index gives the same answers for scanned and for hashed lists, stays fast on
 * similar short texts, and keeps up with a list that grows between searches. The tests own the
 * strings and hand them out by number, and they append a key themselves when it wasn't found.
 */
#include "core/uniqueindex.h"

#include <gtest/gtest.h>

#include <string>

#include "core/testing.h"

namespace {

TEST(UniqueIndex, FindsTheFirstEqualEntryInListsOfEveryLength) {
  std::vector<std::string> list;
  UniqueIndex index;
  const auto find = [&](std::string_view key, bool exact) {
    return index.find(toBlock(key), exact ? TBLOCK::NoConvTable : TBLOCK::LowerConvTable, list.size(),
                      [&](uint32_t i) {
                        return i % 7 == 3 ? TBLOCK{} : toBlock(list[i]);  // some have no text
                      });
  };
  for (int i = 0; i < 5000; ++i) {
    list.push_back((i % 2 ? "W" : "w") + std::to_string(i / 2));
    // Searching only now and then makes the table take in many entries at once.
    if (i % 61) continue;
    EXPECT_EQ(find("w0", false), 0);
    EXPECT_EQ(find("W0", true), i ? 1 : -1);
    EXPECT_EQ(find("absent", false), -1);
    EXPECT_EQ(find(list.back(), true), i % 7 == 3 ? -1 : i);
  }
  // "W1" is entry 3, one of those without text, so only "w1" at 2 can be found, and only without
  // case.
  EXPECT_EQ(find("W1", true), -1);
  EXPECT_EQ(find("W1", false), 2);
  list.assign(100, "new");
  // Without this the table would count 5000 entries as seen and read none of the 100 new ones.
  index.clear();
  EXPECT_EQ(find("NEW", false), 0);
  EXPECT_EQ(find("w0", false), -1);
}

// Those of three bytes were put side by side.
TEST(UniqueIndex, FindsShortTextsFast) {
  std::vector<std::string> list;
  UniqueIndex index;
  const auto add = [&] {
    for (int i = 0; i < 1 << 18; ++i) {
      // The three bytes together hold all 18 bits of i, so no text repeats.
      const std::string text{static_cast<char>(i), static_cast<char>(i >> 14),
                             static_cast<char>(i >> 6 & ~3)};
      if (index.findOrAdd(toBlock(text), TBLOCK::NoConvTable, list.size(),
                          [&](uint32_t n) { return toBlock(list[n]); }) < 0)
        list.push_back(text);
    }
  };
  EXPECT_LT(secondsFor(add), 5);  // it took minutes
  EXPECT_EQ(list.size(), 1u << 18);
}

TEST(UniqueIndex, TakesInWhatTheListAppends) {
  std::vector<std::string> list;
  UniqueIndex index;
  const auto add = [&](const std::string& key, bool exact) {
    const int64_t found = index.findOrAdd(toBlock(key), exact ? TBLOCK::NoConvTable : TBLOCK::LowerConvTable,
                                          list.size(), [&](uint32_t i) { return toBlock(list[i]); });
    if (found < 0) list.push_back(key);
    return found;
  };
  // The two folds take turns, so each table must also take in entries that were added through the
  // other.
  for (int i = 0; i < 3000; ++i) EXPECT_EQ(add("w" + std::to_string(i), i % 3), -1);
  for (int i = 0; i < 3000; ++i) EXPECT_EQ(add("w" + std::to_string(i), i % 2), i);
  EXPECT_EQ(add("W7", false), 7);
  EXPECT_EQ(add("W7", true), -1);
  EXPECT_EQ(add("W7", true), 3000);
  EXPECT_EQ(add("W7", false), 7);
}

}  // namespace
