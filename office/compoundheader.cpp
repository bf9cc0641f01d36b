#include "office/compoundheader.h"

#include <algorithm>

#include "toolkit/reader.h"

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
  if (majorVersion == 4) {
    if (minorVersion != 0x3E) flags.set(HeaderFlag::invalidMinorVersion);
    check(HeaderFlag::invalidSectorShift, sectorShift, 12);
  } else {
    check(HeaderFlag::invalidMajorVersion, majorVersion, 3);
    if (minorVersion != 0x3B && minorVersion != 0x3E) flags.set(HeaderFlag::invalidMinorVersion);
    check(HeaderFlag::invalidSectorShift, sectorShift, 9);
    if (directorySectors) flags.set(HeaderFlag::invalidNumberOfDirectorySectors);
  }
  check(HeaderFlag::invalidMiniSectorShift, miniSectorShift, 6);
  check(HeaderFlag::invalidMiniStreamCutoff, miniStreamCutoff, 4096);
}
