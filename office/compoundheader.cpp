/*
 * Reads the header's fields from their fixed offsets, then flags values that don't fit and
 * replaces some of them. The version comes first because it decides which sector size to expect;
 * the place of the root entry then helps to choose between that size and the stored one.
 */
#include "office/compoundheader.h"

#include <algorithm>

#include "toolkit/reader.h"

namespace {

// Whether the directory begins with the root entry where sectors of 2^shift bytes have it.
bool hasRoot(std::string_view data, uint32_t directory, uint16_t shift) {
  constexpr uint64_t kEntry = 128, kType = 66;
  constexpr char kRoot = 5;
  // The header takes up the first sector, so sector 1 of 512 bytes starts at (1 + 1) << 9 = 1024
  // and its type byte is at 1090. In 64 bits even the highest id doesn't wrap.
  const uint64_t at = (uint64_t{directory} + 1) << shift;
  return at + kEntry <= data.size() && data[static_cast<size_t>(at + kType)] == kRoot;
}

}  // namespace

compound_header_s::compound_header_s(std::string_view data) {
  const char* bytes = data.data();
  magic = numberAt<uint64_t>(bytes);
  minorVersion = numberAt<uint16_t>(bytes + 24);
  majorVersion = numberAt<uint16_t>(bytes + 26);
  byteOrder = numberAt<uint16_t>(bytes + 28);
  sectorShift = numberAt<uint16_t>(bytes + 30);
  miniSectorShift = numberAt<uint16_t>(bytes + 32);
  directorySectors = numberAt<uint32_t>(bytes + 40);
  fatSectors = numberAt<uint32_t>(bytes + 44);
  firstDirectorySector = numberAt<uint32_t>(bytes + 48);
  transaction = numberAt<uint32_t>(bytes + 52);
  miniStreamCutoff = numberAt<uint32_t>(bytes + 56);
  firstMiniFatSector = numberAt<uint32_t>(bytes + 60);
  miniFatSectors = numberAt<uint32_t>(bytes + 64);
  firstDifatSector = numberAt<uint32_t>(bytes + 68);
  difatSectors = numberAt<uint32_t>(bytes + 72);

  const auto check = [this](HeaderFlag flag, auto& value, uint32_t expected) {
    if (value == expected) return;
    flags.set(flag);
    value = static_cast<std::remove_reference_t<decltype(value)>>(expected);
  };
  const std::string_view clsid = data.substr(8, 16);
  if (magic != kMagic) flags.set(HeaderFlag::invalidMagic);
  if (std::any_of(clsid.begin(), clsid.end(), [](char c) { return c != 0; }))
    flags.set(HeaderFlag::invalidClsid);
  if (byteOrder != 0xFFFE) flags.set(HeaderFlag::invalidByteOrder);
  // Kept because the checks below overwrite sectorShift.
  const uint16_t told = sectorShift;
  if (majorVersion == 4) {
    if (minorVersion != 0x3E) flags.set(HeaderFlag::invalidMinorVersion);
    check(HeaderFlag::invalidSectorShift, sectorShift, 12);
  } else {
    check(HeaderFlag::invalidMajorVersion, majorVersion, 3);
    if (minorVersion != 0x3B && minorVersion != 0x3E) flags.set(HeaderFlag::invalidMinorVersion);
    check(HeaderFlag::invalidSectorShift, sectorShift, 9);
    if (directorySectors) flags.set(HeaderFlag::invalidNumberOfDirectorySectors);
  }
  // Most readers go by the size that is told, whatever the version. Only where it must be wrong others count.
  const bool isRight = hasRoot(data, firstDirectorySector, sectorShift);
  // Version 3 with a stored shift of 12 has been set to 9 by now. 12 comes back if no root is
  // found with 9, or if one is found with 12 too; the flag stays either way. The lower bound of 7
  // leaves room for one directory entry of 128 bytes in a sector.
  if (told >= 7 && told < 16 && (!isRight || hasRoot(data, firstDirectorySector, told))) sectorShift = told;
  // These two have one valid value, so the code after this can count on mini sectors of 64 bytes.
  check(HeaderFlag::invalidMiniSectorShift, miniSectorShift, 6);
  check(HeaderFlag::invalidMiniStreamCutoff, miniStreamCutoff, 4096);
}
