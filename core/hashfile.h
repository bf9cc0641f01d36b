// HASHFILE: a HASHTAB that owns folded copies of its keys and, with a record size, a zeroed record for each.
// Their memory is freed by clear() and destruction, not by single deletions.
// HASHCOUNT: counts how often keys occur.
#pragma once

#include <memory>
#include <memory_resource>

#include "core/hashtab.h"

class HASHFILE : public HASHTAB {
 public:
  // Adds a copy of the key. idx: its slot, or that of an equal key (then false), -1 for none.
  bool newKey(TBLOCK key, int32_t& idx);
  bool insert(TBLOCK key);
  // For a new key stores data, or a fresh record that data then points to; for one already there data
  // receives what it holds.
  bool insertData(TBLOCK key, uintptr_t& data);
  void setRecSize(int32_t n);  // only while the table is empty

  void clear() override;

 private:
  std::unique_ptr<std::pmr::monotonic_buffer_resource> memory_;  // none without keys
  int32_t recSize_ = -1;
};

class HASHCOUNT : public HASHFILE {
 public:
  void incBlockCount(TBLOCK key, uint32_t n = 1);  // counts wrap at 32 bits
  uint32_t counts(int32_t idx) const;
  uint32_t stringCount(TBLOCK key) const;
  // Orders slots by descending count.
  int compare(int32_t a, int32_t b) const;
  void clear() override;  // and folds through AsciiLowerTable from then on
};
