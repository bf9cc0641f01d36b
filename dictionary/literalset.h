// LiteralSet: finds which of thousands of literals a text holds, in one pass over it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/tblock.h"

class LiteralSet {
 public:
  static constexpr uint32_t shortest = 4;  // no literal may be shorter

  // In lower case. The literals are numbered as they are added.
  void add(std::string literal);
  void build();  // after the last one
  uint32_t count() const { return static_cast<uint32_t>(literals_.size()); }
  // Sets found[i] for every literal i that the text holds; the case of ASCII letters is ignored. Accents may
  // be, too.
  void find(TBLOCK text, uint8_t* found) const;

 private:
  // A literal is looked for by four of its bytes.
  struct Entry {
    uint32_t bytes = 0;
    uint32_t place = 0;  // of the last of them in the literal
    uint32_t literal = 0;
  };
  uint32_t slotOf(uint32_t bytes) const { return bytes * 0x9E3779B1u >> shift_; }

  std::vector<std::string> literals_;
  std::vector<Entry> entries_;    // by slot
  std::vector<uint32_t> starts_;  // of the slots in entries_, and the end of the last
  uint32_t shift_ = 31;
};
