// One-byte character tables: class bits, folds, digit values, look-alike letters and zones.
// Every classification and case- or accent-blind comparison of text goes through them. Stored digests of
// folded names depend on the exact rows of the fold tables: never change one.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>

#include "ostrel_export.h"

// One entry per byte value, so a uint8_t index is in range by itself. A plain char may be negative
// and must be cast to uint8_t before it is used as an index.
template <class T>
using CharTable = std::array<T, 256>;

// Classes of BitChars. One byte can be in several, so test with & and not with ==. The single bits
// down to bitPipe fill all 32 positions; a further class would need a wider entry type.
OSTREL_CONSTANT uint32_t bitWhiteSpace = 0x1;
OSTREL_CONSTANT uint32_t bitLower = 0x2;
OSTREL_CONSTANT uint32_t bitUpper = 0x4;
OSTREL_CONSTANT uint32_t bitDigit = 0x8;
OSTREL_CONSTANT uint32_t bitSign = 0x10;
OSTREL_CONSTANT uint32_t bitDot = 0x20;
OSTREL_CONSTANT uint32_t bitColon = 0x40;
OSTREL_CONSTANT uint32_t bitComma = 0x80;
OSTREL_CONSTANT uint32_t bitDash = 0x100;
OSTREL_CONSTANT uint32_t bitLess = 0x200;
OSTREL_CONSTANT uint32_t bitEquals = 0x400;
OSTREL_CONSTANT uint32_t bitGreater = 0x800;
OSTREL_CONSTANT uint32_t bitQuote = 0x1000;
OSTREL_CONSTANT uint32_t bitSemicolon = 0x2000;
OSTREL_CONSTANT uint32_t bitArobas = 0x4000;
OSTREL_CONSTANT uint32_t bitWhiteChar = 0x8000;
OSTREL_CONSTANT uint32_t bitLowerAccent = 0x10000;
OSTREL_CONSTANT uint32_t bitHexa = 0x20000;
OSTREL_CONSTANT uint32_t bitWordBreak = 0x40000;
OSTREL_CONSTANT uint32_t bitNonBreaking = 0x80000;
OSTREL_CONSTANT uint32_t bitUseless = 0x100000;
OSTREL_CONSTANT uint32_t bitEmailAllowed = 0x200000;
OSTREL_CONSTANT uint32_t bitUrlAllowed = 0x400000;
OSTREL_CONSTANT uint32_t bitUrlExcluded = 0x800000;
OSTREL_CONSTANT uint32_t bitKeyword = 0x1000000;
OSTREL_CONSTANT uint32_t bitLocuSep = 0x2000000;
OSTREL_CONSTANT uint32_t bitParenthesis = 0x4000000;
OSTREL_CONSTANT uint32_t bitUpperAccent = 0x8000000;
OSTREL_CONSTANT uint32_t bitVowel = 0x10000000;
OSTREL_CONSTANT uint32_t bitConsonant = 0x20000000;
OSTREL_CONSTANT uint32_t bitCurrency = 0x40000000;
OSTREL_CONSTANT uint32_t bitPipe = 0x80000000;

