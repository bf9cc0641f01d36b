#include "core/charset.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "core/asciirun.h"
#include "core/doublebyte.h"

namespace {

struct LookAlikes {
  uint8_t byte;
  std::u32string_view characters;
};

#include "core/charset_tables.inc"

// The marker byte of a code point that has no internal byte. Symbols, such as emojis, belong to no script.
constexpr uint8_t scriptMarker(uint32_t cp) {
  const auto in = [cp](uint32_t first, uint32_t last) { return first <= cp && cp <= last; };
  if (cp == 0x34F || in(0x2000, 0x2BFF) || in(0xFE00, 0xFE0F) || in(0x1F000, 0x1FAFF)) return CHUNK_CHAR;
  if (in(0x200, 0x3FF) || in(0x1F00, 0x1FFF)) return CHUNK_GREEK;
  if (in(0x400, 0x52F)) return CHUNK_CYRILLIC;
  if (in(0x3040, 0x30FF) || in(0x3400, 0x4DBF) || in(0x4E00, 0x9EFF) || in(0xAC00, 0xD7AF) ||
      in(0xFF00, 0xFFEF))
    return CHUNK_ASIAN;
  return CHUNK;
}

// The internal byte of every code point, markers included, in pages of 256 code points.
class InternalBytes {
 public:
  consteval InternalBytes() {
    for (uint32_t p = 0; p < std::size(pageOf_); ++p) {
      const uint8_t first = scriptMarker(p << 8), last = scriptMarker(p << 8 | 0xFF);
      pageOf_[p] = first != last          ? addPage(p)
                   : first == CHUNK_ASIAN ? kAllAsian
                   : first == CHUNK_CHAR  ? kAllSymbols
                                          : kAllOther;
    }
    for (uint32_t i = 0; i < 256; ++i) {
      pages_[kAllAsian][i] = CHUNK_ASIAN;
      pages_[kAllOther][i] = CHUNK;
      pages_[kAllSymbols][i] = CHUNK_CHAR;
    }
    pageOf_[0] = addPage(0);
    for (uint32_t i = 0; i < 256; ++i) pages_[pageOf_[0]][i] = static_cast<uint8_t>(i);
    set(0xFFFF, 0x7F);  // what the single-byte tables hold for an undefined byte
    for (const auto& row : kLookAlikes)
      for (const char32_t cp : row.characters) set(cp, row.byte);
  }

  constexpr uint8_t operator[](uint32_t cp) const {
    return cp >> 8 < std::size(pageOf_) ? pages_[pageOf_[cp >> 8]][cp & 0xFF] : CHUNK;
  }

 private:
  static constexpr uint8_t kAllOther = 0, kAllAsian = 1, kAllSymbols = 2;

  consteval uint8_t addPage(uint32_t p) {
    for (uint32_t i = 0; i < 256; ++i) pages_[used_][i] = scriptMarker(p << 8 | i);
    return used_++;
  }
  consteval void set(uint32_t cp, uint8_t byte) {
    uint8_t& page = pageOf_[cp >> 8];
    if (page <= kAllSymbols) page = addPage(cp >> 8);
    pages_[page][cp & 0xFF] = byte;
  }

  uint8_t pageOf_[0x200] = {};
  uint8_t pages_[38][256] = {};
  uint8_t used_ = 3;
};

constexpr InternalBytes kInternalBytes;

struct CharsetName {
  std::string_view name;
  TCharsetFamily family;
  uint16_t index;
};

constexpr CharsetName kCharsetNames[] = {
    {"utf-8", csUnicode, 0},        {"utf-7", csUnicode, 1},        {"unicode-1-1-utf-7", csUnicode, 1},
    {"windows-1252", csWindows, 0}, {"windows-1250", csWindows, 1}, {"windows-1251", csWindows, 2},
    {"windows-1253", csWindows, 3}, {"windows-1254", csWindows, 4}, {"windows-1255", csWindows, 5},
    {"windows-1256", csWindows, 6}, {"windows-1257", csWindows, 7}, {"windows-1258", csWindows, 8},
    {"iso-8859-1", csIso8859, 1},   {"iso-8859-2", csIso8859, 2},   {"iso-8859-3", csIso8859, 3},
    {"iso-8859-4", csIso8859, 4},   {"iso-8859-5", csIso8859, 5},   {"iso-8859-6", csIso8859, 6},
    {"iso-8859-7", csIso8859, 7},   {"iso-8859-8", csIso8859, 8},   {"iso-8859-9", csIso8859, 9},
    {"iso-8859-10", csIso8859, 10}, {"iso-8859-11", csIso8859, 11}, {"iso-8859-12", csIso8859, 12},
    {"iso-8859-13", csIso8859, 13}, {"iso-8859-14", csIso8859, 14}, {"iso-8859-15", csIso8859, 15},
    {"iso-8859-16", csIso8859, 16}, {"us-ascii", csAsciiKoi8, 0},   {"koi8-r", csAsciiKoi8, 1},
    {"koi8-u", csAsciiKoi8, 2},     {"iso-2022-jp", csIso2022, 0},  {"big5", csDoubleByte, 0},
    {"gb2312", csDoubleByte, 1},    {"euc-jp", csDoubleByte, 2},    {"euc-kr", csDoubleByte, 3},
    {"euc-cn", csDoubleByte, 4},
};

// Gives internal bytes and counts the look-alikes by script, in registers while a text is converted.
class ToInternal {
 public:
  explicit ToInternal(TCharset& charset) : charset_(charset) {}
  ToInternal(const ToInternal&) = delete;
  ~ToInternal() {
    charset_.zones[Cp1252Zones[CHUNK_GREEK]] += greek_;
    charset_.zones[Cp1252Zones[CHUNK_CYRILLIC]] += cyrillic_;
  }

