/*
 * Appends strings under an exact or folded uniqueness test, and clears the index on removals
 * because it refers to strings by position.
 */
#include "core/strvect.h"

bool STRVECT::addUnique(TBLOCK b, bool exact) {
  if (!b.ptr) b = toBlock("");
  if (unique_.findOrAdd(b, exact ? TBLOCK::NoConvTable : TBLOCK::LowerConvTable, count(),
                        [this](uint32_t i) { return (*this)[i].block(); }) >= 0)
    return false;
  append(b);
  return true;
}

void STRVECT::remove(uint32_t i) {
  strings_.erase(strings_.begin() + i);
  unique_.clear();
}

void STRVECT::empty() {
  strings_.clear();
  unique_.clear();
}