// Unions of classes: a nonzero result of & means that the byte is in at least one of them, not in
// all. bitAlpha covers only the unaccented letters, so a test that must also accept 0xE9 needs
// bitLetter.
OSTREL_CONSTANT uint32_t bitAlpha = bitLower | bitUpper;
OSTREL_CONSTANT uint32_t bitAccent = bitLowerAccent | bitUpperAccent;
OSTREL_CONSTANT uint32_t bitLetter = bitAlpha | bitAccent;
OSTREL_CONSTANT uint32_t bitUpperA = bitUpper | bitUpperAccent;
OSTREL_CONSTANT uint32_t bitLowerA = bitLower | bitLowerAccent;
// Accented letters and the underscore are outside this mask: '_' carries word-break, e-mail and
// URL bits, but none of the four joined here.
OSTREL_CONSTANT uint32_t bitDomain = bitAlpha | bitDigit | bitDot | bitDash;
OSTREL_CONSTANT uint32_t bitHost = bitDomain;
OSTREL_CONSTANT uint32_t bitNumeric = bitDigit | bitSign | bitDot | bitComma;
OSTREL_CONSTANT uint32_t bitNumSep = bitDot | bitComma;
// Hexadecimal letters are not included, though the colon is; a test for them has to add bitHexa.
OSTREL_CONSTANT uint32_t bitIpNumber = bitDigit | bitDot | bitColon;
OSTREL_CONSTANT uint32_t bitTime = bitDigit | bitColon;
// Matches the same bytes as bitWhiteSpace alone, 0x01 to 0x20 and 0xA0, because 0xA0 carries both
// bits. bitWhiteChar by itself singles out 0xA0.
OSTREL_CONSTANT uint32_t bitWhite = bitWhiteSpace | bitWhiteChar;
// Beside white space this takes most ASCII punctuation, '_' and '-' included, but '$', '%' and '@'
// carry no break bit and stay inside a word.
OSTREL_CONSTANT uint32_t bitWordSep = bitWhite | bitWordBreak;
OSTREL_CONSTANT uint32_t bitAntiBayesSep = bitAlpha | bitDot | bitComma | bitWhiteChar;
OSTREL_CONSTANT uint32_t bitAntiBayes = bitAlpha | bitEquals;
// Not the complement of bitUrl. The backslash and the accented letters are in neither mask, so
// code that stops at bitUrlBreak runs over them, while code that requires bitUrl stops there.
OSTREL_CONSTANT uint32_t bitUrlBreak = bitWhiteSpace | bitUrlExcluded;
OSTREL_CONSTANT uint32_t bitUrl = bitAlpha | bitDigit | bitUrlAllowed;
// The dot and the at sign come in through bitEmailAllowed, so a scan with this mask runs over a
// whole address and does not stop between its parts.
OSTREL_CONSTANT uint32_t bitEmail = bitAlpha | bitDigit | bitEmailAllowed;
OSTREL_CONSTANT uint32_t bitHtmlParam = bitWhiteSpace | bitEquals | bitGreater;
OSTREL_CONSTANT uint32_t bitHtml = bitWhiteSpace | bitGreater;

// Classes of ExtBitChars, numbered independently of those above: 0x2000 is the semicolon in
// BitChars but the double quote here. A mask of one family applied to the other table compiles and
// silently tests something else.
OSTREL_CONSTANT uint32_t extBitWhiteSpace = 0x1;
OSTREL_CONSTANT uint32_t extBitLower = 0x2;
OSTREL_CONSTANT uint32_t extBitUpper = 0x4;
OSTREL_CONSTANT uint32_t extBitDigit = 0x8;
OSTREL_CONSTANT uint32_t extBitPlus = 0x10;
OSTREL_CONSTANT uint32_t extBitDot = 0x20;
OSTREL_CONSTANT uint32_t extBitColon = 0x40;
OSTREL_CONSTANT uint32_t extBitComma = 0x80;
OSTREL_CONSTANT uint32_t extBitDash = 0x100;
OSTREL_CONSTANT uint32_t extBitLess = 0x200;
OSTREL_CONSTANT uint32_t extBitEquals = 0x400;
OSTREL_CONSTANT uint32_t extBitGreater = 0x800;
OSTREL_CONSTANT uint32_t extBitQuote = 0x1000;
OSTREL_CONSTANT uint32_t extBitDoubleQuote = 0x2000;
OSTREL_CONSTANT uint32_t extBitUndescore = 0x4000;
OSTREL_CONSTANT uint32_t extBitArobas = 0x8000;
OSTREL_CONSTANT uint32_t extBitAnd = 0x10000;
OSTREL_CONSTANT uint32_t extBitDiese = 0x20000;
OSTREL_CONSTANT uint32_t extBitSlash = 0x40000;
OSTREL_CONSTANT uint32_t extBitAntislash = 0x80000;
OSTREL_CONSTANT uint32_t extBitLeft = 0x100000;
OSTREL_CONSTANT uint32_t extBitRight = 0x200000;
OSTREL_CONSTANT uint32_t extBitPipe = 0x400000;
OSTREL_CONSTANT uint32_t extBitBackQuote = 0x800000;
OSTREL_CONSTANT uint32_t extBitSpace = 0x1000000;
OSTREL_CONSTANT uint32_t extBitBase64 = 0x2000000;
OSTREL_CONSTANT uint32_t extBitQuery = 0x4000000;
OSTREL_CONSTANT uint32_t extBitExclamation = 0x8000000;
OSTREL_CONSTANT uint32_t extBitAlpha = extBitLower | extBitUpper;
// Letters and '#', but no digits: the digits of a numeric entity such as &#233; need extBitDigit
// as well.
OSTREL_CONSTANT uint32_t extBitEntity = extBitAlpha | extBitDiese;

