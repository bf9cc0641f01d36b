// TBLOCKVECT: an array of views; the carrier of header lines, word lists and split results. It never owns the
// viewed bytes.
#pragma once

#include <cstdint>

#include "core/reusedvector.h"
#include "core/tblock.h"
#include "core/uniqueindex.h"

class STRVECT;

class TBLOCKVECT {
 public:
  TBLOCKVECT() = default;
  // One view a line (CR LF, LF CR or LF end it); empty lines only with keepEmpty.
  TBLOCKVECT(TBLOCK text, bool trim, bool keepEmpty);

  uint32_t count() const { return static_cast<uint32_t>(views_.size()); }
  TBLOCK operator[](uint32_t i) const { return i < views_.size() ? views_[i] : TBLOCK{}; }
  const TBLOCK* begin() const { return views_.data(); }
  const TBLOCK* end() const { return views_.data() + views_.size(); }
  TBLOCK back() const { return views_.empty() ? TBLOCK{} : views_.back(); }

  void append(TBLOCK b) { views_.push_back(b); }
  void empty();  // clears it, and keeps the allocation
  void resize(uint32_t n);
  // Appends b unless an equal entry is there (case- and accent-blind without exact).
  bool addUnique(TBLOCK b, bool allowEmpty = false, bool exact = false);
  // The same for addresses, links and other names: accents make another one.
  bool addName(TBLOCK b, bool allowEmpty = false);
  void ins(TBLOCK b, uint32_t idx);
  void set(TBLOCK b, uint32_t idx);
  TBLOCK del(uint32_t idx);
  // The pieces of text between the separators replace the contents; a last separator gives no empty piece.
  void fillFromBigBlock(TBLOCK text, char separator, bool trim);
  void loadFromStrings(const STRVECT& strs, bool unique);
  uint32_t fillStringList(STRVECT& list) const;  // for other programs
  void headsort();                               // by TBLOCK::Blicmp, not stable
  // Entries that fit a pattern with stars.
  uint32_t patternCount(TBLOCK pattern) const;
  uint32_t patternStrCount(const char* s) const { return patternCount(toBlock(s ? s : "")); }

  // Stands in word lists before the parts of a word that was cut up; recognised by its pointer.
  static constexpr uint8_t sep = '/';
  static constexpr TBLOCK sepBlock{1, &sep};

 private:
  bool addAnother(TBLOCK b, bool allowEmpty, const UniqueIndex::Fold& fold);

  ReusedVector<TBLOCK> views_;
  UniqueIndex unique_;
};
