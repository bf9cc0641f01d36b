// TBLOCK, the non-owning view of bytes that every subsystem passes around, and the text functions over it.
//
// A view never owns its bytes and is valid only while the viewed buffer neither moves nor dies. It is empty
// when its length is 0 or its pointer null; both forms are treated alike. Text is Windows-1252, NUL is an
// ordinary byte. Who writes takes a WBLOCK (core/wblock.h).
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

#include "core/chartab.h"

class BLOCK;
class STR;
class TBLOCKVECT;
struct WBLOCK;

struct TBLOCK {
  uint32_t len = 0;
  const uint8_t* ptr = nullptr;

  static constexpr TBLOCK between(const uint8_t* first, const uint8_t* last) {
    return {static_cast<uint32_t>(last - first), first};
  }

  constexpr bool empty() const { return !len || !ptr; }
  constexpr const uint8_t* begin() const { return ptr; }
  constexpr const uint8_t* end() const { return ptr + (ptr ? len : 0); }
  constexpr uint8_t operator[](uint32_t i) const { return ptr[i]; }
  constexpr uint8_t front() const { return *ptr; }
  constexpr uint8_t back() const { return ptr[len - 1]; }

  std::string_view view() const { return {reinterpret_cast<const char*>(ptr), ptr ? len : 0}; }
  // At most the first n bytes, and all but them.
  constexpr TBLOCK first(uint32_t n) const { return {n < len ? n : len, ptr}; }
  constexpr TBLOCK from(uint32_t n) const { return n < len ? TBLOCK{len - n, ptr + n} : TBLOCK{0, end()}; }
  constexpr void advance(uint32_t n) { *this = from(n); }
  // Exact equality of the bytes; two empty views are equal.
  bool equals(TBLOCK b) const { return view() == b.view(); }
  // Index of the first byte c at or after `start`, or -1.
  int64_t find(uint8_t c, uint32_t start = 0) const {
    if (empty() || start >= len) return -1;
    const void* p = std::memchr(ptr + start, c, len - start);
    return p ? static_cast<const uint8_t*>(p) - ptr : -1;
  }
  uint32_t count(uint8_t c) const;
  // Index of the first c outside double quotes, or -1. A double quote opens a quoted stretch, the next one
  // closes it.
  int64_t findUnquoted(uint8_t c) const;
  // Whether every byte, or any, is of one of these classes of BitChars.
  bool all(uint32_t classes) const {
    for (uint8_t c : *this)
      if (!(BitChars[c] & classes)) return false;
    return true;
  }
  bool any(uint32_t classes) const {
    for (uint8_t c : *this)
      if (BitChars[c] & classes) return true;
    return false;
  }
  // Without leading and trailing white space (bitWhiteSpace).
  TBLOCK trimmed() const { return leftTrimmed().rightTrimmed(); }
  TBLOCK leftTrimmed() const {
    TBLOCK b = *this;
    while (!b.empty() && BitChars[b.front()] & bitWhiteSpace) ++b.ptr, --b.len;
    return b;
  }
  TBLOCK rightTrimmed() const {
    TBLOCK b = *this;
    while (!b.empty() && BitChars[b.back()] & bitWhiteSpace) --b.len;
    return b;
  }
  // Without the one pair of quotes, double or single, that encloses it.
  TBLOCK unquoted() const;
  // The text up to white space, after what there is in front.
  TBLOCK firstWord() const {
    TBLOCK rest = leftTrimmed();
    uint32_t n = 0;
    while (n < rest.len && !(BitChars[rest[n]] & bitWhiteSpace)) ++n;
    return rest.first(n);
  }
  // Without leading CR and LF.
  TBLOCK withoutLineEnds() const {
    TBLOCK b = *this;
    while (!b.empty() && (b.front() == '\r' || b.front() == '\n')) ++b.ptr, --b.len;
    return b;
  }

