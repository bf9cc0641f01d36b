#include <algorithm>
#include <array>
#include <string_view>

#include "core/block.h"
#include "core/quotedprintable.h"
#include "core/tblock.h"

namespace {

// --- Base64 ---

// The value of each character, shifted to where it belongs in a group of four; kNone for bytes outside the
// alphabet.
struct Base64Values {
  static constexpr uint32_t kNone = 1;
  std::array<CharTable<uint32_t>, 4> at{};

  explicit constexpr Base64Values(const CharTable<uint8_t>& values) {
    for (int i = 0; i < 4; ++i)
      for (int c = 0; c < 256; ++c) at[i][c] = values[c] > 63 ? kNone : uint32_t{values[c]} << (26 - 6 * i);
  }
};
constexpr Base64Values kAnyAlphabet(TBLOCK::Base64DecodeTable);
constexpr Base64Values kStandardAlphabet(chartab::folds(TBLOCK::Base64DecodeTable, {{{'-', '_'}, 0xFF}}));

// Decodes src, skipping bytes outside the alphabet, and returns the number of bytes written, at most `room`.
// May work in place. Padding ends a group, as texts may consist of several padded pieces. Of an incomplete
// group only whole bytes are written, or with partialByte also the bits that remain of the last one.
uint32_t decodeBase64(TBLOCK src, uint8_t* const out, uint32_t room,
                      const Base64Values& values = kAnyAlphabet, bool partialByte = false) {
  const auto& at = values.at;
  const uint8_t* p = src.begin();
  const uint8_t* const end = src.end();
  uint32_t n = 0;
  const auto isForeign = [&](uint8_t c) { return (at[0][c] & Base64Values::kNone) != 0; };
  while (n < room) {
    // Whole groups. The fourth byte stored is overwritten by the next group.
    const auto groups = std::min(static_cast<uint32_t>(end - p) / 4, (room - n - 1) / 3);
    for (const uint8_t* const last = p + size_t{4} * groups; p != last; p += 4, n += 3) {
      const uint32_t bits = at[0][p[0]] | at[1][p[1]] | at[2][p[2]] | at[3][p[3]];
      if (bits & Base64Values::kNone) break;
      const uint32_t bigEndian = __builtin_bswap32(bits);
      std::memcpy(out + n, &bigEndian, sizeof bigEndian);
    }
    if (p != end && isForeign(*p)) {  // mostly a line ends
      p = std::find_if_not(p, end, isForeign);
      continue;
    }
    // A group with other bytes in it, a padded one, or the last.
    uint32_t bits = 0;
    int digits = 0;
    for (; p < end && digits < 4; ++p) {
      const uint32_t value = at[digits][*p];
      if (value & Base64Values::kNone) {
        if (*p == '=' && digits >= 2) break;
        continue;
      }
      bits |= value;
      ++digits;
    }
    p = std::find_if_not(p, end, isForeign);
    const int bytes = std::min(digits - (partialByte && p == end ? 0 : 1), 3);
    for (int i = 0; i < bytes && n < room; ++i) out[n++] = static_cast<uint8_t>(bits >> (24 - 8 * i));
    if (p == end) break;
  }
  return n;
}

// Base64 text may be a little damaged: a tenth of the line may be other bytes, repeated ones counting once.
bool isBase64Line(TBLOCK line) {
  uint32_t allowed = line.len / 10;
  uint8_t last = '=';
  for (const uint8_t c : line) {
    if (TBLOCK::Base64DecodeTable[c] <= 63 || c == '=' || c == last) continue;
    if (!allowed--) return false;
    last = c;
  }
  return true;
}

// --- Uuencode ---

constexpr uint32_t kUuLineMax = 131;  // what is longer is taken as several lines
constexpr uint32_t kUuBytesMax = 45;  // decoded, a line

TBLOCK nextUuLine(TBLOCK& text) {
  const TBLOCK start = text.first(kUuLineMax + 2);
  TBLOCK rest = start;
  const TBLOCK line = TBLOCK::NextHeaderLine(rest).first(kUuLineMax);
  text.advance(line.len < kUuLineMax ? start.len - rest.len : kUuLineMax);
  return line;
}

// Whether a line begins with `word`, or has it behind a stray first byte.
bool isUuMark(TBLOCK line, std::string_view word) {
  return line.view().starts_with(word) || line.from(1).view().starts_with(word);
}

// Appends the first file of a text, at most `max` bytes of it. False without a file or memory.
bool decodeUuText(TBLOCK text, BLOCK& out, uint32_t max) {
  do {
    if (text.empty()) return false;
  } while (!isUuMark(nextUuLine(text), "begin "));

  while (!text.empty() && max) {
    const TBLOCK line = nextUuLine(text);
    if (isUuMark(line, "end")) break;
    if (line.empty() || line.front() >= 'a') continue;
    const uint32_t count = (line.front() - 32u) & 63;
    if (!count || count > kUuBytesMax) continue;

    uint8_t chars[kUuBytesMax / 3 * 4];
    std::memset(chars, ' ', sizeof chars);  // trailing blanks often get lost
    std::memcpy(chars, line.ptr + 1, std::min<size_t>(line.len - 1, sizeof chars));
    uint8_t bytes[kUuBytesMax];
    for (uint32_t i = 0, j = 0; i < count; i += 3, j += 4) {
      uint32_t bits = 0;
      for (uint32_t k = j; k < j + 4; ++k) bits = bits << 6 | ((chars[k] - 32u) & 63);
      bytes[i] = static_cast<uint8_t>(bits >> 16);
      bytes[i + 1] = static_cast<uint8_t>(bits >> 8);
      bytes[i + 2] = static_cast<uint8_t>(bits);
    }
    const uint32_t n = std::min(count, max);
    if (!out.add(bytes, n)) return false;
    max -= n;
  }
  return true;
}

// --- Image sizes ---

// The start of a JPEG frame header in base64, as it reads behind the '/' that its 0xFF byte gives. The byte
// may stand at each of three places in a base64 group; `skip` characters on, a group begins, and its first
// `bytes` bytes end with height and width.
struct JpegFrame {
  const char* text;
  uint32_t skip;
  int bytes;
};
constexpr JpegFrame kJpegFrames[] = {
    {"8AAEQg", 3, 6}, {"8AACwg", 3, 6}, {"8IAEQg", 3, 6}, {"8IACwg", 3, 6},
    {"AABEI", 5, 4},  {"AAAsI", 5, 4},  {"CABEI", 5, 4},  {"CAAsI", 5, 4},
    {"wAARCA", 4, 5}, {"wgARCA", 4, 5}, {"wAALCA", 4, 5}, {"wgALCA", 4, 5},
};

// Takes the next character that isn't part of a line end; NUL at the end of the text.
uint8_t takeChar(TBLOCK& text) {
  while (!text.empty()) {
    const uint8_t c = text.front();
    text.advance(1);
    if (c != '\r' && c != '\n') return c;
  }
  return 0;
}

bool beginsWith(TBLOCK text, const char* chars) {
  for (; *chars; ++chars)
    if (takeChar(text) != static_cast<uint8_t>(*chars)) return false;
  return true;
}

uint32_t bigEndian16(const uint8_t* p) {
  return static_cast<uint32_t>(p[0] << 8 | p[1]);
}

}  // namespace

