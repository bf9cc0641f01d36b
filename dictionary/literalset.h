// LiteralSet: finds which of thousands of literals a text holds, in one pass over it. Several may share a
// mark: then it tells whether the text holds one of them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/tblock.h"

class LiteralSet {
 public:
  static constexpr uint32_t shortest = 4;  // no literal may be shorter

  void add(std::string literal, uint32_t mark);  // in lower case
  void build();                                  // after the last one
  uint32_t count() const { return static_cast<uint32_t>(literals_.size()); }
  // Sets found[mark] for every literal that the text holds; the case of ASCII letters is ignored. Accents may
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

  struct Literal {
    std::string text;
    uint32_t mark;
  };
  std::vector<Literal> literals_;
  std::vector<Entry> entries_;    // by slot
  std::vector<uint32_t> starts_;  // of the slots in entries_, and the end of the last
  uint32_t shift_ = 31;
};
