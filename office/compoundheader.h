// The first 512 bytes of a compound file.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/flagset.h"

enum class HeaderFlag {
  invalidMagic,
  invalidClsid,
  invalidByteOrder,
  invalidMinorVersion,
  invalidMajorVersion,
  invalidSectorShift,
  invalidNumberOfDirectorySectors,
  invalidMiniSectorShift,
  invalidMiniStreamCutoff,
  possibleMismatchNumDifatSectors,
  possibleMismatchNumFatSectors,
  mismatchDifatInfo,
};

// Its values; those that can't be as stored are flagged, and replaced by what the format asks for.
struct compound_header_s {
  static constexpr uint32_t kSize = 512;
  static constexpr uint32_t kDifatOffset = 76;  // of the first ids of FAT sectors,
  static constexpr uint32_t kDifatIds = 109;    // so many
  static constexpr uint64_t kMagic = 0xE11AB1A1E011CFD0;

  uint64_t magic = 0;
  uint16_t minorVersion = 0, majorVersion = 0, byteOrder = 0, sectorShift = 0, miniSectorShift = 0;
  uint32_t directorySectors = 0, fatSectors = 0, firstDirectorySector = 0, transaction = 0;
  uint32_t miniStreamCutoff = 0, firstMiniFatSector = 0, miniFatSectors = 0;
  uint32_t firstDifatSector = 0, difatSectors = 0;
  FlagSet<HeaderFlag> flags;

  compound_header_s() = default;
  explicit compound_header_s(std::string_view data);  // of the file, at least kSize bytes
};
