/*
 * Keeps keys whose bytes the table owns: newKey folds them into an arena and has HASHTAB's place
 * fill a slot that views the copy. insertData and the counting functions build on newKey and use
 * the slot's data word for a record's address, a caller's value or a count. Slots point into the
 * arena, so both have to be dropped together.
 */
#include "core/hashfile.h"

#include <cstddef>
#include <cstring>

bool HASHFILE::newKey(TBLOCK key, int32_t& idx) {
  idx = -1;
  if (key.empty()) return false;
  const uint32_t h = hash(key);
  const int32_t found = count() ? probe(key, h) : -1;
  if (found >= 0) {
    idx = found;
    if (!(flags & duplicates)) return false;
    key = getBlock(found);  // equal keys share one copy
  } else {
    if (!memory_) memory_ = std::make_unique<std::pmr::monotonic_buffer_resource>();
    auto* copy = static_cast<uint8_t*>(memory_->allocate(key.len, 1));
    const auto& table = fold();
    for (uint32_t i = 0; i < key.len; ++i) copy[i] = table[key[i]];
    key.ptr = copy;
  }
  // This may grow the table and move its slots; key points into the arena, so it stays valid.
  const int32_t placed = place(key, h, 0);
  if (placed < 0) return false;
  idx = placed;
  return true;
}

bool HASHFILE::insert(TBLOCK key) {
  int32_t idx;
  return newKey(key, idx);
}

bool HASHFILE::insertData(TBLOCK key, uintptr_t& data) {
  int32_t idx;
  if (!newKey(key, idx)) {
    if (idx >= 0) data = getData(idx);
    // An empty key passes with data untouched; false means that the table had no room.
    return idx >= 0 || key.empty();
  }
  if (recSize_ > 0) {
    void* record;
    try {
      record = memory_->allocate(recSize_, alignof(std::max_align_t));
    } catch (...) {
      // Otherwise the key would stay behind with data 0 where a record is expected.
      deleteEntry(idx);
      throw;
    }
    std::memset(record, 0, recSize_);
    data = reinterpret_cast<uintptr_t>(record);
  }
  slots_[idx].data = data;
  return true;
}

void HASHFILE::setRecSize(int32_t n) {
  if (!count()) recSize_ = n;
}

void HASHFILE::clear() {
  // Without this test a read-only table would keep its slots while their key bytes are freed.
  if (flags & readOnly) return;
  HASHTAB::clear();
  memory_ = nullptr;
}

void HASHCOUNT::incBlockCount(TBLOCK key, uint32_t n) {
  int32_t idx = findKey(key);
  if (idx < 0 && !newKey(key, idx)) return;
  slots_[idx].data = counts(idx) + n;
}

uint32_t HASHCOUNT::counts(int32_t idx) const {
  return static_cast<uint32_t>(getData(idx));
}

uint32_t HASHCOUNT::stringCount(TBLOCK key) const {
  // An absent key gives slot -1, for which getData returns 0.
  return counts(findKey(key));
}

int HASHCOUNT::compare(int32_t a, int32_t b) const {
  const uint32_t countA = counts(a), countB = counts(b);
  // Counts 3 and 1 give 0 - 1 = -1, so the larger count comes first.
  return (countA < countB) - (countA > countB);
}

void HASHCOUNT::clear() {
  if (flags & readOnly) return;
  HASHFILE::clear();
  // The base clear() has just zeroed flags, so the fold must be set after it.
  flags = asciiLower;
}
