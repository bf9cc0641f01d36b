// The texts of VBA projects. Offices store them compressed, in chunks of up to 4,096 bytes, each by itself.
#pragma once

#include <cstddef>
#include <string>

#include "core/tblock.h"

struct VbaChunkFindings {
  bool complete = true;       // else a damaged chunk or the limit ended the text early
  bool badSignature = false;  // a chunk's header lacks its fixed bits; decoded all the same
  bool badPlainSize = false;  // a chunk that isn't compressed has another size than a full one; likewise
  bool chunkTooLong = false;  // a chunk goes on behind the end of the input
};

// Appends the text to `out`, at most `limit` bytes; what was read before damage stays. `chunks` is what
// follows the signature byte 1.
VbaChunkFindings decompressVbaChunks(TBLOCK chunks, size_t limit, std::string& out);
