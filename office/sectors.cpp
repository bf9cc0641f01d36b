/*
 * Turns chains of sector ids into bytes and keeps a mark for each sector already taken. follow()
 * walks the table and lists the ids; copy() collects their bytes and calls take() for each sector,
 * which notes reuse and missing bytes. Defects go into the document's flags, while what could be
 * read stays in the output.
 */
#include "office/sectors.h"

#include <algorithm>

#include "core/purse.h"

Sectors::Sectors(std::string_view data, uint32_t base, uint32_t sectorSize,
                 const compound_secid_array_s& table, compound_document_s& document)
    : data_(data),
      base_(base),
      sectorSize_(sectorSize),
      table_(table),
      document_(document),
      taken_(data.size() / sectorSize + 1) {}

std::string_view Sectors::at(uint32_t id) const {
  // In 64 bits, since a large id times the sector size exceeds 32.
  const uint64_t start = base_ + uint64_t{id} * sectorSize_;
  return start < data_.size() ? data_.substr(static_cast<size_t>(start), sectorSize_) : std::string_view();
}

bool Sectors::take(uint32_t id, uint64_t size) {
  const std::string_view sector = at(id);
  if (sector.empty() || sector.size() < size) {
    document_.flags.set(CompoundFlag::invalidCopySector);
    return false;
  }
  // A sector with bytes has a mark, so the index is in range: 1,300 bytes in sectors of 512 have 3
  // marks, the last for the partial sector.
  if (taken_[id]) {
    document_.flags.set(CompoundFlag::sectorExtractedMultipleTimes);
    return false;
  }
  return taken_[id] = true;
}

bool Sectors::follow(uint32_t first, uint32_t size, std::vector<uint32_t>& chain) {
  chain.clear();
  bool sound = true;
  for (uint32_t id = first; isSector(id); id = table_.ids[id]) {
    if (id >= table_.size()) {
      document_.flags.set(CompoundFlag::invalidSectorId);
      break;
    }
    // Without repetition a chain can't outgrow the table. If 0 and 1 point at each other in a
    // table of 3, the ids 0, 1, 0 are kept and the next step ends the walk.
    if (chain.size() == table_.size()) {
      document_.flags.set(CompoundFlag::infiniteLoopSectorId);
      sound = false;
      break;
    }
    chain.push_back(id);
    if (size && chain.size() * uint64_t{sectorSize_} >= size) break;
  }
  Purse::pay(uint64_t{4} * chain.size());
  return sound;
}

bool Sectors::copy(const std::vector<uint32_t>& chain, uint64_t size, std::string& out) {
  out.clear();
  // A declared size may be far too large, so the chain and the data limit what is paid for and
  // reserved.
  const uint64_t most = std::min({size, chain.size() * uint64_t{sectorSize_}, uint64_t{data_.size()}});
  constexpr uint64_t kCost = 4;  // of a byte that is kept
  Purse::pay(kCost * most);
  out.reserve(static_cast<size_t>(most));
  bool sound = true;
  for (const uint32_t id : chain) {
    if (out.size() == size) break;
    if (base_ + uint64_t{id} * sectorSize_ > document_.documentSize) {
      document_.flags.set(CompoundFlag::invalidSectorOffset);
      break;
    }
    const uint64_t wanted = std::min<uint64_t>(sectorSize_, size - out.size());
    // A sector taken before is copied all the same; only the result and the flag tell.
    sound &= take(id, wanted);
    const std::string_view sector = at(id).substr(0, static_cast<size_t>(wanted));
    out += sector;
    if (sector.size() < wanted) break;
  }
  return sound;
}
