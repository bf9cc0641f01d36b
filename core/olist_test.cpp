/*
 * Uses addresses into an array of letters as elements, so that a list reads as a string, and a
 * guru that records what it is offered. The tests follow indices, count and tail through
 * insertion, removal and purge, and check where an ordered list puts equals.
 */
#include "core/olist.h"

#include <gtest/gtest.h>

#include <string>

namespace {

const char letters[] = "abcdefgh";

std::string content(const OLIST& list) {
  std::string s;
  OITER iterator(&list);
  while (const void* p = iterator.next()) s += *static_cast<const char*>(p);
  return s;
}

struct Remover : OLISTGURU {
  explicit Remover(std::string remove) : victims(std::move(remove)) {}
  bool yes2Remove(const OLIST* list, const void* element, int index) override {
    const char c = *static_cast<const char*>(element);
    offered += c + std::to_string(index);
    // The count keeps its old value while a purge runs, even after removals.
    EXPECT_EQ(list->len(), 4);
    return victims.find(c) != std::string::npos;
  }
  std::string victims, offered;
};

TEST(OList, InsertsAndRemovesAtBothEnds) {
  OLIST list;
  EXPECT_EQ(content(list), "");
  EXPECT_EQ(list.remove(letters), -1);
  EXPECT_EQ(list.insert(&letters[0], true), 0);
  EXPECT_EQ(list.insert(&letters[1], false), 0);
  EXPECT_EQ(list.insert(&letters[2], true), 2);
  // The same pointer may stand in the list twice.
  EXPECT_EQ(list.insert(&letters[1], true), 3);
  EXPECT_EQ(content(list), "bacb");
  // Removes just the first of the two; the other moves from index 3 to 2.
  EXPECT_EQ(list.remove(&letters[1]), 0);
  EXPECT_EQ(list.remove(&letters[1]), 2);
  list.insert(&letters[3], true);  // behind the new last element
  EXPECT_EQ(content(list), "acd");
  EXPECT_EQ(list.len(), 3);
}

TEST(OList, PurgeOffersEachElementAtItsPlace) {
  // An element behind a removed one is offered at the freed index: once b and c are gone, d comes
  // at 1.
  const struct {
    const char *victims, *offered, *left;
  } cases[] = {
      {"", "a0b1c2d3", "abcdh"},
      {"bc", "a0b1c1d1", "adh"},
      {"ad", "a0b0c1d2", "bch"},
      {"abcd", "a0b0c0d0", "h"},
  };
  for (const auto& c : cases) {
    OLIST list;
    for (int i = 0; i < 4; ++i) list.insert(&letters[i], true);
    EXPECT_EQ(list.purge(nullptr), 0);
    Remover guru(c.victims);
    EXPECT_EQ(list.purge(&guru), static_cast<int32_t>(guru.victims.size()));
    EXPECT_EQ(guru.offered, c.offered);
    // Appending shows that tail_ is right even when the purge took the last cell or emptied the
    // list.
    list.insert(&letters[7], true);
    EXPECT_EQ(content(list), c.left);
  }
}

TEST(OList, BaseGuruRemovesNothing) {
  OLIST list;
  list.insert(letters, true);
  OLISTGURU guru;
  EXPECT_EQ(list.purge(&guru), 0);
}

TEST(OrdList, KeepsAnOrderWithEqualsBehindEachOther) {
  struct : ORDLISTGURU {
    bool yes2InsertBefore(const OLIST*, const void* added, const void* existing) override {
      // Only the tens count, so 30 and 31 are equals and 31 goes behind 30: with 10 in front, to
      // index 2.
      return *static_cast<const int*>(added) / 10 < *static_cast<const int*>(existing) / 10;
    }
  } guru;
  const int numbers[] = {30, 10, 31, 20, 11, 40};
  const int32_t places[] = {0, 0, 2, 1, 1, 5};
  ORDLIST list;
  for (int i = 0; i < 6; ++i) EXPECT_EQ(list.insert(&numbers[i], &guru), places[i]);
  std::string order;
  OITER iterator(&list);
  while (const void* p = iterator.next()) order += std::to_string(*static_cast<const int*>(p)) + " ";
  EXPECT_EQ(order, "10 11 20 30 31 40 ");
}

}  // namespace