  uint8_t operator()(uint32_t cp) {
    if (cp < 0x80) return static_cast<uint8_t>(cp);
    const uint8_t b = kInternalBytes[cp];
    if (cp >= 0x200 && cp < 0x2000) {
      const uint8_t script = scriptMarker(cp);
      greek_ += script == CHUNK_GREEK && b != script;
      cyrillic_ += script == CHUNK_CYRILLIC && b != script;
    }
    return b;
  }

 private:
  TCharset& charset_;
  uint32_t greek_ = 0, cyrillic_ = 0;
};

// Converts the bytes from `first` (0x80 or above) on in place.
template <uint32_t toUc(uint8_t, uint16_t)>
void rewriteBytes(TCharset& charset, TBLOCK text, uint8_t first) {
  if (text.empty()) return;
  ToInternal toInternal(charset);
  uint8_t* const end = writable(text.end());
  for (uint8_t* p = writable(text.ptr); (p = writable(skipAscii(p, end))) != end; ++p)
    if (*p >= first) *p = toInternal(toUc(*p, charset.index));
}

// Counts of the ten zones in one word, six bits each.
constexpr uint32_t kZoneBits = 6, kZoneMax = (1 << kZoneBits) - 1;
constexpr uint32_t kFirstMarkerZone = 5;

constexpr CharTable<uint64_t> zoneUnits() {
  CharTable<uint64_t> units{};
  for (size_t b = 0; b < units.size(); ++b) units[b] = uint64_t{1} << kZoneBits * Cp1252Zones[b];
  return units;
}
constexpr CharTable<uint64_t> kZoneUnits = zoneUnits();

}  // namespace

uint32_t GetCharsetInfo(TBLOCK name) {
  for (const auto& known : kCharsetNames)
    if (TBLOCK::EqualFolded(name, toBlock(known.name))) return uint32_t{known.family} << 16 | known.index;
  return 0;
}

uint8_t UcToCp1252(uint32_t cp) {
  const uint8_t b = kInternalBytes[cp];
  return cp > 0xFF && Cp1252Zones[b] >= kFirstMarkerZone ? CHUNK : b;
}

uint8_t* UcToCp1252(uint32_t cp, uint8_t* out) {
  *out = UcToCp1252(cp);
  return out + 1;
}

uint32_t WcpToUc(uint8_t b, uint16_t index) {
  if (b < 0x80) return b;
  return index < std::size(kWindows) ? kWindows[index][b - 0x80] : 0xFFFF;
}

uint32_t IsoToUc(uint8_t b, uint16_t index) {
  if (b < 0xA0) return b;
  return index < std::size(kIso8859) ? kIso8859[index][b - 0xA0] : 0xFFFF;
}

uint32_t Koi8ToUc(uint8_t b, uint16_t index) {
  if (b < 0x80) return b;
  return index - 1u < std::size(kKoi8) ? kKoi8[index - 1][b - 0x80] : 0xFFFF;
}

void TCharset::setName(TBLOCK charsetName) {
  if (charsetName.empty()) return;
  name = charsetName;
  const uint32_t info = GetCharsetInfo(name);
  family = static_cast<uint16_t>(info >> 16);
  index = static_cast<uint16_t>(info);
}

uint8_t TCharset::ucToCp1252(uint32_t cp) {
  return ToInternal(*this)(cp);
}

uint8_t TCharset::wcpToCp1252(uint8_t b) {
  return index == 0 || b < 0x80 ? b : ucToCp1252(WcpToUc(b, index));
}

uint8_t TCharset::isoToCp1252(uint8_t b) {
  return index == 1 || b < 0xA0 ? b : ucToCp1252(IsoToUc(b, index));
}

uint8_t TCharset::altToCp1252(uint8_t b) {
  return index == 0 || b < 0x80 ? b : ucToCp1252(Koi8ToUc(b, index));
}

void TCharset::blockWcpToCp1252(TBLOCK src, TBLOCK& out) {
  out = src;
  if (index != 0) rewriteBytes<WcpToUc>(*this, src, 0x80);
}

void TCharset::blockIsoToCp1252(TBLOCK src, TBLOCK& out) {
  out = src;
  if (index != 1) rewriteBytes<IsoToUc>(*this, src, 0xA0);
}

void TCharset::blockAltToCp1252(TBLOCK src, TBLOCK& out) {
  out = src;
  if (index != 0) rewriteBytes<Koi8ToUc>(*this, src, 0x80);
}