// Classes of PhoneBitChars, a third numbering that fits neither of the other two tables. They
// overlap: a space is both useless and allowed before, so its entry is 0x2 | 0x8 = 0xA, while '$'
// has only 0x8.
OSTREL_CONSTANT uint32_t PhoneBitDigit = 0x1;
OSTREL_CONSTANT uint32_t PhoneBitUseless = 0x2;
OSTREL_CONSTANT uint32_t PhoneBitNearDigit = 0x4;
OSTREL_CONSTANT uint32_t PhoneBitBefore = 0x8;

// Marker bytes: characters that Windows-1252 cannot hold, by script. They use its five undefined positions.
OSTREL_CONSTANT uint8_t CHUNK_CYRILLIC = 0x81;
OSTREL_CONSTANT uint8_t CHUNK_GREEK = 0x8D;
OSTREL_CONSTANT uint8_t CHUNK_ASIAN = 0x90;
OSTREL_CONSTANT uint8_t CHUNK_ARABIC = 0x9D;
// Unlike the other four markers it names no script; Cp1252Zones counts it as zOther.
OSTREL_CONSTANT uint8_t CHUNK = 0x8F;
OSTREL_CONSTANT uint8_t CHUNK_CHAR = '?';  // replaces a marker once it has been counted

// By which TCharset counts the characters of a text. Those from zCyrillic on are of other scripts.
enum CharZone : uint32_t {
  // Zero is what classes() leaves in a byte that no row lists, here the control characters, 0x7F
  // and 0xA0. Zones are plain numbers, not bits, yet classes() joins rows with |, so the rows of
  // Cp1252Zones must not share a byte: zLatin | zSign would be 3, which is zDigit.
  zNone,
  zLatin,
  zSign,
  zDigit,
  zCaron,  // Latin letters of Eastern Europe
  // The order matters: a zone of Latin letters or signs added behind this one would count as
  // another script. The values also index the expected sizes in the test.
  zCyrillic,
  zGreek,
  zAsian,
  zArabic,
  zOther
};

namespace chartab {

// Both ends are included. The constructors are implicit so that rows can mix single bytes and
// pairs, which makes the braces significant: {0x8A, 0x9A} as a row's byte list is two single
// bytes, while {{0xC0, 0xC5}} is one range of six.
struct Range {
  int first, last;
  constexpr Range(int one) : first(one), last(one) {}
  constexpr Range(int from, int to) : first(from), last(to) {}
};
using Ranges = std::initializer_list<Range>;

// The byte list is an initializer_list and owns nothing. Rows are meant to be written inside the
// call that reads them, because their arrays last only until the end of that full expression.
template <class T>
struct Bits {
  T bits;
  Ranges bytes;
};

// Starts from zeros and ORs each row's bits into its bytes, so the order of rows is irrelevant and
// a byte listed in several rows gets the union. For '+' in BitChars that includes bitSign,
// bitKeyword and bitWordBreak.
template <class T>
constexpr CharTable<T> classes(std::initializer_list<Bits<T>> rows) {
  CharTable<T> table{};
  for (const auto& row : rows)
    for (const Range& r : row.bytes)
      for (int c = r.first; c <= r.last; ++c) table[c] |= row.bits;
  return table;
}

// Unlike the bits of a class row, the target replaces what the table held before.
struct Fold {
  Ranges bytes;
  int to;
};

// The table `from` with every listed byte mapped to `to`.
constexpr CharTable<uint8_t> folds(CharTable<uint8_t> from, std::initializer_list<Fold> rows) {
  // Rows are applied in order and a later one overwrites an earlier one; AsciiConv relies on this.
  // The counters are int because a uint8_t could never exceed a last byte of 0xFF and the loop
  // would not end.
  for (const auto& row : rows)
    for (const Range& r : row.bytes)
      for (int c = r.first; c <= r.last; ++c) from[c] = static_cast<uint8_t>(row.to);
  return from;
}

// The table `from` with the bytes first..last mapped to themselves plus `shift`.
constexpr CharTable<uint8_t> shifted(CharTable<uint8_t> from, int first, int last, int shift) {
  // The new value comes from the byte's number, not from its present entry, so an earlier mapping
  // of this range is lost. Apply shifts first and folds afterwards. With shift 0x20, 'A' (0x41)
  // becomes 'a' (0x61).
  for (int c = first; c <= last; ++c) from[c] = static_cast<uint8_t>(c + shift);
  return from;
}

// A shift of 0 over the whole range: each byte maps to itself. The fold tables start from this, so
// bytes that no row names pass through unchanged.
constexpr CharTable<uint8_t> identity() {
  return shifted({}, 0, 255, 0);
}

}  // namespace chartab

