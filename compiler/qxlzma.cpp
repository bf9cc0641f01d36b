/*
 * Packs and unpacks a block as a 24-byte header followed by an LZMA stream. Encode leaves room for
 * the header, compresses behind it and fills the header in last, when the packed size is known.
 * Decode checks the header, turning its numbers round if needed, before it reserves memory or
 * touches the stream.
 */
#include "compiler/qxlzma.h"

#include <lzma/LzmaDec.h>
#include <lzma/LzmaEnc.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

namespace {

struct Header {
  char magic[4] = {'Q', 'X', 'K', 'Z'};
  uint32_t size = sizeof(Header);  // also tells the byte order
  uint8_t properties[LZMA_PROPS_SIZE] = {};
  uint8_t padding[3] = {};
  uint32_t packed = 0;
  uint32_t unpacked = 0;
};
static_assert(sizeof(Header) == 24);

ISzAlloc allocator = {[](void*, size_t n) { return std::malloc(n); }, [](void*, void* p) { std::free(p); }};

}  // namespace

int QXLZMA::Decode(TBLOCK container, BLOCK& out) {
  Header header;
  if (container.empty() || container.len < sizeof header ||
      std::memcmp(container.ptr, header.magic, sizeof header.magic) != 0)
    return kNoContainer;
  std::memcpy(&header, container.ptr, sizeof header);
  // A size of 24 reads as 0x18000000 when the writer had the other byte order; any third value is
  // a bad header. The properties are single bytes and need no swap.
  if (header.size != sizeof header) {
    if (__builtin_bswap32(header.size) != sizeof header) return kBadHeader;
    header.packed = __builtin_bswap32(header.packed);
    header.unpacked = __builtin_bswap32(header.unpacked);
  }
  const TBLOCK stream = container.from(sizeof header);
  if (header.packed > stream.len) return SZ_ERROR_INPUT_EOF;
  // Checked before any memory is reserved, so a wrong size in the header can't ask for gigabytes.
  if (header.unpacked > kMaxUnpacked) return SZ_ERROR_MEM;
  if (out.capacity() < header.unpacked) out.addSpace(header.unpacked - out.capacity());

  SizeT written = header.unpacked, read = header.packed;
  ELzmaStatus status;
  // Writes straight into the storage of `out`, so after a failure its length is the old one but
  // its bytes may not be.
  const int result = LzmaDecode(out.data(), &written, stream.ptr, &read, header.properties, LZMA_PROPS_SIZE,
                                LZMA_FINISH_END, &status, &allocator);
  if (result == SZ_ERROR_MEM) throw std::bad_alloc();
  if (result != SZ_OK) return result;
  out.empty();
  out.add(out.data(), static_cast<uint32_t>(written));
  return kOk;
}

int QXLZMA::Decode(BLOCK& buffer) {
  BLOCK plain;
  // Unpacks into a second block because the container lies in `buffer` itself, which is replaced
  // only on success.
  const int result = Decode(buffer.block(), plain);
  if (result == kOk) buffer = std::move(plain);
  return result;
}

int QXLZMA::Encode(BLOCK& buffer, int level) {
  const uint32_t length = buffer.length();
  if (length < 4) return kNoContainer;
  CLzmaEncProps properties;
  LzmaEncProps_Init(&properties);
  if (level != -1) properties.level = level;

  BLOCK packed(std::max(512u, length));
  Header header;
  // The stream gets what the header leaves: a capacity of 1,000 bytes gives it 976, and the
  // encoder fails when that is too little.
  SizeT written = packed.capacity() - sizeof header, propertySize = LZMA_PROPS_SIZE;
  const int result = LzmaEncode(packed.data() + sizeof header, &written, buffer.data(), length, &properties,
                                header.properties, &propertySize, static_cast<int>(properties.writeEndMark),
                                nullptr, &allocator, &allocator);
  if (result != SZ_OK) return result;
  header.packed = static_cast<uint32_t>(written);
  header.unpacked = length;
  std::memcpy(packed.data(), &header, sizeof header);
  packed.add(packed.data(), static_cast<uint32_t>(sizeof header + written));
  buffer = std::move(packed);
  return kOk;
}
