#include "core/doublebyte.h"

#include <algorithm>
#include <iterator>

namespace {

// Characters of four bytes from this place in their order on.
struct Gb18030Range {
  char16_t place, first;
};
constexpr uint32_t kGb18030Beyond = 189000;  // the place of U+10000

#include "core/doublebyte_tables.inc"

constexpr DoubleByteSet big5{kBig5, nullptr, std::size(kBig5) / 191, 0x40, 191};

// A set of 94 x 94 characters, stored up to its last row in use.
template <size_t N>
constexpr DoubleByteSet grid(const char16_t (&characters)[N]) {
  return {characters, nullptr, N / 94, 0xA1, 94};
}
template <size_t N>
constexpr DoubleByteSet grid(const char32_t (&characters)[N]) {
  return {nullptr, characters, N / 94, 0xA1, 94};
}

constexpr DoubleByteSet gb2312 = grid(kGb2312);
constexpr DoubleByteSet ksx1001 = grid(kKsx1001);
constexpr DoubleByteSet jisx0208 = grid(kJisx0208);
constexpr DoubleByteSet jisx0212 = grid(kJisx0212);
constexpr DoubleByteSet jisx0213Plane1 = grid(kJisx0213Plane1);
constexpr DoubleByteSet jisx0213Plane2 = grid(kJisx0213Plane2);

// By DoubleByteCharset.
constexpr const DoubleByteSet* kCharsets[] = {&big5, &gb2312, &jisx0208, &ksx1001, &gb2312, &jisx0208};

constexpr int kIso2022Escapes = 6;  // that many make a text ISO-2022

}  // namespace

const Iso2022Set Iso2022Sets[13] = {
    {"\x1B(B", nullptr, false},          {"\x1B(J", nullptr, true},
    {"\x1B$@", &jisx0208, false},        {"\x1B$B", &jisx0208, false},
    {"\x1B$(D", &jisx0212, false},       {"\x1B$A", &gb2312, false},
    {"\x1B$(C", &ksx1001, false},        {"\x1B.A", nullptr, false},
    {"\x1B.B", nullptr, false},          {"\x1B$(O", &jisx0213Plane1, false},
    {"\x1B$(P", &jisx0213Plane2, false}, {"\x1B$(Q", &jisx0213Plane1, false},
    {"\x1B$)C", &ksx1001, false},
};

uint32_t DbcsToUc(uint16_t index, uint8_t lead, uint8_t second) {
  // EUC-JP puts half-width katakana behind 0x8E.
  if (index == kEucJp && lead == 0x8E)
    return second >= 0xA1 && second <= 0xDF ? second + kHalfWidth : kUnmapped;
  // Shift_JIS packs two rows of the grid behind each lead byte.
  if (index == kShiftJis) {
    if (second == 0x7F || second > 0xFC) return kUnmapped;
    const uint32_t column = second - (second > 0x7F ? 0x41 : 0x40);
    lead = static_cast<uint8_t>((lead - (lead < 0xA0 ? 0x81 : 0xC1)) * 2 + column / 94 + 0xA1);
    second = static_cast<uint8_t>(column % 94 + 0xA1);
  }
  return index < std::size(kCharsets) ? kCharsets[index]->codePoint(lead, second) : kUnmapped;
}

uint32_t Gb18030ToUc(const uint8_t* quad) {
  const uint32_t place =
      ((quad[0] - 0x81u) * 10 + (quad[1] - 0x30u)) * 1260 + (quad[2] - 0x81u) * 10 + (quad[3] - 0x30u);
  if (place >= kGb18030Beyond) return place - kGb18030Beyond + 0x10000;
  const auto* range = std::ranges::upper_bound(kGb18030, place, {}, &Gb18030Range::place);
  --range;
  return range->first ? range->first + (place - range->place) : kUnmapped;
}

int TCharset::getIso2022Esc(TBLOCK& text) {
  if (text.len < 3 || text.front() != 0x1B) return -1;
  const auto sameLetter = [](char a, uint8_t b) {
    return TBLOCK::LowerConvTable[static_cast<uint8_t>(a)] == TBLOCK::LowerConvTable[b];
  };
  for (size_t i = 0; i < std::size(Iso2022Sets); ++i) {
    const std::string_view escape = Iso2022Sets[i].escape;
    if (escape.size() > text.len || !std::equal(escape.begin(), escape.end(), text.ptr, sameLetter)) continue;
    text.advance(static_cast<uint32_t>(escape.size()));
    return static_cast<int>(i);
  }
  return -1;
}

bool TCharset::isBlockIso2022(TBLOCK text) {
  for (int found = 0; found < kIso2022Escapes; ++found) {
    const int64_t at = text.find(0x1B);
    if (at < 0) return false;
    text.advance(static_cast<uint32_t>(at));
    if (getIso2022Esc(text) < 0) return false;
  }
  return true;
}
