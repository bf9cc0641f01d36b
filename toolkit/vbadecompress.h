// The texts of VBA projects. Offices store them compressed, in chunks of up to 4,096 bytes, each by itself.
#pragma once

#include <string>
#include <string_view>

#include "toolkit/budget.h"

// Bytes of macro sources that are decoded for one attachment, with all documents in it.
inline constexpr uint64_t kMacroSources = 8 << 20;

struct VbaChunkFindings {
  bool complete = true;  // else one of the two below, or damage inside a chunk, cut the text short
  bool overBudget = false;
  bool chunkTooLong = false;  // a chunk goes on behind the end of the input
  bool badSignature = false;  // a chunk's header lacks its fixed bits; decoded all the same
  bool badPlainSize = false;  // a chunk that isn't compressed isn't full either; likewise
};

// Appends the text to `out` and charges it to the budget; what was read before damage stays. `chunks` is what
// follows the signature byte 1.
VbaChunkFindings decompressVbaChunks(std::string_view chunks, Budget& budget, std::string& out);
