// UniqueIndex: tells in constant time, however hostile the texts, whether a growing list holds an equal text.
// Lists without repeats (addresses, hosts, links) are built with it; short lists are simply scanned.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "core/compare.h"
#include "core/tblock.h"

class UniqueIndex {
 public:
  using Entry = std::function<TBLOCK(uint32_t)>;

  explicit UniqueIndex(const CharTable<uint8_t>& fold = syntax::fold) : fold_(&fold) {}

  // The lowest index of an entry equal to key (same length and bytes, through the fold unless exact),
  // or -1; a null pointer equals nothing. `entry(i)` gives entry i of the list's `count`. The list may have
  // grown since the last call; after any other change of it call clear().
  int64_t find(TBLOCK key, bool exact, uint32_t count, const Entry& entry) {
    return search(key, exact, count, entry, false);
  }
  // The same for a list to which the caller appends the key when this gives -1.
  int64_t findOrAdd(TBLOCK key, bool exact, uint32_t count, const Entry& entry) {
    return search(key, exact, count, entry, true);
  }
  void clear();

 private:
  static constexpr uint32_t kScanned = 64;  // lists up to this length need no index
  struct Slot {
    uint32_t hash = 0;
    uint32_t number = 0;  // 0: free, else the entry's index + 1
  };
  struct Table {
    std::vector<Slot> slots;  // open addressing, at most half full
    uint32_t indexed = 0;     // entries of the list seen so far
    void grow(size_t size);
  };
  int64_t search(TBLOCK key, bool exact, uint32_t count, const Entry& entry, bool adds);

  const CharTable<uint8_t>* fold_;
  std::vector<Table> tables_;  // folded, exact; none for a short list, since lists are many
};
