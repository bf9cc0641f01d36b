// LSH: a fingerprint of 64 words, of which most agree between texts that differ little.
#pragma once

#include <cstdint>

#include "core/str.h"

// Fingerprints compare only when made with the same three values. Take those of the dictionary's fingerprints
// when they were made elsewhere.
inline constexpr uint64_t kLshSeed = 0x9E3779B97F4A7C15;
inline constexpr uint32_t kLshLowMix = 0x6C078965, kLshHighMix = 0x5D588B65;

// Fills the process-wide tables; not while a fingerprint is computed.
void qw_lsh_fastpermut_init(uint32_t seedLow, uint32_t seedHigh);
// The same with the built-in seed, at the first call only: safe beside scans that a context already serves.
void LshInitFastPermuts(uint64_t unused = 0);

// Only the first MiB counts.
void qw_lsh_fingerprint_gen(const uint8_t* data, uint32_t length, uint32_t out[64]);
// Appends the fingerprint as 512 hexadecimal digits; returns the string's buffer.
char* getLshFromBlock(TBLOCK b, STR& s);

// To standard output.
void qw_lsh_fingerprint_dump(const uint32_t fingerprint[64]);  // for other programs
void qw_lsh_fastpermut_dump();                                 // for other programs