void TCharset::blockUtfToCp1252(TBLOCK src, TBLOCK& out) {
  out = src;
  if (index == 0) blockUtf8ToCp1252(src, out);
  if (index == 1) blockUtf7ToCp1252(src, out);
}

bool isNeverSeen(uint32_t cp) {
  const auto in = [cp](uint32_t first, uint32_t last) { return first <= cp && cp <= last; };
  return cp == 0xAD || cp == 0x34F || in(0x200B, 0x200F) || in(0x202A, 0x202E) || in(0x2060, 0x206F) ||
         in(0xFE00, 0xFE0F) || cp == 0xFEFF || in(0xE0000, 0xE0FFF);
}

void TCharset::blockUtf8ToCp1252(TBLOCK src, TBLOCK& out) {
  out = src;
  // Single-byte text under a wrong name stays as it is.
  if (!BlockContainsUtf8(src)) return;
  const uint8_t* const end = src.end();
  ToInternal toInternal(*this);
  const uint8_t* in = skipAscii(src.ptr, end);
  uint8_t* to = writable(in);
  while (in != end) {
    uint32_t cp;
    in += Utf8ToUc({static_cast<uint32_t>(end - in), in}, cp);
    // Nothing unseen parts a word.
    const bool inWord =
        to != src.ptr && BitChars[to[-1]] & bitLetter && in != end && BitChars[*in] & bitLetter;
    if (!inWord || !isNeverSeen(cp)) *to++ = toInternal(cp);
    copyAscii(in, end, to);
  }
  out.len = static_cast<uint32_t>(to - src.ptr);
}

void TCharset::blockUtf7ToCp1252(TBLOCK src, TBLOCK& out) {
  blockUtf7To(src, out, writable(src.ptr), UcToCp1252);
}

void TCharset::blockDbcsToCp1252(TBLOCK src, TBLOCK& out) {
  ToInternal toInternal(*this);
  uint8_t* to = writable(src.ptr);
  decodeDoubleByte(src, index, [&](uint32_t cp) { *to++ = toInternal(cp); });
  out = {static_cast<uint32_t>(to - src.ptr), src.ptr};
}

void TCharset::block2022ToCp1252(TBLOCK src, TBLOCK& out) {
  ToInternal toInternal(*this);
  uint8_t* to = writable(src.ptr);
  decodeIso2022(src, [&](uint32_t cp) { *to++ = toInternal(cp); });
  out = {static_cast<uint32_t>(to - src.ptr), src.ptr};
}

bool TCharset::blockToCp1252(TBLOCK src, TBLOCK& out) {
  out = src;
  switch (family) {
    case csUnknown:
      if (!name.empty() || !isBlockIso2022(src)) return false;
      [[fallthrough]];
    case csIso2022:
      block2022ToCp1252(src, out);
      return true;
    case csWindows:
      blockWcpToCp1252(src, out);
      return true;
    case csIso8859:
      blockIsoToCp1252(src, out);
      return true;
    case csUnicode:
      blockUtfToCp1252(src, out);
      return true;
    case csAsciiKoi8:
      blockAltToCp1252(src, out);
      return true;
    case csDoubleByte:
      blockDbcsToCp1252(src, out);
      return true;
    default:
      return false;
  }
}

bool TCharset::decode(uint32_t codePoint, TBLOCK& out, BLOCK& buf) {
  if (buf.capacity() - buf.length() < 4 && !buf.addSpace(BLOCK::_DEFALLOCSIZE)) return false;
  uint8_t* const to = buf.data() + buf.length();
  *to = UcToCp1252(codePoint);
  out = {1, to};
  return true;
}

void TCharset::zoneUpdate(TBLOCK text) {
  if (family == csUnknown) return;
  while (!text.empty()) {
    const TBLOCK chunk = text.first(kZoneMax);
    text.advance(chunk.len);
    uint64_t counts = 0;
    for (const uint8_t b : chunk) counts += kZoneUnits[b];
    for (uint32_t z = 0; z < std::size(zones); ++z) zones[z] += counts >> kZoneBits * z & kZoneMax;
    if (!(counts >> kZoneBits * kFirstMarkerZone)) continue;
    for (const uint8_t& b : chunk) {
      if (Cp1252Zones[b] < kFirstMarkerZone) continue;
      *writable(&b) = CHUNK_CHAR;
      ++zones[9];
    }
  }
}

void TCharset::addZoneCounts(const TCharset& other) {
  for (size_t z = 0; z < std::size(zones); ++z) zones[z] += other.zones[z];
}

bool TCharset::checkZone(TCHARZONE zone) const {
  const uint32_t letters = zones[1];
  switch (zone) {
    case 0:
    case 2:
    case 3:
      return zones[zone] != 0;
    case 1:
      return 2 * (uint64_t{zones[5]} + zones[7] + zones[8]) < letters;
    case 4:
      return zones[4] > letters / 10 + 1;
    case 5:
    case 6:
    case 7:
    case 8:
      return zones[zone] > letters / 2 + 1;
    case 9:
      return zones[9] > std::max(letters / 10 + 1, 10u);
    default:
      return false;
  }
}
