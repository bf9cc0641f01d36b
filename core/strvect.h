// STRVECT: a list of owned strings. Appending never moves the strings that are there, so views of them last
// until they are removed.
#pragma once

#include <cstdint>
#include <deque>

#include "core/str.h"
#include "core/uniqueindex.h"

class STRVECT {
 public:
  uint32_t count() const { return static_cast<uint32_t>(strings_.size()); }
  bool isEmpty() const { return strings_.empty(); }
  const STR& operator[](uint32_t i) const { return strings_[i]; }
  STR& operator[](uint32_t i) { return strings_[i]; }
  auto begin() const { return strings_.begin(); }
  auto end() const { return strings_.end(); }
  const STR& back() const { return strings_.back(); }

  STR& append(STR s) { return strings_.emplace_back(std::move(s)); }
  STR& append(TBLOCK b) { return strings_.emplace_back(b); }
  // Appends b unless an equal string is there (case- and accent-blind without exact).
  bool addUnique(TBLOCK b, bool exact = true);
  void remove(uint32_t i) { strings_.erase(strings_.begin() + i); }
  void empty() { strings_.clear(); }

 private:
  std::deque<STR> strings_;
  UniqueIndex unique_;
};
