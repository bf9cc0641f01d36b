/*
 * Turns the bytes of a sector table into ids, paying for their memory beforehand, and counts what
 * they mark. The numbers are only as fresh as the last call of count.
 */
#include "office/allocation.h"

#include "core/purse.h"
#include "toolkit/inflate.h"
#include "toolkit/reader.h"

void compound_secid_array_s::append(std::string_view bytes, uint32_t count) {
  Purse::pay(kForKept * sizeof(uint32_t) * count);
  Reader in(bytes);
  for (uint32_t i = 0; i < count; ++i) {
    uint32_t id = 0;
    static_cast<void>(in.read(id));
    ids.push_back(id);
  }
}

void compound_secid_array_s::count() {
  regular = difatMarks = fatMarks = endMarks = freeMarks = highestUsed = 0;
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
    // FAT and DIFAT marks count as used: 5, kFatSector, kFreeSector give highestUsed 1. It is 0 as
    // well when no entry is used.
    if (ids[i] < kEndOfChain) highestUsed = i;
  }
}
