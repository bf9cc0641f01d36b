// STRVECT: a list of owned strings. They never move, so views of them last until they change or are removed.
#pragma once

#include <cstdint>
#include <memory>

#include "core/pointeeiterator.h"
#include "core/reusedvector.h"
#include "core/str.h"
#include "core/uniqueindex.h"

class STRVECT {
 public:
  using const_iterator = PointeeIterator<STR>;
  using iterator = const_iterator;
  using value_type = STR;

  STRVECT() = default;
  STRVECT(STRVECT&&) = default;
  STRVECT(const STRVECT& other) {
    for (const STR& s : other) append(s);
  }
  STRVECT& operator=(STRVECT&&) = default;
  STRVECT& operator=(const STRVECT& other) { return *this = STRVECT(other); }

  uint32_t count() const { return static_cast<uint32_t>(strings_.size()); }
  bool isEmpty() const { return strings_.empty(); }
  const STR& operator[](uint32_t i) const { return *strings_[i]; }
  STR& operator[](uint32_t i) { return *strings_[i]; }  // don't change strings that addUnique added
  const_iterator begin() const { return const_iterator(strings_.begin()); }
  const_iterator end() const { return const_iterator(strings_.end()); }
  const STR& back() const { return *strings_.back(); }

  STR& append(STR s) { return *strings_.emplace_back(std::make_unique<STR>(std::move(s))); }
  STR& append(TBLOCK b) { return append(STR(b)); }
  // Appends b unless an equal string is there (case- and accent-blind without exact).
  bool addUnique(TBLOCK b, bool exact = true);
  void remove(uint32_t i);
  void empty();  // clears it

 private:
  ReusedVector<std::unique_ptr<STR>> strings_;
  UniqueIndex unique_;
};