  // Character tables.
  static OSTREL_CONSTANT CharTable<uint8_t> NoConvTable = chartab::identity();
  static OSTREL_CONSTANT CharTable<uint8_t> UpperToLower = chartab::UpperToLower;
  // The usual fold, blind to case and accents.
  static OSTREL_CONSTANT CharTable<uint8_t> LowerConvTable = chartab::LowerConv;
  static OSTREL_CONSTANT CharTable<uint8_t> UpperConvTable = chartab::UpperConv;
  static OSTREL_CONSTANT CharTable<uint8_t> AsciiConvTable = chartab::AsciiConv;
  static OSTREL_CONSTANT CharTable<uint8_t> AsciiLowerTable = chartab::asciiLower();
  static OSTREL_CONSTANT CharTable<uint8_t> AlphaConvTable = chartab::folds(
      chartab::identity(), {{{{0x00, 0x08}, 0x0B, 0x0C, {0x0E, 0x1F}}, ' '}});  // control bytes to blanks
  static OSTREL_CONSTANT CharTable<uint8_t> AsciiDigits = chartab::hexDigits(0xFF);
  static OSTREL_CONSTANT CharTable<uint8_t> Hexatable = chartab::hexDigits(0);
  static OSTREL_CONSTANT char szBase64CodeTable[] =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  static OSTREL_CONSTANT CharTable<uint8_t> Base64DecodeTable = chartab::base64Values(szBase64CodeTable);
  static OSTREL_CONSTANT uint16_t csCheatAccent = 1;
  static OSTREL_CONSTANT CharTable<uint16_t> CharStateTable = chartab::classes<uint16_t>(
      {{csCheatAccent, {0x8A, 0x8E, 0x9A, 0x9E, 0x9F, {0xC1, 0xC6}, {0xCB, 0xDF}}}});
  static OSTREL_CONSTANT chartab::LookAlikes NearTable = chartab::lookAlikes();
  // Whether `byte` may stand for `letter` (folded first) in a disguised word.
  static constexpr bool IsNear(uint8_t letter, uint8_t byte) {
    const uint8_t folded = chartab::LowerConv[letter];
    return folded >= 'a' && folded <= 'z' && NearTable[folded - 'a'][byte / 8] >> byte % 8 & 1;
  }

  // --- Lines, separators and parameters (tblock.cpp) ---

  // The next line, up to LF or the end; a CR before the LF is dropped. `rest` moves behind it.
  static TBLOCK BlockNextLine(TBLOCK& rest);
  // The text before the first c; `rest` moves behind c (to c with keep), or becomes {0, null} without one.
  static TBLOCK BlockBeforeChar(TBLOCK& rest, char c, bool trim = false, bool keep = false);
  // As BlockBeforeChar, but passes over every c between double quotes; both are trimmed.
  static TBLOCK BlockBeforeUnquotedChar(TBLOCK& rest, char c);
  // Moves the bytes before the first member of `set` from rest to before; true when there was one. NUL
  // belongs to every set.
  // For other programs.
  static bool BlockBeforeSetOfChars(TBLOCK& rest, TBLOCK& before, const char* set, bool trim = false);
  // The text inside the brackets (or quotes) that begin b; b itself when it doesn't begin with `open`.
  static TBLOCK BlockNextToken(TBLOCK b, char open, char close, bool escape, bool nest);
  // Reads `name sep value`: turns b into the unquoted value. False, b unchanged, when b isn't one.
  static bool BlockToken(TBLOCK& b, const char* name, uint8_t sep, bool* quoted = nullptr);
  static bool BlockLeftTrimChars(TBLOCK& b, const char* set);
  static bool BlockRightTrimChars(TBLOCK& b, const char* set);
  static bool BlockTrimChars(TBLOCK& b, const char* set);
  // Removes all enclosing pairs of quotes and the white space around each; true when there was a pair.
  static bool BlockUnquote(TBLOCK& b);
  // Collapses blanks, tabs and line ends to single blanks.
  static TBLOCK BlockClearSpace(WBLOCK b, bool lineEndsAsSpace);  // for other programs
  // The decimal number at the start of b (wraps at 32 bits), or def.
  static int32_t BlockToInt(TBLOCK b, int32_t def = 0);
  static uint32_t BlockCountChars(TBLOCK b);  // distinct byte values
  static void BlockSort(WBLOCK b);            // texts over 8,191 bytes stay as they are
  // The words of text: runs of bytes without a bit of sepMask, while `words` holds fewer than max.
  static void GetBlockWordList(TBLOCK text, TBLOCKVECT& words, uint32_t sepMask, uint32_t max);
  // Appends b; a NUL inside becomes 0xA7, one at the end is dropped.
  static void AppendBlockToStr(TBLOCK b, STR& s);

  // --- Case- and accent-blind comparison and search (compare.cpp) ---

  static bool BlockCompareStr(TBLOCK b, const char* s);  // false for two empty texts
  static bool IsBlockPrefixedByStr(TBLOCK b, const char* s, bool exact = false);
  static bool BlockContainsStr(TBLOCK b, const char* s);
  // Mode 0: contiguous; 1: letters spread evenly by filler bytes; 2: hexadecimal text with junk between.
  static bool IsNoCaseBufContainedInBlock(TBLOCK b, const uint8_t* needle, uint32_t n, int mode);
  static int Blicmp(const TBLOCK& a, const TBLOCK& b);                      // -1, 0, 1 by UpperConvTable
  static bool BlockCompareWithoutChars(TBLOCK a, TBLOCK b, TBLOCK ignore);  // for other programs
  static bool BlockBeginWithoutChars(TBLOCK text, TBLOCK pattern, TBLOCK ignore);    // for other programs
  static bool BlockContainWithoutChars(TBLOCK text, TBLOCK pattern, TBLOCK ignore);  // for other programs
  // Whole-text match of a pattern with a star at its start, its end or both (see compare.cpp).
  static bool BlockMatchBuf(TBLOCK text, TBLOCK pattern);
  // Index of the first place where `needle` stands in b under LowerConvTable; -1 without one or when either
  // is empty. Linear time, whatever the texts.
  static int64_t FindFolded(TBLOCK b, TBLOCK needle);
  // Same length and bytes under `fold`.
  static bool EqualFolded(TBLOCK a, TBLOCK b, const CharTable<uint8_t>& fold = LowerConvTable);
  static bool EqualFoldedBytes(const uint8_t* a, const uint8_t* b, size_t n, const CharTable<uint8_t>& fold);

