/*
 * Finds equal texts by scanning a short list and by hash tables for a longer one, with a table for
 * each fold in use. A table stores hashes and entry numbers but no texts, so it reads these back
 * through the caller's entry function. Each search first takes in what the list has gained since
 * that table was last used.
 */
#include "core/uniqueindex.h"

#include <bit>

#include "core/secrethash.h"

// size must be a power of two, as it serves as a mask. The stored hashes suffice to place the
// slots again.
void UniqueIndex::Table::grow(size_t size) {
  std::vector<Slot> old(size);
  old.swap(slots);
  for (const Slot& slot : old) {
    if (!slot.number) continue;
    size_t i = slot.hash & (size - 1);
    while (slots[i].number) i = (i + 1) & (size - 1);
    slots[i] = slot;
  }
}

UniqueIndex::Table& UniqueIndex::tableOf(const Fold& fold) {
  // Folds are told apart by address, not by contents.
  for (Table& table : tables_)
    if (table.fold == &fold) return table;
  tables_.push_back({&fold, {}, 0});
  return tables_.back();
}

int64_t UniqueIndex::search(TBLOCK key, const Fold& fold, uint32_t count, const Entry& entry, bool adds) {
  if (!key.ptr) return -1;
  const auto equal = [&](TBLOCK a, TBLOCK b) {
    return a.len == b.len && b.ptr && TBLOCK::EqualFolded(a, b, fold);
  };
  if (count <= kScanned) {
    for (uint32_t i = 0; i < count; ++i)
      if (equal(key, entry(i))) return i;
    return -1;
  }

  Table& table = tableOf(fold);
  std::vector<Slot>& slots = table.slots;
  uint32_t& indexed = table.indexed;
  // With 65 entries this makes 512 slots, enough until the list has more than 256. Free slots
  // always remain, so probing ends.
  if (slots.size() < size_t{count} * 2) table.grow(std::bit_ceil(size_t{count} * 4));
  // The slot that holds a text equal to b, or the free one where it belongs.
  const auto slotOf = [&](TBLOCK b, uint32_t hash) -> Slot& {
    const size_t mask = slots.size() - 1;
    size_t i = hash & mask;
    while (slots[i].number && !(slots[i].hash == hash && equal(b, entry(slots[i].number - 1))))
      i = (i + 1) & mask;
    return slots[i];
  };
  for (; indexed < count; ++indexed) {
    const TBLOCK b = entry(indexed);
    if (!b.ptr) continue;
    const uint32_t hash = secretHash(b, fold);
    Slot& slot = slotOf(b, hash);
    // A repeat leaves the slot alone, which keeps the lowest index.
    if (!slot.number) slot = {hash, indexed + 1};
  }
  const uint32_t hash = secretHash(key, fold);
  Slot& slot = slotOf(key, hash);
  const int64_t found = int64_t{slot.number} - 1;
  // Here indexed equals count, so the key gets the number of the entry that the caller must append
  // next.
  if (found < 0 && adds) slot = {hash, ++indexed};
  return found;
}

void UniqueIndex::clear() {
  tables_.clear();
}