bool TBLOCK::CheckBlockBase64(TBLOCK& b, bool trim) {
  TBLOCK text = b;
  for (TBLOCK rest = text; !rest.empty();) {
    const TBLOCK line = BlockNextLine(rest).trimmed();
    if (line.empty()) continue;
    if (isBase64Line(line)) break;
    if (!trim) return false;
    text = rest;
  }
  for (TBLOCK rest = text; !rest.empty();) {
    const void* const lf = memrchr(rest.ptr, '\n', rest.len);
    const uint32_t before = lf ? static_cast<uint32_t>(static_cast<const uint8_t*>(lf) - rest.ptr) : 0;
    const TBLOCK line = (lf ? rest.from(before + 1) : rest).trimmed();
    rest.len = before && rest[before - 1] == '\r' ? before - 1 : before;
    if (line.empty()) continue;
    if (isBase64Line(line)) break;
    if (!trim) return false;
    text.len = rest.len;
  }
  if (trim) b = text;
  return !text.empty();
}

void TBLOCK::BlockUnbase64(TBLOCK src, WBLOCK& out, bool raw, bool inUrl) {
  if (src.empty()) src = {};
  TBLOCK text = src;
  if (!raw && src.find('\n') >= 0) CheckBlockBase64(text, true);
  const TBLOCK head = text.empty() ? src : src.first(static_cast<uint32_t>(text.ptr - src.ptr));
  const TBLOCK tail = src.from(head.len + text.len);

  uint8_t* const dst = out.ptr;
  uint32_t n = 0;
  if (head.len <= out.len) {
    if (dst != src.ptr && head.len) std::memmove(dst, head.ptr, head.len);
    n = head.len;
  }
  n += decodeBase64(text, dst + n, (out.len ? out.len : src.len) - n,
                    inUrl ? kAnyAlphabet : kStandardAlphabet);
  if (!tail.empty() && out.len >= n && tail.len <= out.len - n) {
    std::memmove(dst + n, tail.ptr, tail.len);
    n += tail.len;
  }
  out.len = n;
}