// Indexed by Windows-1252 byte. As an example, '-' is listed under sign, dash, word break, e-mail
// and URL, which gives 0x10 | 0x100 | 0x40000 | 0x200000 | 0x400000 = 0x640110. Accented letters
// are in neither the vowel nor the consonant row, so 0xE9 has only bitLowerAccent. The zero byte
// has no class, not even white space, unlike 0x01 to 0x1F.
OSTREL_CONSTANT CharTable<uint32_t> BitChars = chartab::classes<uint32_t>({
    {bitWhiteSpace, {{0x01, 0x20}, 0xA0}},
    {bitLower, {{'a', 'z'}}},
    {bitUpper, {{'A', 'Z'}}},
    {bitDigit, {{'0', '9'}}},
    {bitSign, {'+', '-'}},
    {bitDot, {'.'}},
    {bitColon, {':'}},
    {bitComma, {','}},
    {bitDash, {'-'}},
    {bitLess, {'<'}},
    {bitEquals, {'='}},
    {bitGreater, {'>'}},
    {bitQuote, {'"', '\''}},
    {bitSemicolon, {';'}},
    {bitArobas, {'@'}},
    {bitWhiteChar, {0xA0}},
    {bitLowerAccent, {0x9A, 0x9C, 0x9E, {0xDE, 0xF6}, {0xF8, 0xFD}, 0xFF}},
    {bitHexa, {{'0', '9'}, {'A', 'F'}, {'a', 'f'}}},
    {bitWordBreak,
     {{0x21, 0x23},
      {0x26, 0x2F},
      {0x3A, 0x3F},
      {0x5B, 0x60},
      {0x7B, 0x7E},
      {0x91, 0x94},
      0xA1,
      0xAB,
      0xAD,
      0xB0,
      0xB2,
      0xBB,
      0xBF}},
    {bitUseless, {'^', '`', '~'}},
    {bitEmailAllowed, {{0x21, 0x27}, 0x2A, 0x2B, {0x2D, 0x2F}, 0x3D, 0x3F, 0x40, {0x5E, 0x60}, {0x7B, 0x7E}}},
    {bitUrlAllowed, {0x21, {0x23, 0x27}, {0x2A, 0x2F}, 0x3A, 0x3B, 0x3D, 0x3F, 0x40, 0x5F, 0x7E}},
    {bitUrlExcluded,
     {0x22, 0x28, 0x29, 0x3C, 0x3E, 0x5B, 0x5D, 0x5E, 0x60, {0x7B, 0x7D}, 0x81, 0x8D, 0x90, 0x9D}},
    {bitKeyword, {'+', ',', '>'}},
    {bitLocuSep,
     {0x21, 0x25, {0x28, 0x2A}, 0x2C, 0x2E, 0x2F, {0x3A, 0x40}, {0x5B, 0x5D}, 0x7B, 0x7D, 0xA1, 0xBF}},
    {bitParenthesis, {'(', ')'}},
    {bitUpperAccent, {0x8A, 0x8C, 0x8E, 0x9F, {0xC0, 0xD6}, {0xD8, 0xDD}, 0xFE}},
    {bitVowel, {'A', 'E', 'I', 'O', 'U', 'Y', 'a', 'e', 'i', 'o', 'u', 'y'}},
    {bitConsonant,
     {{'B', 'D'},
      {'F', 'H'},
      {'J', 'N'},
      {'P', 'T'},
      {'V', 'X'},
      'Z',
      {'b', 'd'},
      {'f', 'h'},
      {'j', 'n'},
      {'p', 't'},
      {'v', 'x'},
      'z'}},
    {bitCurrency, {'$', 0x80, {0xA2, 0xA5}}},
    {bitPipe, {'|'}},
});

