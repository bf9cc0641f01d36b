// QXLZMA: the packed container of keyword images and statistics reports: a 24-byte header and one raw LZMA
// stream. The header's numbers stand in the writer's byte order.
#pragma once

#include "core/block.h"
#include "core/tblock.h"

class QXLZMA {
 public:
  // Results besides the LZMA library's own codes.
  static constexpr int kOk = 0;
  static constexpr int kNoContainer = -1;  // also: too short to pack
  static constexpr int kBadHeader = -2;
  static constexpr uint32_t kMaxUnpacked = 256u << 20;

  // Unpacks a container into `out`, whose length doesn't change on failure.
  static int Decode(TBLOCK container, BLOCK& out);
  // Replaces a container by what it holds; any other content stays as it is.
  static int Decode(BLOCK& buffer);
  // Replaces the content by a container of it. Level 0 to 9, -1 for the library's default. Fails, buffer
  // unchanged, where packing gains nothing.
  static int Encode(BLOCK& buffer, int level = -1);
};