bool TBLOCK::BlockUnbase64Bytes(TBLOCK src, uint8_t* buf, int n) {
  if (src.empty() || n < 0) return false;
  return decodeBase64(src, buf, static_cast<uint32_t>(n)) == static_cast<uint32_t>(n);
}

uint32_t TBLOCK::BlockBase64(TBLOCK src, WBLOCK dst, bool wrap, const char* alphabet, char pad) {
  constexpr uint32_t kLineGroups = 76 / 4;
  const uint64_t lineEnds = wrap ? src.len / 3 / kLineGroups : 0;
  if (src.empty() || dst.empty() || dst.len < (src.len + 2ull) / 3 * 4 + 2 * lineEnds) return 0;
  const char* const chars = alphabet && std::strlen(alphabet) == 64 ? alphabet : szBase64CodeTable;

  uint8_t* out = dst.ptr;
  const auto put = [&](uint32_t bits, int count) {
    for (int i = 0; i < count; ++i) *out++ = static_cast<uint8_t>(chars[bits >> (18 - 6 * i) & 63]);
  };
  const uint8_t* p = src.ptr;
  for (uint32_t group = 1; group <= src.len / 3; ++group, p += 3) {
    put(static_cast<uint32_t>(p[0] << 16 | p[1] << 8 | p[2]), 4);
    if (wrap && group % kLineGroups == 0) {
      *out++ = '\r';
      *out++ = '\n';
    }
  }
  if (src.len % 3 == 1) {
    put(static_cast<uint32_t>(p[0] << 16), 2);
    *out = static_cast<uint8_t>(pad);
  } else if (src.len % 3 == 2) {
    put(static_cast<uint32_t>(p[0] << 16 | p[1] << 8), 3);
  }
  return static_cast<uint32_t>(out - dst.ptr);
}

void TBLOCK::DecodeUU(WBLOCK& b) {
  // Short lines are padded and may decode to more than the text held: what has no room in it is left out.
  BLOCK decoded(b.len);
  if (!decodeUuText(b, decoded, b.len)) return;
  b.len = decoded.length();
  if (b.len) std::memcpy(b.ptr, decoded.data(), b.len);
}

void TBLOCK::DecodeQuotedPrintable(WBLOCK& b) {
  b.len = static_cast<uint32_t>(decodeQuotedPrintable(b, b.ptr, false) - b.ptr);
}

bool TBLOCK::Base64JpegSize(TBLOCK b, uint32_t& width, uint32_t& height) {
  b = b.first(4096);
  for (;;) {
    const int64_t slash = b.find('/');
    if (slash < 0) return false;
    b.advance(static_cast<uint32_t>(slash) + 1);
    if (b.len < 32) return false;
    for (const JpegFrame& frame : kJpegFrames) {
      if (!beginsWith(b, frame.text)) continue;
      for (uint32_t i = 0; i < frame.skip; ++i) takeChar(b);
      uint8_t bytes[6];
      if (!BlockUnbase64Bytes(b, bytes, frame.bytes)) continue;
      height = bigEndian16(bytes + frame.bytes - 4);
      width = bigEndian16(bytes + frame.bytes - 2);
      return true;
    }
  }
}

bool TBLOCK::Base64PngSize(TBLOCK b, uint32_t& width, uint32_t& height) {
  uint8_t bytes[9];  // from the file's byte 15 on: width and height follow it
  if (b.len < 32 || !BlockUnbase64Bytes(b.from(20), bytes, 9)) return false;
  width = bigEndian16(bytes + 3);
  height = bigEndian16(bytes + 7);
  return true;
}

BLOCK BLOCK::encode64() const {
  const uint64_t size = (length_ + 2ull) / 3 * 4;
  if (size > UINT32_MAX) return BLOCK();
  BLOCK out(static_cast<uint32_t>(size));
  out.add(out.data(), TBLOCK::BlockBase64(block(), {out.capacity(), out.data()}, false, nullptr, '='));
  while (out.length() % 4) out.add('=');
  return out;
}

BLOCK BLOCK::decode64() const {
  // A last group of 2 or 3 characters gives one byte more than it holds whole; callers count on it.
  BLOCK out(static_cast<uint32_t>(length_ * 3ull / 4 + 3));
  out.add(out.data(), decodeBase64(block(), out.data(), out.capacity(), kStandardAlphabet, true));
  return out;
}

bool BLOCK::uudecode(BLOCK& out) const {
  out = BLOCK(static_cast<uint32_t>(length_ * 3ull / 4 + 4), std::max(length_, _DEFALLOCSIZE));
  return decodeUuText(block(), out, UINT32_MAX);
}
