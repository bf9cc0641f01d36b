// ScanLimits: every bound that hostile input may meet during a scan, in one place.
#pragma once

#include <cstdint>

struct ScanLimits {
  static constexpr uint32_t analysedBody =
      1048576;  // bytes behind the header, unless the host says otherwise
  static constexpr uint32_t headerSearch = 1048576;  // bytes in which the end of the header is looked for
  static constexpr uint32_t sectionDepth = 16;       // sections that name each other
  static constexpr uint32_t embedDepth = 3;          // messages within messages
  static constexpr uint32_t embeddedScans = 32;      // inner scans of one outermost message
  static constexpr uint32_t earlierCauses = 16;      // cause headers of earlier scans that are read back
};
