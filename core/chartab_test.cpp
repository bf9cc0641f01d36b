/*
 * Pins the contents of the character tables, both directly and through the static members of
 * TBLOCK. Class tables are checked by the number of bytes in a class and by full entries of chosen
 * bytes; fold tables by single rows and by a checksum over the whole table. The counts catch a
 * range that is too long or too short, and the single entries show which byte went wrong. An
 * intended change to a class has to be made in the expected numbers too, whereas a changed fold
 * checksum means that stored digests no longer match.
 */
#include "core/chartab.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "core/tblock.h"

namespace {

// Counts the bytes that have at least one of the given bits, so a composite mask gives the size of
// the union.
template <class T>
int64_t countWith(const CharTable<T>& table, T bits) {
  return std::count_if(table.begin(), table.end(), [=](T entry) { return (entry & bits) != 0; });
}

TEST(BitChars, SizesOfClasses) {
  // The counts follow from the ranges: white space is 0x01 to 0x20, 32 bytes, plus 0xA0;
  // hexadecimal digits are 10 + 6 + 6.
  const struct {
    uint32_t bits;
    int64_t bytes;
  } cases[] = {{bitWhiteSpace, 33},   {bitLowerAccent, 35}, {bitUpperAccent, 34}, {bitWordBreak, 40},
               {bitEmailAllowed, 22}, {bitUrlAllowed, 19},  {bitUrlExcluded, 16}, {bitLocuSep, 22},
               {bitVowel, 12},        {bitConsonant, 40},   {bitCurrency, 6},     {bitNonBreaking, 0},
               {bitHexa, 22},         {bitUseless, 3},      {bitQuote, 2},        {bitKeyword, 3}};
  for (const auto& c : cases) EXPECT_EQ(countWith(BitChars, c.bits), c.bytes) << std::hex << c.bits;
  EXPECT_EQ(countWith(ExtBitChars, extBitBase64), 65);
  EXPECT_EQ(countWith(ExtBitChars, extBitWhiteSpace), 5);
  // The highest bit in use is extBitExclamation, 0x8000000, so the top four must be clear.
  EXPECT_EQ(countWith(ExtBitChars, 0xF0000000u), 0);
  // One term for each range of the row in its order, and a last 4 for the single bytes.
  EXPECT_EQ(countWith(PhoneBitChars, PhoneBitUseless), 3 + 10 + 6 + 6 + 4 + 4);
  EXPECT_EQ(countWith(PhoneBitChars, PhoneBitBefore), 9);
}

TEST(BitChars, TellingBytes) {
  EXPECT_EQ(BitChars[0x00], 0u);
  EXPECT_EQ(BitChars[0x7F], 0u);
  // Whole entries are compared, not masked ones, so an additional class on the byte fails as well.
  EXPECT_EQ(BitChars[0xA0], bitWhiteSpace | bitWhiteChar);
  EXPECT_EQ(BitChars['-'], bitSign | bitDash | bitWordBreak | bitEmailAllowed | bitUrlAllowed);
  EXPECT_EQ(BitChars['|'], bitPipe | bitWordBreak | bitEmailAllowed | bitUrlExcluded);
  EXPECT_EQ(BitChars[0xDE], bitLowerAccent);
  EXPECT_EQ(BitChars[0xFE], bitUpperAccent);
}

TEST(BitChars, CompositeMasks) {
  // Literal values reveal a changed bit number that a comparison by name would miss: bitDomain is
  // 0x6 | 0x8 | 0x20 | 0x100 = 0x12E.
  const uint32_t masks[][2] = {
      {bitLetter, 0x8010006},  {bitUpperA, 0x8000004}, {bitLowerA, 0x10002},  {bitDomain, 0x12E},
      {bitNumeric, 0xB8},      {bitIpNumber, 0x68},    {bitWordSep, 0x48001}, {bitAntiBayesSep, 0x80A6},
      {bitUrlBreak, 0x800001}, {bitUrl, 0x40000E},     {bitEmail, 0x20000E},  {bitHtmlParam, 0xC01},
      {extBitEntity, 0x20006}, {bitAntiBayes, 0x406},  {bitHtml, 0x801},      {bitTime, 0x48}};
  for (const auto& [mask, value] : masks) EXPECT_EQ(mask, value);
}

TEST(Folds, TellingRows) {
  // Mostly the edges of the folds: bytes just outside a range, bytes that keep their value, and
  // those on which two tables disagree. A failure prints the index of the row.
  const struct {
    const CharTable<uint8_t>& table;
    uint8_t from, to;
  } rows[] = {
      {TBLOCK::NoConvTable, 0xC1, 0xC1},
      {TBLOCK::UpperToLower, 'Q', 'q'},
      {TBLOCK::UpperToLower, '|', 'y'},
      {TBLOCK::UpperToLower, 0xD7, 0xF7},
      {TBLOCK::UpperToLower, 0x8A, 0x8A},
      {TBLOCK::UpperToLower, 0xDF, 0xDF},
      {TBLOCK::LowerConvTable, '|', 'I'},
      {TBLOCK::LowerConvTable, 0xC0, 'a'},
      {TBLOCK::LowerConvTable, 0xC1, 0xC1},
      {TBLOCK::LowerConvTable, 0xC6, 'e'},
      {TBLOCK::LowerConvTable, 0xD8, '0'},
      {TBLOCK::LowerConvTable, 0xF0, 'o'},
      {TBLOCK::LowerConvTable, 0xFE, 0xFE},
      {TBLOCK::UpperConvTable, 0xC1, 'A'},
      {TBLOCK::UpperConvTable, 0x9C, 0x8C},
      {TBLOCK::UpperConvTable, 0xE6, 0xC6},
      {TBLOCK::UpperConvTable, 0xF8, 0xF8},
      {KeyTable, '7', '#'},
      {KeyTable, 0xE9, 'E'},
      {TBLOCK::AsciiConvTable, 0xD8, 'O'},
      {TBLOCK::AsciiConvTable, 0x80, '?'},
      {TBLOCK::AsciiConvTable, 0xFF, 'y'},
      {TBLOCK::AsciiLowerTable, 0xC9, 'e'},
      {TBLOCK::AsciiLowerTable, 0xA1, 'i'},
      {TBLOCK::AsciiLowerTable, 0xAA, 's'},
      {TBLOCK::AlphaConvTable, 0x00, ' '},
      {TBLOCK::AlphaConvTable, '\t', '\t'},
      {TBLOCK::AlphaConvTable, 0x7F, 0x7F},
      {TBLOCK::AsciiDigits, 'f', 15},
      {TBLOCK::AsciiDigits, 0xE9, 0xFF},
      {TBLOCK::Hexatable, 'A', 10},
      {TBLOCK::Hexatable, 'g', 0},
      {TBLOCK::Base64DecodeTable, '+', 62},
      {TBLOCK::Base64DecodeTable, '-', 62},
      {TBLOCK::Base64DecodeTable, '=', 0xFF},
  };
  for (const auto& row : rows) EXPECT_EQ(row.table[row.from], row.to) << &row - rows;
}

// Stored digests depend on every row of the folds, so a checksum of each table guards those not named above.
TEST(Folds, NoRowChanges) {
  const auto checksum = [](const CharTable<uint8_t>& table) {
    // The xor comes before the multiplication, so the position of an entry counts and not just its
    // value; exchanging two entries changes the sum. Unsigned overflow wraps by definition.
    uint32_t sum = 0x811C9DC5;
    for (const uint8_t c : table) sum = (sum ^ c) * 0x01000193;
    return sum;
  };
  EXPECT_EQ(checksum(TBLOCK::UpperToLower), 0xADA2267Cu);
  EXPECT_EQ(checksum(TBLOCK::LowerConvTable), 0xC2D55D3Eu);
  EXPECT_EQ(checksum(TBLOCK::UpperConvTable), 0xA3E1DEA1u);
  EXPECT_EQ(checksum(KeyTable), 0x045D6024u);
  EXPECT_EQ(checksum(TBLOCK::AsciiConvTable), 0x04E4454Eu);
  EXPECT_EQ(checksum(TBLOCK::AsciiLowerTable), 0x0F4479ECu);
}

TEST(NearTable, LooksUpFoldedLetters) {
  EXPECT_TRUE(TBLOCK::IsNear('a', '@'));
  EXPECT_TRUE(TBLOCK::IsNear('A', 0xE1));
  EXPECT_FALSE(TBLOCK::IsNear('a', 0xE0));
  EXPECT_TRUE(TBLOCK::IsNear('e', 0xC7));
  // There is no look-alike row for 'f', so its set is empty.
  EXPECT_FALSE(TBLOCK::IsNear('f', 'f'));
  // LowerConv turns these into 'I', '0', '0' and 0xFE, none of them from 'a' to 'z', so none has a
  // set among the 26.
  for (const uint8_t noLetter : {'|', '0', '\xD8', '\xFE'}) EXPECT_FALSE(TBLOCK::IsNear(noLetter, '1'));
  EXPECT_EQ(countWith(TBLOCK::CharStateTable, TBLOCK::csCheatAccent), 32);
}

TEST(Cp1252Zones, SizesOfZones) {
  // Indexed by CharZone and adding up to 256, so each byte is counted once. The 34 without a zone
  // are 0x00 to 0x1F, 0x7F and 0xA0.
  const int64_t sizes[] = {34, 118, 84, 10, 5, 1, 1, 1, 1, 1};
  // Compared for equality because zones are numbers, not bits. A new zone needs a higher bound
  // here and another size above.
  for (uint32_t zone = 0; zone < 10; ++zone)
    EXPECT_EQ(std::count(Cp1252Zones.begin(), Cp1252Zones.end(), zone), sizes[zone]) << zone;
  EXPECT_EQ(Cp1252Zones[0xA0], 0u);
  EXPECT_EQ(Cp1252Zones[0x9C], 1u);
  EXPECT_EQ(Cp1252Zones[0x80], 2u);
}

}  // namespace
