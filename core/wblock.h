// WBLOCK, the view of bytes that may be rewritten. Functions that write take one, and only the owner of the
// bytes hands it out; as a TBLOCK it can be read by all others.
#pragma once

#include <cstdint>
#include <string>

#include "core/tblock.h"

struct WBLOCK {
  uint32_t len = 0;
  uint8_t* ptr = nullptr;

  static constexpr WBLOCK between(uint8_t* first, uint8_t* last) {
    return {static_cast<uint32_t>(last - first), first};
  }
  constexpr operator TBLOCK() const { return {len, ptr}; }

  constexpr bool empty() const { return !len || !ptr; }
  std::string_view view() const { return TBLOCK(*this).view(); }
  constexpr uint8_t* begin() const { return ptr; }
  constexpr uint8_t* end() const { return ptr + (ptr ? len : 0); }
  constexpr uint8_t& operator[](uint32_t i) const { return ptr[i]; }
  constexpr WBLOCK first(uint32_t n) const { return {n < len ? n : len, ptr}; }
  constexpr WBLOCK from(uint32_t n) const { return n < len ? WBLOCK{len - n, ptr + n} : WBLOCK{0, end()}; }

  // What was found in this text, or where, to be rewritten. Null stays null.
  WBLOCK at(TBLOCK piece) const;
  uint8_t* at(const uint8_t* place) const;
};

// For those who know that the bytes of a view may be rewritten, but have no owner at hand.
inline WBLOCK asWritable(TBLOCK text) {
  return {text.len, const_cast<uint8_t*>(text.ptr)};
}

inline WBLOCK writable(std::string& text) {
  return {static_cast<uint32_t>(text.size()), reinterpret_cast<uint8_t*>(text.data())};
}

inline uint8_t* WBLOCK::at(const uint8_t* place) const {
#ifdef __SANITIZE_ADDRESS__
  if (place && (place < ptr || place > end())) __builtin_trap();
#endif
  return asWritable({0, place}).ptr;
}

inline WBLOCK WBLOCK::at(TBLOCK piece) const {
  if (!piece.empty()) at(piece.ptr), at(piece.end());
  return asWritable(piece);
}
