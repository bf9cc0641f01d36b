// Reads the sectors of a compound file, or the small ones of its mini stream.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "office/allocation.h"
#include "office/compound.h"

// Tells defects by the document's flags. Offices read in spite of them what they can, and so does this.
class Sectors {
 public:
  // Sector 0 begins at `base`. The table may be filled later.
  Sectors(std::string_view data, uint32_t base, uint32_t sectorSize, const compound_secid_array_s& table,
          compound_document_s& document);

  // What there is of a sector.
  std::string_view at(uint32_t id) const;
  // False when the sector was taken before, or hasn't so many bytes.
  bool take(uint32_t id, uint64_t size);
  void giveBack(uint32_t id) {
    if (id < taken_.size()) taken_[id] = false;
  }

  // The ids of a chain, no more than `size` bytes need unless that is 0. False when it goes round.
  bool follow(uint32_t first, uint32_t size, std::vector<uint32_t>& chain);
  // The first `size` bytes of a chain's sectors, fewer when it is shorter or leaves the data. False when one
  // was taken before, or is cut short.
  bool copy(const std::vector<uint32_t>& chain, uint64_t size, std::string& out);

 private:
  std::string_view data_;
  uint32_t base_;
  uint32_t sectorSize_;
  const compound_secid_array_s& table_;
  compound_document_s& document_;
  std::vector<bool> taken_;
};
