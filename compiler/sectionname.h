// SectionName: the name of a dictionary section as the image knows it, the MD5 digest of its lower-case form.
// A literal is digested when the program is compiled: looking a section up by a fixed name costs one probe.
#pragma once

#include <array>
#include <cstdint>

#include "core/md5.h"
#include "core/tblock.h"

class SectionName {
 public:
  template <uint32_t N>
  consteval SectionName(const char (&name)[N]) : SectionName("", name) {}
  template <uint32_t P, uint32_t N>
  consteval SectionName(const char (&prefix)[P], const char (&name)[N]) : valid_(true) {
    std::array<uint8_t, P + N> folded{};
    uint8_t* end = folded.data();
    for (uint32_t i = 0; i + 1 < P; ++i) *end++ = TBLOCK::LowerConvTable[static_cast<uint8_t>(prefix[i])];
    for (uint32_t i = 0; i + 1 < N; ++i) *end++ = TBLOCK::LowerConvTable[static_cast<uint8_t>(name[i])];
    digest_ = MD5::digest(folded.data(), P + N - 2);
  }
  // Names of 1 to 2,048 bytes; any other is the name of no section.
  explicit SectionName(TBLOCK name);

  bool valid() const { return valid_; }
  const std::array<uint8_t, 16>& digest() const { return digest_; }

 private:
  std::array<uint8_t, 16> digest_{};
  bool valid_ = false;
};
