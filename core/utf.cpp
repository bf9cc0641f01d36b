// UTF-8, character by character.
#include "core/utf.h"

#include <bit>

#include "core/asciirun.h"
#include "core/charset.h"

namespace {

// Length of the sequence that a lead byte announces; 1 for a byte that can't be one.
uint32_t announcedLength(uint8_t lead) {
  // 0xE2 begins with three ones and announces 3 bytes. A single one marks a continuation byte, and
  // seven or eight begin no sequence.
  const int ones = std::countl_one(lead);
  return ones >= 2 && ones <= 6 ? static_cast<uint32_t>(ones) : 1;
}

bool isContinuation(uint8_t b) {
  return (b & 0xC0) == 0x80;
}

}  // namespace

uint32_t GetUtf8SeqLen(TBLOCK text) {
  if (text.empty()) return 0;
  const uint32_t n = announcedLength(text.front());
  // A sequence cut off by the end gives its full length, more than text holds, and its bytes
  // aren't checked.
  if (n > text.len) return n;
  for (uint32_t i = 1; i < n; ++i)
    if (!isContinuation(text[i])) return 1;
  return n;
}

bool BlockContainsUtf8(TBLOCK text) {
  if (text.empty()) return false;
  const uint8_t* const end = text.end();
  for (const uint8_t* p = text.ptr; (p = skipAscii(p, end)) != end; ++p)
    if (GetUtf8SeqLen({static_cast<uint32_t>(end - p), p}) > 1) return true;
  return false;
}

bool isUtf16(TBLOCK file) {
  // Without a mark, a zero among the first two bytes decides, as in "A\0".
  return HasUtf16Mark(file) || file.first(2).find(0) >= 0;
}

TBLOCK withoutByteOrderMark(TBLOCK file) {
  return file.view().starts_with("\xEF\xBB\xBF") ? file.from(3) : file;
}

// Returns the bytes used. A malformed or cut-off sequence uses one byte, and cp is then the lead
// byte itself; for an empty text cp isn't set.
uint32_t Utf8ToUc(TBLOCK text, uint32_t& cp) {
  if (text.empty()) return 0;
  const uint8_t lead = text.front();
  cp = lead;
  const uint32_t n = announcedLength(lead);
  if (n == 1 || n > text.len) return 1;
  // For three bytes the mask is 0x0F: E2 82 AC gives 2, then 0x82, then 0x20AC.
  uint32_t value = lead & (0x7Fu >> n);
  for (uint32_t i = 1; i < n; ++i) {
    if (!isContinuation(text[i])) return 1;
    value = value << 6 | (text[i] & 0x3F);
  }
  cp = value;
  return n;
}

uint8_t* UcToUtf8(uint32_t cp, uint8_t* out) {
  if (cp < 0x80) {
    *out = static_cast<uint8_t>(cp);
    return out + 1;
  }
  // Beyond 31 bits nothing is written, and out comes back unmoved.
  if (cp >= 0x80000000) return out;
  // 0x20AC has 14 bits: (14 + 3) / 5 = 3 bytes.
  const int count = (std::bit_width(cp) + 3) / 5;  // n bytes hold 5 n + 1 bits
  for (int i = count - 1; i > 0; --i, cp >>= 6) out[i] = static_cast<uint8_t>(0x80 | (cp & 0x3F));
  // The loop has shifted cp down to the bits of the lead byte: 0xE0 | 2 = 0xE2.
  out[0] = static_cast<uint8_t>(0xFF00 >> count | cp);
  return out + count;
}

bool HasUtf16Mark(TBLOCK text) {
  return text.view().starts_with("\xFF\xFE") || text.view().starts_with("\xFE\xFF");
}

bool IsBigEndian(TBLOCK text, uint16_t charset) {
  const uint32_t mark = text.len < 2 ? 0 : text[0] << 8 | text[1];
  if (mark == 0xFEFF || mark == 0xFFFE) return mark == 0xFEFF;
  if (charset != kUtf16) return charset == kUtf16Big;
  int64_t zerosFirst = 0;
  // Zeros at even offsets speak for big endian, those at odd ones against it: "\0A\0B" gives 2. A
  // tie means little endian.
  for (uint32_t i = 0; i < text.len; ++i) zerosFirst += text[i] ? 0 : i % 2 ? -1 : 1;
  return zerosFirst > 0;
}
