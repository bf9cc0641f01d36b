// The tables that link a compound file's sectors to chains: the FAT, the mini FAT for the small sectors, and
// the DIFAT, which lists the FAT's own sectors.
#pragma once

#include <cstdint>
#include <string_view>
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

  uint32_t regular = 0, difatMarks = 0, fatMarks = 0, endMarks = 0, freeMarks = 0;
  uint32_t highestUsed = 0;  // the last index whose entry is neither an end nor free

  uint32_t size() const { return static_cast<uint32_t>(ids.size()); }
  // Adds so many little-endian ids. Those that the bytes end before are 0.
  void append(std::string_view bytes, uint32_t count);
  void count();  // works out the numbers above
};
