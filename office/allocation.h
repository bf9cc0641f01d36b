// The tables that link a compound file's sectors to chains: the FAT, the mini FAT for the small sectors, and
// the DIFAT, which lists the FAT's own sectors.
#pragma once

#include <cstdint>
#include <vector>

// From the first of these on, an id names no sector but tells what an entry is for.
inline constexpr uint32_t kDifatSector = 0xFFFFFFFC;
inline constexpr uint32_t kFatSector = 0xFFFFFFFD;
inline constexpr uint32_t kEndOfChain = 0xFFFFFFFE;
inline constexpr uint32_t kFreeSector = 0xFFFFFFFF;

constexpr bool isSector(uint32_t id) {
  return id < kDifatSector;
}

struct compound_secid_array_s {
  std::vector<uint32_t> ids;
  uint32_t size = 0;  // with the entries that the file should have but doesn't; they are 0

  uint32_t regular = 0, difatMarks = 0, fatMarks = 0, endMarks = 0, freeMarks = 0;
  uint32_t highestUsed = 0;  // the last index whose entry is neither an end nor free

  uint32_t operator[](uint32_t id) const { return id < ids.size() ? ids[id] : 0; }
  void append(const char* sector, uint32_t count);  // so many little-endian ids
  void count();                                     // works out the numbers above
};
