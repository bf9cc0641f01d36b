/*
 * Finds, adds, moves and removes keys in the slot array. A key is folded and hashed, home() turns
 * the hash into a start slot, and place() takes the first free slot from there on, wrapping at the
 * end; probe() follows the same path. The slots, the bit map, the far index and the count must
 * change together, since each search trusts them to agree. The stored hashes depend on the fold,
 * so it must stay the same while the table holds keys.
 */
#include "core/hashtab.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <limits>
#include <stdexcept>
#include <utility>

#include "core/secrethash.h"

// Wider intermediate results would put keys into other slots.
static_assert(FLT_EVAL_METHOD == 0);

namespace {

constexpr double kGoldenRatio = 0.6180339887498949;
// Must be odd, as an even number has no inverse modulo 2^32 and longestMatch needs one.
constexpr uint32_t kHashFactor = 131;

// The inverse of an odd n modulo 2^32, by Newton's iteration.
constexpr uint32_t inverse(uint32_t n) {
  uint32_t x = n;  // right in 3 bits, and each step doubles them
  // The right bits go 3, 6, 12, 24, 48, so four steps cover all 32.
  for (int i = 0; i < 4; ++i) x *= 2 - n * x;
  return x;
}
static_assert(inverse(kHashFactor) * kHashFactor == 1);

}  // namespace

const CharTable<uint8_t>& HASHTAB::fold() const {
  // The mask drops readOnly (4) and duplicates (8), which share the word with the fold.
  switch (flags & 3) {
    case lower:
      return TBLOCK::UpperToLower;
    case ascii:
      return TBLOCK::AsciiConvTable;
    case asciiLower:
      return TBLOCK::AsciiLowerTable;
    default:
      return TBLOCK::NoConvTable;
  }
}

// A polynomial modulo 2^32 over the folded bytes: "ab" with the exact fold gives 97 * 131 + 98 =
// 12805. Keys that are equal under the fold therefore hash alike.
uint32_t HASHTAB::hash(TBLOCK key) const {
  const auto& table = fold();
  uint32_t h = 0;
  for (uint8_t c : key) h = h * kHashFactor + table[c];
  return h;
}

// Scales the fractional part of the product to the table size. With 41 slots, hash 1 gives 0.618 *
// 41 = 25.3, so slot 25; hash 0xFFFFFFFF has the same magnitude and lands there too.
uint32_t HASHTAB::home(uint32_t hash) const {
  const uint32_t magnitude = hash >> 31 ? 0u - hash : hash;
  const double p = magnitude * kGoldenRatio;  // below 2^31
  return static_cast<uint32_t>((p - static_cast<int32_t>(p)) * static_cast<int32_t>(slots_.size()));
}

int32_t HASHTAB::probe(TBLOCK key, uint32_t hash) const {
  uint32_t i = home(hash);
  for (uint32_t n = std::min<uint32_t>(slots_.size(), kNear); n; --n, i = after(i)) {
    const HASHKEY& slot = slots_[i];
    // place() takes the first free slot behind home, so no key can stand beyond one that was never
    // used. A deleted slot has another mark and doesn't end the search.
    if (slot.index == HASHKEY::kEmpty) return -1;
    if (slot.index >= 0 && slot.hash == hash && compareKeys(key, &slot)) return slot.index;
  }
  if (far_.empty()) return -1;
  // i is the first slot not tried; of equal keys the one nearest behind it counts.
  int32_t nearest = -1;
  const auto distance = [&](int32_t idx) {
    // Slots below i were reached by wrapping and rank behind the others: with i = 50, slot 60 is
    // nearer than slot 3.
    return idx - i + (static_cast<uint32_t>(idx) < i ? slots_.size() : 0);
  };
  // Different keys may share this 32-bit hash, so each candidate is still compared.
  const auto [first, last] = far_.equal_range(secretHash(key, fold()));
  for (auto it = first; it != last; ++it)
    if (compareKeys(key, &slots_[it->second]) && (nearest < 0 || distance(it->second) < distance(nearest)))
      nearest = it->second;
  return nearest;
}