// Narrower than BitChars in places: only five bytes are white space instead of 33, and the two
// quotes have separate bits. The Base64 row does not hold '=', so padding has to be tested with
// extBitEquals.
OSTREL_CONSTANT CharTable<uint32_t> ExtBitChars = chartab::classes<uint32_t>({
    {extBitWhiteSpace, {0x09, 0x0A, 0x0D, 0x20, 0xA0}},
    {extBitLower, {{'a', 'z'}}},
    {extBitUpper, {{'A', 'Z'}}},
    {extBitDigit, {{'0', '9'}}},
    {extBitPlus, {'+'}},
    {extBitDot, {'.'}},
    {extBitColon, {':'}},
    {extBitComma, {','}},
    {extBitDash, {'-'}},
    {extBitLess, {'<'}},
    {extBitEquals, {'='}},
    {extBitGreater, {'>'}},
    {extBitQuote, {'\''}},
    {extBitDoubleQuote, {'"'}},
    {extBitUndescore, {'_'}},
    {extBitArobas, {'@'}},
    {extBitAnd, {'&'}},
    {extBitDiese, {'#'}},
    {extBitSlash, {'/'}},
    {extBitAntislash, {'\\'}},
    {extBitLeft, {'('}},
    {extBitRight, {')'}},
    {extBitPipe, {'|'}},
    {extBitBackQuote, {'`'}},
    {extBitSpace, {' '}},
    {extBitBase64, {'+', '-', '/', {'0', '9'}, {'A', 'Z'}, {'a', 'z'}}},
    {extBitQuery, {'?'}},
    {extBitExclamation, {'!'}},
});

// Bytes outside the rows, such as 0xA0 and letters other than the four that resemble digits, have
// entry 0.
OSTREL_CONSTANT CharTable<uint32_t> PhoneBitChars = chartab::classes<uint32_t>({
    {PhoneBitDigit, {{'0', '9'}}},
    {PhoneBitUseless,
     {{0x20, 0x22}, {0x26, 0x2F}, {0x3A, 0x3F}, {0x5B, 0x60}, {0x7B, 0x7E}, 0xA1, 0xAB, 0xBB, 0xBF}},
    {PhoneBitNearDigit, {'I', 'O', 'l', 'o'}},
    {PhoneBitBefore, {0x20, '$', '(', '+', 0x80, {0xA2, 0xA5}}},
});

// The CharZone of each byte.
OSTREL_CONSTANT CharTable<uint32_t> Cp1252Zones = chartab::classes<uint32_t>({
    {zLatin, {{'A', 'Z'}, {'a', 'z'}, 0x8C, 0x9C, {0xC0, 0xFF}}},
    {zSign,
     {{0x20, 0x2F},
      {0x3A, 0x40},
      {0x5B, 0x60},
      {0x7B, 0x7E},
      0x80,
      {0x82, 0x89},
      0x8B,
      {0x91, 0x99},
      0x9B,
      {0xA1, 0xBF}}},
    {zDigit, {{'0', '9'}}},
    {zCaron, {0x8A, 0x8E, 0x9A, 0x9E, 0x9F}},
    {zCyrillic, {CHUNK_CYRILLIC}},
    {zGreek, {CHUNK_GREEK}},
    {zAsian, {CHUNK_ASIAN}},
    {zArabic, {CHUNK_ARABIC}},
    {zOther, {CHUNK}},
});

