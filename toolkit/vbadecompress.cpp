#include "toolkit/vbadecompress.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr uint32_t kChunkText = 4096;
constexpr uint32_t kHeader = 2;

uint32_t read16(const uint8_t* p) {
  return p[0] | uint32_t{p[1]} << 8;
}

// The text of one compressed chunk.
class ChunkText {
 public:
  // False when the chunk is damaged. The last token may reach beyond the chunk, but not beyond the input.
  bool decode(const uint8_t* p, const uint8_t* chunkEnd, const uint8_t* inputEnd) {
    while (p < chunkEnd) {
      uint32_t flags = *p++;
      for (int token = 0; token < 8 && p < chunkEnd; ++token, flags >>= 1) {
        if (flags & 1) {
          if (inputEnd - p < 2 || !repeat(read16(p))) return false;
          p += 2;
        } else {
          if (length_ == kChunkText) return false;
          text_[length_++] = *p++;
        }
      }
    }
    return true;
  }
  const uint8_t* data() const { return text_.data(); }
  uint32_t length() const { return length_; }

 private:
  // The more text there is, the more bits of a token tell how far back the copy begins.
  bool repeat(uint32_t token) {
    const int distanceBits = length_ <= 16 ? 4 : std::bit_width(length_ - 1);
    const uint32_t count = (token & 0xFFFF >> distanceBits) + 3;
    const uint32_t distance = (token >> (16 - distanceBits)) + 1;
    if (distance > length_ || count > kChunkText - length_) return false;
    for (const uint32_t end = length_ + count; length_ < end; ++length_)
      text_[length_] = text_[length_ - distance];  // may repeat what it has just written
    return true;
  }

  std::array<uint8_t, kChunkText> text_;
  uint32_t length_ = 0;
};

}  // namespace

VbaChunkFindings decompressVbaChunks(TBLOCK chunks, size_t limit, std::string& out) {
  VbaChunkFindings findings;
  const auto add = [&](const uint8_t* text, size_t length) {
    const size_t room = std::min(length, limit);
    out.append(reinterpret_cast<const char*>(text), room);
    limit -= room;
    if (room < length) findings.complete = false;
  };
  while (!chunks.empty() && findings.complete) {
    if (chunks.len <= kHeader) {
      findings.complete = false;
      break;
    }
    const uint32_t header = read16(chunks.ptr);
    const uint32_t size = (header & 0xFFF) + 3;
    const bool compressed = header & 0x8000;
    if ((header >> 12 & 7) != 3) findings.badSignature = true;
    if (!compressed && (header & 0xFFF) != 0xFFF) findings.badPlainSize = true;
    if (size > chunks.len) findings.chunkTooLong = true;

    if (compressed) {
      ChunkText text;
      const bool sound = text.decode(chunks.ptr + kHeader, chunks.first(size).end(), chunks.end());
      add(text.data(), text.length());
      if (!sound) findings.complete = false;
    } else {
      const TBLOCK text = chunks.from(kHeader).first(kChunkText);
      add(text.ptr, text.len);
    }
    if (findings.chunkTooLong) findings.complete = false;
    chunks.advance(size);
  }
  return findings;
}