  // --- Transfer codecs (codecs.cpp) ---

  // Whether b is base64 text, judged line by line; with trim b is narrowed to its base64 lines.
  static bool CheckBlockBase64(TBLOCK& b, bool trim);
  // Decodes into the buffer that out views: out.len is the room on entry (0: as much as src holds) and the
  // number of bytes written on return. May work in place over src. '-' and '_' are only digits in URLs.
  static void BlockUnbase64(TBLOCK src, WBLOCK& out, bool raw, bool inUrl = true);
  static bool BlockUnbase64Bytes(TBLOCK src, uint8_t* buf, int n);  // exactly n bytes
  // Encodes into dst, whose length is the room; the bytes written (without padding), 0 when it is too small.
  static uint32_t BlockBase64(TBLOCK src, WBLOCK dst, bool wrap, const char* alphabet, char pad);
  static void DecodeUU(WBLOCK& b);               // in place
  static void DecodeQuotedPrintable(WBLOCK& b);  // in place
  // Pixel size of an image given as base64 text.
  static bool Base64JpegSize(TBLOCK b, uint32_t& width, uint32_t& height);
  static bool Base64PngSize(TBLOCK b, uint32_t& width, uint32_t& height);

  // --- Header unfolding and boundary walking (headerlines.cpp) ---

  // The next line up to CR LF, LF CR or LF (a lone CR is text); `rest` moves behind its end.
  static TBLOCK NextHeaderLine(TBLOCK& rest);
  // The header of msg through its first empty line; count: lines that look like a multipart body.
  static TBLOCK GetBlockHeader(TBLOCK msg, int& count);
  // One view a field; returns the header bytes used. Unfolds in place.
  static uint32_t BlockParseHeader(WBLOCK header, TBLOCKVECT& fields, bool unfold);
  static uint32_t HeaderToBlocks(WBLOCK text, TBLOCKVECT& lines, bool unfold);  // for other programs
  // The start of the first boundary line, or null.
  static const uint8_t* BlockFindBoundary(TBLOCK text, TBLOCK boundary);
  // Cuts the next part off rest. 0 rest was empty; -1 no boundary line, the part is all; 1, 2 a boundary
  // line after a part that ended with, without an empty line; 3 the closing boundary.
  static int BlockFindNextPart(TBLOCK& rest, TBLOCK& part, TBLOCK boundary);
  static void BlockFindParts(TBLOCK text, TBLOCK boundary, TBLOCKVECT& parts);  // for other programs
};

inline TBLOCK toBlock(std::string_view s) {
  return {static_cast<uint32_t>(s.size()), reinterpret_cast<const uint8_t*>(s.data())};
}

// These are inline, so that lengths of literals are known and most texts are told apart by them or by their
// first bytes.
inline bool TBLOCK::EqualFolded(TBLOCK a, TBLOCK b, const CharTable<uint8_t>& fold) {
  const size_t n = a.view().size();
  return n == b.view().size() &&
         (!n || (fold[a.front()] == fold[b.front()] && EqualFoldedBytes(a.ptr, b.ptr, n, fold)));
}

inline bool TBLOCK::BlockCompareStr(TBLOCK b, const char* s) {
  const TBLOCK other = toBlock(s ? s : "");
  return !b.empty() && EqualFolded(b, other);
}

inline bool TBLOCK::IsBlockPrefixedByStr(TBLOCK b, const char* s, bool exact) {
  if (!s || b.empty()) return false;
  if (!*s) return !exact;
  if (LowerConvTable[b.front()] != LowerConvTable[static_cast<uint8_t>(*s)]) return false;
  const TBLOCK prefix = toBlock(s);
  return exact ? b.view().starts_with(s) : EqualFolded(b.first(prefix.len), prefix);
}

// Whether a text fits a pattern with a star at its start, at both ends or once elsewhere, for any bytes
// there. Both are trimmed; case and accents are ignored.
bool matchStarPattern(TBLOCK text, TBLOCK pattern);

// Views of "=" and of CR LF.
inline constexpr uint8_t equalByte[] = {'='};
inline constexpr uint8_t crlfBytes[] = {'\r', '\n'};
inline constexpr TBLOCK equalBlock{1, equalByte};
inline constexpr TBLOCK crlfBlock{2, crlfBytes};
