#include "office/allocation.h"

#include <algorithm>

#include "toolkit/reader.h"

void compound_secid_array_s::append(const char* sector, uint32_t count) {
  for (uint32_t i = 0; i < count; ++i) ids.push_back(numberAt<uint32_t>(sector + i * sizeof(uint32_t)));
  size = std::max(size, static_cast<uint32_t>(ids.size()));
}

void compound_secid_array_s::count() {
  const auto missing = size - static_cast<uint32_t>(ids.size());
  regular = missing;
  difatMarks = fatMarks = endMarks = freeMarks = 0;
  highestUsed = missing ? size - 1 : 0;
  for (uint32_t i = 0; i < ids.size(); ++i) {
    switch (ids[i]) {
      case kDifatSector:
        ++difatMarks;
        break;
      case kFatSector:
        ++fatMarks;
        break;
      case kEndOfChain:
        ++endMarks;
        break;
      case kFreeSector:
        ++freeMarks;
        break;
      default:
        ++regular;
    }
    if (!missing && ids[i] < kEndOfChain) highestUsed = i;
  }
}
