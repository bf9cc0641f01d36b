// A hash for texts that an attacker wrote. It differs from process to process, so it must never show in
// results.
#pragma once

#include <cstdint>

#include "core/tblock.h"

// Equal for texts that are equal under `fold`; the chance of a collision is about their length in 2^30.
uint32_t secretHash(TBLOCK b, const CharTable<uint8_t>& fold);

// For the hash tables of the standard library.
struct SecretHash {
  using is_transparent = void;
  size_t operator()(std::string_view s) const { return secretHash(toBlock(s), TBLOCK::NoConvTable); }
};
