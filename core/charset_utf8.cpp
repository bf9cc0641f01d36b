// UTF-8 output of all charsets, into the spare capacity of a buffer.
#include <new>

#include "core/charset.h"
#include "core/doublebyte.h"
#include "core/utf.h"

namespace {

// Room for src in UTF-8, behind buf's bytes: no charset needs more than three bytes for one. Null without
// memory.
uint8_t* utf8Room(TBLOCK src, BLOCK& buf) try {
  // The product is taken in 64 bits because a 32-bit one could wrap and pass for a small need. A
  // source of 0x60000000 bytes needs 0x120000000, which is above UINT32_MAX and gives null.
  const uint64_t need = uint64_t{src.len} * 3;
  // Only the missing part is requested: with a need of 300 and 100 bytes spare, addSpace gets 200.
  const uint32_t spare = buf.capacity() - buf.length();
  if (need > UINT32_MAX || (spare < need && !buf.addSpace(static_cast<uint32_t>(need) - spare)))
    return nullptr;
  // Read after addSpace, since growing may move the bytes and an earlier pointer would then be
  // stale.
  return buf.data() + buf.length();
} catch (const std::bad_alloc&) {
  return nullptr;
}

// Runs write(position), which returns the position behind what it wrote.
template <class Write>
bool toUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf, Write write) {
  // Set first, so that an empty source and a failed allocation both leave out viewing the source.
  out = src;
  if (src.empty()) return true;
  uint8_t* const room = utf8Room(src, buf);
  if (!room) return false;
  // The length of buf is not raised here: out views bytes behind it, and another conversion into
  // the same buf starts at the same place unless the caller raises the length.
  out = {static_cast<uint32_t>(write(room) - room), room};
  return true;
}

bool bytesToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf, uint16_t index, uint32_t (*toUc)(uint8_t, uint16_t)) {
  return toUtf8(src, out, buf, [&](uint8_t* to) {
    for (const uint8_t b : src) to = UcToUtf8(toUc(b, index), to);
    return to;
  });
}

}  // namespace

bool TCharset::blockWcpToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf) {
  return bytesToUtf8(src, out, buf, index, WcpToUc);
}

bool TCharset::blockIsoToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf) {
  return bytesToUtf8(src, out, buf, index, IsoToUc);
}

bool TCharset::blockAltToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf) {
  out = src;
  // Index 0 needs no conversion: out stays a view of src and buf is left alone.
  return index == 0 || bytesToUtf8(src, out, buf, index, Koi8ToUc);
}

bool TCharset::blockUtfToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf) {
  out = src;
  return index == kUtf8 || toUtf8(src, out, buf, [&](uint8_t* to) {
           // The decoders hand over one code point at a time. The lambda holds the write position
           // by reference, so each call continues behind the previous one.
           const auto write = [&](uint32_t cp) { to = UcToUtf8(cp, to); };
           if (index == kUtf7)
             decodeUtf7(src, write);
           else
             decodeUtf16(src, IsBigEndian(src, index), write);
           return to;
         });
}

bool TCharset::blockDbcsToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf) {
  return toUtf8(src, out, buf, [&](uint8_t* to) {
    decodeDoubleByte(src, index, [&](uint32_t cp) { to = UcToUtf8(cp, to); });
    return to;
  });
}

bool TCharset::block2022ToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf) {
  return toUtf8(src, out, buf, [&](uint8_t* to) {
    decodeIso2022(src, [&](uint32_t cp) { to = UcToUtf8(cp, to); });
    return to;
  });
}

bool TCharset::blockToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf) {
  // Covers the paths that return false without calling a converter, such as an unknown charset
  // that has a name or whose text is not taken for ISO 2022.
  out = src;
  switch (family) {
    case csUnknown:
      return name.empty() && isBlockIso2022(src) && block2022ToUtf8(src, out, buf);
    case csWindows:
      return blockWcpToUtf8(src, out, buf);
    case csIso8859:
      return blockIsoToUtf8(src, out, buf);
    case csUnicode:
      return blockUtfToUtf8(src, out, buf);
    case csAsciiKoi8:
      return blockAltToUtf8(src, out, buf);
    case csIso2022:
      return block2022ToUtf8(src, out, buf);
    case csDoubleByte:
      return blockDbcsToUtf8(src, out, buf);
    default:
      return false;
  }
}