uint32_t HASHTAB::nextFree(uint32_t i) const {
  size_t word = i / 64;
  // Bits below i count as used, so the search begins at i: used bits 1001 with i = 3 become 1111,
  // and slot 4 is the result. The loop ends only if some slot is free, which place() checks first.
  uint64_t used = used_[word] | ((uint64_t{1} << i % 64) - 1);
  while (!~used) {
    word = word + 1 == used_.size() ? 0 : word + 1;
    used = used_[word];
  }
  return static_cast<uint32_t>(word * 64 + std::countr_one(used));
}

void HASHTAB::freeAll() {
  far_.clear();
  std::ranges::fill(used_, 0);
  // With 41 slots, bits 41 to 63 are set for good, so that nextFree can't return them.
  if (const size_t rest = slots_.size() % 64) used_.back() = ~uint64_t{0} << rest;  // bits without a slot
  count_ = 0;
}

int32_t HASHTAB::place(TBLOCK key, uint32_t hash, uintptr_t data) {
  if (count_ >= capacity_) grow();
  // When growth is refused, the spare slots beyond capacity_ are still filled. Once they are gone
  // too, nextFree would loop for ever.
  if (static_cast<size_t>(count_) == slots_.size()) return -1;
  const uint32_t start = home(hash), i = nextFree(start);
  // The distance allows for wrapping: with 41 slots, start 39 and i = 1 it is 42 - 39 = 3. This
  // comes before the slot is written, so a failed allocation leaves the slot free.
  if ((i < start ? i + slots_.size() : i) - start >= kNear) far_.emplace(secretHash(key, fold()), i);
  slots_[i] = {static_cast<int32_t>(i), hash, key, data};
  used_[i / 64] |= uint64_t{1} << i % 64;
  ++count_;
  longestKey_ = std::max(longestKey_, key.len);
  return slots_[i].index;
}

bool HASHTAB::insertKey(TBLOCK key, uintptr_t data, int32_t& idx) {
  if (key.empty()) return false;
  if (count_ >= capacity_) grow();  // also for a key that is there: the order of the slots shows it
  const uint32_t h = hash(key);
  if (!(flags & duplicates)) {
    const int32_t found = probe(key, h);
    if (found >= 0) {
      idx = found;
      return false;
    }
  }
  const int32_t placed = place(key, h, data);
  if (placed < 0) return false;
  idx = placed;
  return true;
}

bool HASHTAB::insert(TBLOCK key, uintptr_t data) {
  int32_t idx;
  return insertKey(key, data, idx);
}

int32_t HASHTAB::findKey(TBLOCK key) const {
  // Deletions don't lower longestKey_; it is an upper bound that spares hashing keys that are too
  // long.
  return count_ && key.len <= longestKey_ ? probe(key, hash(key)) : -1;
}

int32_t HASHTAB::find(TBLOCK key, uintptr_t& data) const {
  const int32_t idx = findKey(key);
  data = getData(idx);
  return idx;
}

TBLOCK HASHTAB::longestMatch(TBLOCK text) const {
  if (text.empty() || !count_) return {};
  const auto& table = fold();
  TBLOCK prefix = text.first(longestKey_);
  for (uint32_t h = hash(prefix); prefix.len; --prefix.len) {
    if (probe(prefix, h) >= 0) return prefix;
    // Undoes the last step of hash() instead of hashing each prefix anew: from "ab", (12805 - 98)
    // divided by 131 is 97, the hash of "a".
    h = (h - table[prefix.back()]) * inverse(kHashFactor);
  }
  return {};
}

const HASHKEY* HASHTAB::getKey(int32_t idx) const {
  // Free slots within the range are returned as well; their negative index tells them apart.
  return idx >= 0 && static_cast<uint32_t>(idx) < slots_.size() ? &slots_[idx] : nullptr;
}

TBLOCK HASHTAB::getBlock(int32_t idx) const {
  const HASHKEY* slot = getKey(idx);
  return slot ? slot->key : TBLOCK{};
}

uintptr_t HASHTAB::getData(int32_t idx) const {
  const HASHKEY* slot = getKey(idx);
  return slot ? slot->data : 0;
}

