// UniqueIndex: tells in constant time, however hostile the texts, whether a growing list holds an equal text.
// Lists without repeats (addresses, hosts, links) are built with it; short lists are simply scanned.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "core/tblock.h"

class UniqueIndex {
 public:
  using Entry = std::function<TBLOCK(uint32_t)>;
  using Fold = CharTable<uint8_t>;  // that lasts

  // The lowest index of an entry equal to key (same length and bytes, through the fold), or -1; a null
  // pointer equals nothing. `entry(i)` gives entry i of the list's `count`. The list may have grown since the
  // last call; after any other change of it call clear().
  int64_t find(TBLOCK key, const Fold& fold, uint32_t count, const Entry& entry) {
    return search(key, fold, count, entry, false);
  }
  // The same for a list to which the caller appends the key when this gives -1.
  int64_t findOrAdd(TBLOCK key, const Fold& fold, uint32_t count, const Entry& entry) {
    return search(key, fold, count, entry, true);
  }
  void clear();

 private:
  static constexpr uint32_t kScanned = 64;  // lists up to this length need no index
  struct Slot {
    uint32_t hash = 0;
    uint32_t number = 0;  // 0: free, else the entry's index + 1
  };
  struct Table {
    const Fold* fold;
    std::vector<Slot> slots;  // open addressing, at most half full
    uint32_t indexed = 0;     // entries of the list seen so far
    void grow(size_t size);
  };
  int64_t search(TBLOCK key, const Fold& fold, uint32_t count, const Entry& entry, bool adds);
  Table& tableOf(const Fold& fold);

  std::vector<Table> tables_;  // none for a short list, since lists are many
};
