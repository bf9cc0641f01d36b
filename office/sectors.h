// Takes the sectors of a compound file, or the small ones of its mini stream, each of them once.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "office/allocation.h"
#include "office/compound.h"
#include "toolkit/budget.h"

// Tells defects by the document's flags.
class Sectors {
 public:
  // Sector 0 begins at `base`. The table may be filled later.
  Sectors(std::string_view data, uint32_t base, uint32_t sectorSize, const compound_secid_array_s& table,
          compound_document_s& document);

  uint64_t offset(uint32_t id) const { return base_ + uint64_t{id} * sectorSize_; }
  // The first `size` bytes of a sector; none when the data ends before.
  std::optional<std::string_view> bytes(uint32_t id, uint32_t size);
  // False when the sector, which must be in the data, was taken before.
  bool take(uint32_t id);
  void giveBack(uint32_t id) { taken_[id] = false; }

  // The ids of a chain, no more than `size` bytes need unless that is 0. False when it goes round.
  bool follow(uint32_t first, uint32_t size, std::vector<uint32_t>& chain);
  // The first `size` bytes of a chain's sectors, fewer when it is shorter or leaves the data. False when a
  // sector was taken before, unless they may be shared, or is cut short, and when the budget is spent.
  bool copy(const std::vector<uint32_t>& chain, uint64_t size, Budget& budget, std::string& out,
            bool mayShare = false);

 private:
  std::string_view data_;
  uint32_t base_;
  uint32_t sectorSize_;
  const compound_secid_array_s& table_;
  compound_document_s& document_;
  std::vector<bool> taken_;
  uint64_t followed_ = 0;  // links of all chains
};