void HASHTAB::setData(int32_t idx, uintptr_t data) {
  if (getKey(idx) && !(flags & readOnly)) slots_[idx].data = data;
}

int32_t HASHTAB::first() const {
  int32_t idx = -1;
  if (count_) next(idx);
  return idx;
}

bool HASHTAB::next(int32_t& idx) const {
  // The unsigned addition turns -1 into 0, the first slot.
  for (uint32_t i = idx + 1u; i < slots_.size(); ++i) {
    if (slots_[i].index < 0) continue;
    idx = slots_[i].index;
    return true;
  }
  idx = -1;
  return false;
}

bool HASHTAB::nextSame(int32_t& idx) const {
  idx = -1;  // equal keys are not chained
  return false;
}

bool HASHTAB::compareKeys(TBLOCK key, const HASHKEY* slot) const {
  return slot && TBLOCK::EqualFolded(key, slot->key, fold());
}

void HASHTAB::grow() {
  if (flags & readOnly) return;
  // An empty table starts with capacity 32, which setCapacity turns into 32 + 8 + 1 = 41 slots.
  const int64_t doubled = std::max(int64_t{capacity_} * 2, int64_t{32});
  setCapacity(static_cast<int32_t>(std::min<int64_t>(doubled, std::numeric_limits<int32_t>::max())));
}

bool HASHTAB::setCapacity(int32_t n) {
  if (capacity_ >= n) return true;
  const int64_t size = int64_t{n} + n / 4 + 1;
  if (size > std::numeric_limits<int32_t>::max()) return false;
  const size_t words = (size + 63) / 64;
  std::vector<HASHKEY> old;
  // Reserved before the slots are exchanged, so that the resize below can't fail halfway.
  used_.reserve(words);
  if (count_) {
    old.resize(size);
    old.swap(slots_);
  } else {
    slots_.assign(size, {});  // in the memory that clear() kept
  }
  used_.resize(words);
  capacity_ = n;
  freeAll();
  // Keys move in slot order with their stored hashes; this order decides who gets a disputed slot.
  // Deleted marks are left behind.
  for (const HASHKEY& slot : old)
    if (slot.index >= 0) place(slot.key, slot.hash, slot.data);
  return true;
}

// Index and hash stay, so this alone doesn't free the slot.
void HASHTAB::clearKey(HASHKEY* slot) {
  if (flags & readOnly) return;
  slot->key = {};
  slot->data = 0;
}

void HASHTAB::swap(HASHTAB& other) noexcept {
  std::swap(flags, other.flags);
  slots_.swap(other.slots_);
  far_.swap(other.far_);
  used_.swap(other.used_);
  std::swap(capacity_, other.capacity_);
  std::swap(count_, other.count_);
  std::swap(longestKey_, other.longestKey_);
}

void HASHTAB::clear() {
  if (flags & readOnly) return;
  // Must precede freeAll(), which would otherwise reach for the last word of an empty used_.
  slots_.clear();
  used_.clear();
  // From 0 the table grows through the same sizes as a new one, though the vectors keep their
  // memory.
  capacity_ = 0;
  freeAll();
  longestKey_ = 0;
  flags = 0;
}

void HASHTAB::deleteEntry(int32_t idx) {
  if (!getKey(idx) || slots_[idx].index < 0 || flags & readOnly) return;
  // The far entry is looked up by the key's bytes, so it has to go before clearKey() drops them.
  if (!far_.empty()) {
    const auto [begin, end] = far_.equal_range(secretHash(slots_[idx].key, fold()));
    const auto it = std::find_if(begin, end, [=](const auto& entry) { return entry.second == idx; });
    if (it != end) far_.erase(it);
  }
  used_[idx / 64] &= ~(uint64_t{1} << idx % 64);
  // Not kEmpty, which would end searches for keys that stand farther along.
  slots_[idx].index = HASHKEY::kDeleted;
  clearKey(&slots_[idx]);
  --count_;
}

uint32_t HASHTAB::space() const {
  // Counts 16 for a slot whatever HASHKEY really takes: 41 slots give 708.
  return static_cast<uint32_t>(slots_.size()) * 16 + 52;
}