// The fold tables and the rest are read as static members of TBLOCK.
namespace chartab {

// Folds case only and keeps accents: 0xC9 becomes 0xE9. The second shift covers its range without
// gaps, so 0xD7 becomes 0xF7 too, while 0x8A and 0xDF lie outside it and stay as they are.
inline constexpr CharTable<uint8_t> UpperToLower =
    folds(shifted(shifted(identity(), 'A', 'Z', 0x20), 0xC0, 0xDE, 0x20), {{{'|'}, 'y'}});

// Folds case and accents together, but not as the mirror of UpperConv: 0xC1 stays itself here and
// gives 'A' there, and 0xD8 becomes the digit '0' here and stays there. Fold a text only once: '|'
// gives a capital 'I', which a second pass would turn into 'i'.
inline constexpr CharTable<uint8_t> LowerConv =
    folds(shifted(identity(), 'A', 'Z', 0x20), {{{'|'}, 'I'},
                                                {{0x8A, 0x9A}, 's'},
                                                {{0x8E, 0x9E}, 'z'},
                                                {{0x9F, 0xDD, 0xFD, 0xFF}, 'y'},
                                                {{0xC0, {0xC2, 0xC5}, {0xE0, 0xE5}}, 'a'},
                                                {{0xC6, 0xE6, {0xC8, 0xCB}, {0xE8, 0xEB}}, 'e'},
                                                {{0xC7, 0xE7}, 'c'},
                                                {{{0xCC, 0xCF}, {0xEC, 0xEF}}, 'i'},
                                                {{0xD1, 0xF1}, 'n'},
                                                {{{0xD2, 0xD6}, 0xF0, {0xF2, 0xF6}}, 'o'},
                                                {{0xD7}, 'x'},
                                                {{0xD8, 0xF8}, '0'},
                                                {{{0xD9, 0xDC}, {0xF9, 0xFC}}, 'u'}});

// Accented letters lose their accent, so 0xE9 gives 'E', but 0x9C, 0xE6 and 0xF0 only change case,
// to 0x8C, 0xC6 and 0xD0. 0xD8 and 0xF8 have no row and remain different. KeyTable is built on
// this table, so a change here also changes the dictionary keys.
inline constexpr CharTable<uint8_t> UpperConv =
    folds(shifted(identity(), 'a', 'z', -0x20), {{{0x8A, 0x9A}, 'S'},
                                                 {{0x8E, 0x9E}, 'Z'},
                                                 {{0x9F, 0xDD, 0xFD, 0xFF}, 'Y'},
                                                 {{0x9C}, 0x8C},
                                                 {{{0xC0, 0xC5}, {0xE0, 0xE5}}, 'A'},
                                                 {{0xE6}, 0xC6},
                                                 {{0xC7, 0xE7}, 'C'},
                                                 {{{0xC8, 0xCB}, {0xE8, 0xEB}}, 'E'},
                                                 {{{0xCC, 0xCF}, {0xEC, 0xEF}}, 'I'},
                                                 {{0xF0}, 0xD0},
                                                 {{0xD1, 0xF1}, 'N'},
                                                 {{{0xD2, 0xD6}, {0xF2, 0xF6}}, 'O'},
                                                 {{{0xD9, 0xDC}, {0xF9, 0xFC}}, 'U'}});

// The '?' row must stay first: it covers the whole upper half, and the rows behind it then
// overwrite the bytes that have a closer ASCII character. Placed last it would erase them all.
// Each result is below 0x80, and one byte gives one byte, so 0x8C becomes a single 'O' and text
// keeps its length.
inline constexpr CharTable<uint8_t> AsciiConv = folds(identity(), {{{{0x80, 0xFF}}, '?'},
                                                                   {{0x82}, ','},
                                                                   {{0x89}, '%'},
                                                                   {{0x8A}, 'S'},
                                                                   {{0x8C}, 'O'},
                                                                   {{0x8E}, 'Z'},
                                                                   {{0x91, 0x92}, '\''},
                                                                   {{0x93, 0x94}, '"'},
                                                                   {{0x96, 0x97, 0xAD}, '-'},
                                                                   {{0x98}, '~'},
                                                                   {{0x9A}, 's'},
                                                                   {{0x9C}, 'o'},
                                                                   {{0x9E}, 'z'},
                                                                   {{0x9F}, 'Y'},
                                                                   {{0xA0}, ' '},
                                                                   {{0xA6}, '|'},
                                                                   {{{0xC0, 0xC5}}, 'A'},
                                                                   {{0xC6}, 'E'},
                                                                   {{0xC7}, 'C'},
                                                                   {{{0xC8, 0xCB}}, 'E'},
                                                                   {{{0xCC, 0xCF}}, 'I'},
                                                                   {{0xD0}, 'D'},
                                                                   {{0xD1}, 'N'},
                                                                   {{{0xD2, 0xD6}, 0xD8}, 'O'},
                                                                   {{{0xD9, 0xDC}}, 'U'},
                                                                   {{0xDD}, 'Y'},
                                                                   {{{0xE0, 0xE5}}, 'a'},
                                                                   {{0xE6}, 'e'},
                                                                   {{0xE7}, 'c'},
                                                                   {{{0xE8, 0xEB}}, 'e'},
                                                                   {{{0xEC, 0xEF}}, 'i'},
                                                                   {{0xF0}, 'o'},
                                                                   {{0xF1}, 'n'},
                                                                   {{{0xF2, 0xF6}, 0xF8}, 'o'},
                                                                   {{{0xF9, 0xFC}}, 'u'},
                                                                   {{0xFD, 0xFF}, 'y'}});

// AsciiConv has already removed the accents, so lowering A to Z is enough: 0xC9 gives 'E' and then
// 'e'.
constexpr CharTable<uint8_t> asciiLower() {
  CharTable<uint8_t> table = AsciiConv;
  for (auto& c : table)
    if (c >= 'A' && c <= 'Z') c = static_cast<uint8_t>(c + 0x20);
  // In AsciiConv this byte and 0xAA both give '?'. The two tables therefore differ in more than
  // case.
  table[0xA1] = 'i';
  table[0xAA] = 's';
  return table;
}

// Values of hexadecimal digits; `other` for every other byte.
constexpr CharTable<uint8_t> hexDigits(uint8_t other) {
  // The choice of `other` decides whether a caller can detect a wrong byte. Digits give 0 to 15,
  // so 0xFF stands apart, while with 0 a 'g' reads the same as '0'.
  CharTable<uint8_t> table{};
  for (int c = 0; c < 256; ++c)
    table[c] = static_cast<uint8_t>(c >= '0' && c <= '9'   ? c - '0'
                                    : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                    : c >= 'a' && c <= 'f' ? c - 'a' + 10
                                                           : other);
  return table;
}

// The alphabet must hold at least 64 characters, with the one for value 0 first; exactly 64 are
// read. Bytes outside it, the padding '=' included, give 0xFF, which no six-bit value can equal.
constexpr CharTable<uint8_t> base64Values(const char* alphabet) {
  CharTable<uint8_t> table{};
  table.fill(0xFF);
  for (int i = 0; i < 64; ++i) table[static_cast<uint8_t>(alphabet[i])] = static_cast<uint8_t>(i);
  // Set after the loop so that '-' and '_' of the URL-safe alphabet decode along with '+' and '/'
  // of the usual one. These two assignments win over whatever the given alphabet says about them.
  table['-'] = 62;
  table['_'] = 63;
  return table;
}

// For each letter from a the set of bytes that look like it: byte b is bit b % 8 of the set's byte b / 8.
using LookAlikes = std::array<std::array<uint8_t, 32>, 26>;

// Builds 26 sets of 32 * 8 = 256 bits. For 'a', the look-alike '@' (64) is bit 0 of byte 8 and '4'
// (52) is bit 4 of byte 6. A reader has to bring the letter to 'a' to 'z' before it subtracts 'a'
// for the index.
constexpr LookAlikes lookAlikes() {
  // The relation is one-way: 'i' lists 'l', but 'l' lists the capital 'I' and not 'i'. A letter is
  // not in its own set unless its row names it, as 'g' does.
  const struct {
    char letter;
    Ranges bytes;
  } rows[] = {{'a', {'4', '@', {0xC0, 0xC5}, 0xE1, 0xE3, 0xE5, 0xE6}},
              {'b', {'6'}},
              {'c', {0xC7}},
              {'d', {0xD0}},
              {'e', {'3', 0xC7, 0xC8, 0xCA, 0xCB}},
              {'g', {'6', '9', 'g'}},
              {'i', {'!', '1', 'j', 'l', 't', '|', {0xCC, 0xCF}, 0xEC, 0xED}},
              {'l', {'!', '1', 'I', '|'}},
              {'n', {0xD1, 0xF1}},
              {'o', {'0', 'q', {0xD2, 0xD6}, 0xD8, 0xF2, 0xF3, 0xF5, 0xF8}},
              {'s', {'$', '5', 0x8A, 0x9A}},
              {'t', {'1'}},
              {'u', {{0xD9, 0xDC}, 0xFA}},
              {'y', {0x9F, 0xFF}},
              {'z', {0x8E, 0x9E}}};
  // Letters without a row, such as 'f', keep an empty set and so resemble nothing, not even
  // themselves.
  LookAlikes sets{};
  // Each bit is ORed in, so the bytes of a row that share a set byte do not erase each other: '4'
  // (52) and '5' (53) would both fall into byte 6.
  for (const auto& row : rows)
    for (const Range& r : row.bytes)
      for (int b = r.first; b <= r.last; ++b)
        sets[row.letter - 'a'][b / 8] = static_cast<uint8_t>(sets[row.letter - 'a'][b / 8] | 1 << b % 8);
  return sets;
}

}  // namespace chartab

// Key of a word in the keyword dictionary: words that differ only in case, accents or digits share it.
OSTREL_CONSTANT CharTable<uint8_t> KeyTable = chartab::folds(chartab::UpperConv, {{{{'0', '9'}}, '#'}});
