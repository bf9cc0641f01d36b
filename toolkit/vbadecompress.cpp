#include "toolkit/vbadecompress.h"

#include <array>
#include <bit>

#include "core/purse.h"
#include "toolkit/inflate.h"
#include "toolkit/reader.h"

namespace {

constexpr uint32_t kChunkText = 4096;

// The text of one compressed chunk.
class ChunkText {
 public:
  // False when the chunk, the first `size` bytes of the input, is damaged. Its last token may reach beyond
  // it.
  bool decode(std::string_view input, size_t size) {
    for (size_t at = 0; at < size;) {
      uint32_t flags = static_cast<uint8_t>(input[at++]);
      for (int token = 0; token < 8 && at < size; ++token, flags >>= 1) {
        if (flags & 1) {
          if (input.size() - at < 2 || !repeat(numberAt<uint16_t>(input.data() + at))) return false;
          at += 2;
        } else {
          if (length_ == kChunkText) return false;
          text_[length_++] = input[at++];
        }
      }
    }
    return true;
  }
  std::string_view text() const { return {text_.data(), length_}; }

 private:
  // The more text there is, the more bits of a token tell how far back the copy begins.
  bool repeat(uint32_t token) {
    const int distanceBits = length_ <= 16 ? 4 : std::bit_width(length_ - 1);
    const uint32_t count = (token & 0xFFFF >> distanceBits) + 3;
    const uint32_t distance = (token >> (16 - distanceBits)) + 1;
    if (distance > length_ || count > kChunkText - length_) return false;
    for (const uint32_t end = length_ + count; length_ < end; ++length_) {
      text_[length_] = text_[length_ - distance];  // may repeat what it has just written
    }
    return true;
  }

  std::array<char, kChunkText> text_;
  uint32_t length_ = 0;
};

}  // namespace

VbaChunkFindings decompressVbaChunks(std::string_view chunks, std::string& out) {
  constexpr uint64_t kCost = 8;  // of a byte of text
  VbaChunkFindings findings;
  const auto add = [&](std::string_view text) {
    Purse::pay(kCost * text.size());
    makeRoom(out, text.size(), chunks.size());
    out.append(text);
  };
  // Zeros behind the source are no chunks.
  while (chunks.substr(0, 2).find_first_not_of('\0') != chunks.npos) {
    if (chunks.size() < 3) {
      findings.complete = false;
      break;
    }
    const auto header = numberAt<uint16_t>(chunks.data());
    chunks.remove_prefix(2);
    size_t size = (header & 0xFFF) + 1;
    const bool compressed = header & 0x8000;
    if ((header >> 12 & 7) != 3) findings.badSignature = true;
    if (!compressed && size != kChunkText) findings.badPlainSize = true;
    if (size > chunks.size()) {
      findings.chunkTooLong = true;
      findings.complete = false;
      size = chunks.size();
    }
    Purse::pay(size);
    if (compressed) {
      ChunkText chunk;
      if (!chunk.decode(chunks, size)) findings.complete = false;
      add(chunk.text());
    } else {
      add(chunks.substr(0, kChunkText));
    }
    chunks.remove_prefix(size);
  }
  return findings;
}
