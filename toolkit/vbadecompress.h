// The texts of VBA projects. Offices store them compressed, in chunks of up to 4,096 bytes, each by itself.
#pragma once

#include <string>
#include <string_view>

struct VbaChunkFindings {
  bool complete = true;       // else damage cost some of the text
  bool chunkTooLong = false;  // a chunk goes on behind the end of the input
  bool badSignature = false;  // a chunk's header lacks its fixed bits; decoded all the same
  bool badPlainSize = false;  // a chunk that isn't compressed isn't full either; likewise
};

// Appends what can be read of the text to `out`; a damaged chunk costs none of those behind it. `chunks` is
// what follows the signature byte 1. It pays for the searches, too, that rules make in sources.
VbaChunkFindings decompressVbaChunks(std::string_view chunks, std::string& out);
