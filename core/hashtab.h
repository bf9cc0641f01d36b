// HASHTAB: an open-addressing table from byte keys to one data word, through one of four folds. The order of
// its slots shows in results, so hash, growth and probing never change. Threads may read one table together
// while none writes it.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "core/tblock.h"

struct HASHKEY {
  static constexpr int32_t kEmpty = -1, kDeleted = -2;
  int32_t index = kEmpty;  // an occupied slot holds its own position
  uint32_t hash = 0;
  TBLOCK key;
  uintptr_t data = 0;  // a pointer, a count or a 32-bit value, as the owner decides
};

class HASHTAB {
 public:
  enum Fold : uint32_t { exact = 0, lower = 1, ascii = 2, asciiLower = 3 };
  static constexpr uint32_t readOnly = 4, duplicates = 8;  // flags beside the fold

  HASHTAB() = default;
  HASHTAB(const HASHTAB&) = delete;
  HASHTAB& operator=(const HASHTAB&) = delete;
  HASHTAB(HASHTAB&& other) noexcept { swap(other); }
  HASHTAB& operator=(HASHTAB&& other) noexcept {
    swap(other);
    return *this;
  }
  virtual ~HASHTAB() = default;

  uint32_t flags = 0;  // a fold and flags; clear() resets them all
  int32_t count() const { return count_; }

  // Adds a view of the key: its bytes stay the caller's. False with the key's slot when it is there already
  // (unless duplicates); false, idx untouched, for an empty key and when the table can't grow.
  bool insertKey(TBLOCK key, uintptr_t data, int32_t& idx);
  bool insert(TBLOCK key, uintptr_t data);
  int32_t findKey(TBLOCK key) const;                // the slot, or -1
  int32_t find(TBLOCK key, uintptr_t& data) const;  // data is 0 when absent
  TBLOCK longestMatch(TBLOCK text) const;  // the longest prefix of text that is a key; for other programs

  const HASHKEY* getKey(int32_t idx) const;
  TBLOCK getBlock(int32_t idx) const;
  uintptr_t getData(int32_t idx) const;
  void setData(int32_t idx, uintptr_t data);

  // for (int32_t i = t.first(); i >= 0; t.next(i)): the occupied slots in order; next(-1) starts over.
  int32_t first() const;
  bool next(int32_t& idx) const;
  bool nextSame(int32_t& idx) const;  // for other programs
  bool compareKeys(TBLOCK key, const HASHKEY* slot) const;

  void grow();
  // Never shrinks. False, the table as it was, when that is too much.
  bool setCapacity(int32_t n);
  void clearKey(HASHKEY* slot);
  virtual void clear();  // as new, so that the order of the next keys doesn't tell of these
  void deleteEntry(int32_t idx);
  void compress() { setCapacity(count_); }  // for other programs
  uint32_t space() const;                   // as it is reported to hosts

 protected:
  const CharTable<uint8_t>& fold() const;
  uint32_t hash(TBLOCK key) const;
  int32_t probe(TBLOCK key, uint32_t hash) const;  // findKey with the hash known
  // Fills the first free slot for a key that isn't there; -1 when the table is full and can't grow.
  int32_t place(TBLOCK key, uint32_t hash, uintptr_t data);

  std::vector<HASHKEY> slots_;

 private:
  void swap(HASHTAB& other) noexcept;

  // Whoever knows the hash can crowd his keys into one part of the table. So keys that would stand kNear
  // slots or more behind their home slot get an index of their own, and free slots are found by a bit map.
  static constexpr uint32_t kNear = 128;
  uint32_t home(uint32_t hash) const;
  uint32_t after(uint32_t i) const { return i + 1 == slots_.size() ? 0 : i + 1; }
  uint32_t nextFree(uint32_t i) const;
  void freeAll();

  std::unordered_multimap<uint32_t, int32_t> far_;  // secret hash of the key, slot
  std::vector<uint64_t> used_;                      // a bit for each slot, set when occupied
  int32_t capacity_ = 0;
  int32_t count_ = 0;
  uint32_t longestKey_ = 0;  // no key is longer
};
