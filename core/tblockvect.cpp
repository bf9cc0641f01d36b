/*
 * Keeps a list of views and fills it from lines, separated pieces or a string list. No text is
 * copied, so the viewed buffers must outlive the list. Additions that refuse duplicates go through
 * addAnother, whose index knows entries by position; methods that shift, replace or reorder
 * entries therefore clear it.
 */
#include "core/tblockvect.h"

#include <algorithm>
#include <utility>

#include "core/block.h"
#include "core/compare.h"
#include "core/strvect.h"

TBLOCKVECT::TBLOCKVECT(TBLOCK text, bool trim, bool keepEmpty) {
  while (!text.empty()) {
    TBLOCK line = TBLOCK::NextHeaderLine(text);
    if (trim) line = line.trimmed();
    if (keepEmpty || !line.empty()) append(line);
  }
}

void TBLOCKVECT::empty() {
  views_.clear();
  unique_.clear();
}

void TBLOCKVECT::resize(uint32_t n) {
  views_.resize(n);
  unique_.clear();
}

bool TBLOCKVECT::addAnother(TBLOCK b, bool allowEmpty, const UniqueIndex::Fold& fold) {
  if (b.empty() && !allowEmpty) return false;
  // count() is the position b will have, so the append must follow with nothing added between.
  if (unique_.findOrAdd(b, fold, count(), [this](uint32_t i) { return views_[i]; }) >= 0) return false;
  append(b);
  return true;
}

bool TBLOCKVECT::addUnique(TBLOCK b, bool allowEmpty, bool exact) {
  return addAnother(b, allowEmpty, exact ? TBLOCK::NoConvTable : TBLOCK::LowerConvTable);
}

bool TBLOCKVECT::addName(TBLOCK b, bool allowEmpty) {
  return addAnother(b, allowEmpty, syntax::fold);
}

void TBLOCKVECT::ins(TBLOCK b, uint32_t idx) {
  // Appending shifts no entry, so the index may stay.
  if (idx >= count()) return append(b);
  views_.insert(views_.begin() + idx, b);
  unique_.clear();
}

void TBLOCKVECT::set(TBLOCK b, uint32_t idx) {
  if (idx >= count()) return;
  views_[idx] = b;
  unique_.clear();
}

TBLOCK TBLOCKVECT::del(uint32_t idx) {
  if (idx >= count()) return {};
  const TBLOCK b = views_[idx];
  views_.erase(views_.begin() + idx);
  unique_.clear();
  return b;
}

void TBLOCKVECT::fillFromBigBlock(TBLOCK text, char separator, bool trim) {
  empty();
  // "a;;b;" gives "a", "" and "b": nothing is left after the last separator, which ends the loop
  // without another piece.
  while (!text.empty()) {
    const int64_t at = text.find(static_cast<uint8_t>(separator));
    TBLOCK piece = at < 0 ? std::exchange(text, {}) : text.first(static_cast<uint32_t>(at));
    if (at >= 0) text.advance(static_cast<uint32_t>(at) + 1);
    if (trim) {
      piece = piece.trimmed();
      text = text.trimmed();
    }
    append(piece);
  }
}

// Adds to what the list holds; the views point into strs.
void TBLOCKVECT::loadFromStrings(const STRVECT& strs, bool unique) {
  for (const STR& s : strs) {
    if (unique)
      addName(s.block(), true);
    else
      append(s.block());
  }
}

uint32_t TBLOCKVECT::fillStringList(STRVECT& list) const {
  for (TBLOCK b : views_) TBLOCK::AppendBlockToStr(b, list.append(STR()));
  // Counts the views here, not the strings that `list` already had.
  return count();
}

void TBLOCKVECT::headsort() {
  const auto compare = [](const void* a, const void* b) {
    return TBLOCK::Blicmp(*static_cast<const TBLOCK*>(a), *static_cast<const TBLOCK*>(b));
  };
  // Room for one record, as the sort works on raw bytes.
  TBLOCK spare;
  heapSortRecords(reinterpret_cast<uint8_t*>(views_.data()), sizeof(TBLOCK), count(), compare,
                  reinterpret_cast<uint8_t*>(&spare));
  unique_.clear();
}

uint32_t TBLOCKVECT::patternCount(TBLOCK pattern) const {
  return static_cast<uint32_t>(
      std::ranges::count_if(views_, [&](TBLOCK entry) { return matchStarPattern(entry, pattern); }));
}
