#include "office/sectors.h"

#include <algorithm>

namespace {

// Sound chains share no sector, so together they have no more links than the table. Hostile ones may all lead
// into one long chain.
constexpr uint64_t kMaxSharing = 64;

}  // namespace

Sectors::Sectors(std::string_view data, uint32_t base, uint32_t sectorSize,
                 const compound_secid_array_s& table, compound_document_s& document)
    : data_(data),
      base_(base),
      sectorSize_(sectorSize),
      table_(table),
      document_(document),
      taken_(data.size() / sectorSize + 1) {}

std::optional<std::string_view> Sectors::bytes(uint32_t id, uint32_t size) {
  const uint64_t start = offset(id);
  if (start < data_.size() && size <= data_.size() - start)
    return data_.substr(static_cast<size_t>(start), size);
  document_.flags.set(CompoundFlag::invalidCopySector);
  return std::nullopt;
}

bool Sectors::take(uint32_t id) {
  if (taken_[id]) {
    document_.flags.set(CompoundFlag::sectorExtractedMultipleTimes);
    return false;
  }
  taken_[id] = true;
  return true;
}

bool Sectors::follow(uint32_t first, uint32_t size, std::vector<uint32_t>& chain) {
  chain.clear();
  for (uint32_t id = first; isSector(id); id = table_[id]) {
    if (id >= table_.size) {
      document_.flags.set(CompoundFlag::invalidSectorId);
      break;
    }
    if (table_[id] == id || chain.size() == table_.size || followed_ > kMaxSharing * table_.size) {
      document_.flags.set(CompoundFlag::infiniteLoopSectorId);
      return false;
    }
    chain.push_back(id);
    ++followed_;
    if (size && chain.size() * uint64_t{sectorSize_} >= size) break;
  }
  return true;
}

bool Sectors::copy(const std::vector<uint32_t>& chain, uint64_t size, Budget& budget, std::string& out,
                   bool mayShare) {
  out.clear();
  const uint64_t most = std::min({size, chain.size() * uint64_t{sectorSize_}, uint64_t{data_.size()}});
  if (most > budget.left()) return false;
  out.reserve(static_cast<size_t>(most));
  for (uint32_t id : chain) {
    if (out.size() == size) break;
    if (offset(id) > document_.documentSize) {
      document_.flags.set(CompoundFlag::invalidSectorOffset);
      break;
    }
    const auto sector = bytes(id, static_cast<uint32_t>(std::min<uint64_t>(sectorSize_, size - out.size())));
    if (!sector || (!take(id) && !mayShare)) return false;
    out += *sector;
  }
  return budget.take(out.size());  // what failed costs nothing, or a few bad streams would hide the others
}
