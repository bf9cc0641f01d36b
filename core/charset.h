// TCharset: the charset of a text. It converts text to the internal form, Windows-1252, in place, and counts
// the converted characters by zone. Characters that the internal form can't hold become look-alikes or the
// marker bytes of their script.
#pragma once

#include <cstdint>

#include "core/block.h"
#include "core/tblock.h"
#include "ostrel_export.h"

enum TCharsetFamily : uint16_t {
  csUnknown = 0,
  csWindows = 1,
  csIso8859 = 2,
  csUnicode = 3,
  csAsciiKoi8 = 4,
  csIso2022 = 5,
  csDoubleByte = 6,
};

// TCharset::index of the families that have no numbers of their own.
enum UnicodeForm : uint16_t { kUtf8, kUtf7, kUtf16, kUtf16Little, kUtf16Big };
enum DoubleByteCharset : uint16_t { kBig5, kGb2312, kEucJp, kEucKr, kEucCn, kShiftJis, kHz, kIso2022Kr };

// What a conversion does with marks of direction (core/direction.h).
enum DirectionMarks : uint8_t { dmDropped, dmObeyed, dmKept };

// So many letters of another script may be a name in a Latin text.
constexpr uint32_t kForeignName = 10;

struct TCharset {
  TBLOCK name;  // as it stands in the message, not owned
  uint16_t index = 0;
  uint16_t family = csUnknown;
  uint32_t zones[zOther + 1] = {};  // characters by CharZone
  // In HTML a character that nobody sees makes another name of that of a tag, so a NUL takes its place: who
  // reads the text drops it.
  bool isHtml = false;
  uint32_t foreign = 0;         // letters of other scripts than Latin that have no look-alike,
  uint32_t foreignInWords = 0;  // and those that stand in Latin words
  // Those that have one, ahead of the first that has none, and of the first that is more than a name.
  uint32_t aheadOfName = 0, aheadOfText = 0;
  uint32_t syllables = 0;  // of Japanese and Korean, which say less than an ideograph

  DirectionMarks directionMarks = dmDropped;
  bool hasDirectionMarks = false;  // some were kept, and no other byte of the text looks like one

  void clear() { *this = TCharset{}; }
  OSTREL_EXPORT void setName(TBLOCK charsetName);  // an empty name changes nothing

  // Converts src in place; out views the result over the source bytes, which are never fewer. What a text in
  // an unknown charset is shows in its bytes, if they are Unicode. False when they aren't.
  bool decode(WBLOCK src, WBLOCK& out) { return blockToCp1252(src, out); }
  bool blockToCp1252(WBLOCK src, WBLOCK& out);
  // One code point into the spare capacity of buf, whose length stays; out views it.
  bool decode(uint32_t codePoint, TBLOCK& out, BLOCK& buf);
  // Converts to UTF-8 into the spare capacity of buf, whose length stays; out views it, or src when nothing
  // had to be converted. False, out = src, when the charset is unknown or buf can't grow. src must not lie in
  // buf.
  OSTREL_EXPORT bool blockToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf);

  // The conversions to the internal form by family, in place.
  void blockWcpToCp1252(WBLOCK src, WBLOCK& out);
  void blockIsoToCp1252(WBLOCK src, WBLOCK& out);
  void blockAltToCp1252(WBLOCK src, WBLOCK& out);
  void blockUtfToCp1252(WBLOCK src, WBLOCK& out);
  void blockUtf8ToCp1252(WBLOCK src, WBLOCK& out);
  void blockDbcsToCp1252(WBLOCK src, WBLOCK& out);
  void block2022ToCp1252(WBLOCK src, WBLOCK& out);

  // The conversions to UTF-8 by family, as blockToUtf8. They fail only when buf can't grow.
  OSTREL_EXPORT bool blockWcpToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf);
  OSTREL_EXPORT bool blockIsoToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf);
  OSTREL_EXPORT bool blockAltToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf);
  OSTREL_EXPORT bool blockUtfToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf);
  OSTREL_EXPORT bool blockDbcsToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf);
  OSTREL_EXPORT bool block2022ToUtf8(TBLOCK src, TBLOCK& out, BLOCK& buf);

  uint8_t ucToCp1252(uint32_t codePoint);  // with script markers; counts look-alikes by zone
  uint8_t wcpToCp1252(uint8_t b);          // one byte of a text of that family; for other programs
  uint8_t isoToCp1252(uint8_t b);          // for other programs
  uint8_t altToCp1252(uint8_t b);          // for other programs

  // Counts a converted text by zone and replaces its markers by '?'.
  void zoneUpdate(WBLOCK text);
  void addZoneCounts(const TCharset& other);
  bool checkZone(uint32_t zone) const;

  // Whether a text without a known charset is to be taken as ISO-2022.
  static bool isBlockIso2022(TBLOCK text);
  // The number of the character set whose escape sequence begins text, which moves behind it; -1 without one.
  static int getIso2022Esc(TBLOCK& text);

 private:
  bool decodeUnknown(WBLOCK src, WBLOCK& out);
};

// Family x 65536 + index of a charset name, 0 when unknown.
uint32_t GetCharsetInfo(TBLOCK name);

// Internal byte of a code point; 0x8F for letters that have none, 0 for what nobody sees.
uint8_t UcToCp1252(uint32_t codePoint);
// Writes a character behind a text in the internal form that begins at start; the new end. What nobody sees
// writes nothing, an accent changes the letter before it, a ligature needs room for its letters.
constexpr uint32_t kLongestLetter = 3;
uint8_t* AppendCharacter(uint32_t codePoint, const uint8_t* start, uint8_t* end);
// Code point of a byte in a charset of the family; 0xFFFF when it is undefined.
uint32_t WcpToUc(uint8_t b, uint16_t index);
uint32_t IsoToUc(uint8_t b, uint16_t index);
uint32_t Koi8ToUc(uint8_t b, uint16_t index);
// Writes a code point as UTF-8; the position behind it.
OSTREL_EXPORT uint8_t* UcToUtf8(uint32_t codePoint, uint8_t* out);
// Decodes one UTF-8 sequence; the bytes used. Any byte that begins no well-formed one stands for itself.
uint32_t Utf8ToUc(TBLOCK text, uint32_t& codePoint);
uint32_t GetUtf8SeqLen(TBLOCK text);
bool BlockContainsUtf8(TBLOCK text);
// For text files: whether one is in UTF-16, by its mark or a NUL beside its first letter; and its text
// without the mark that some editors put before UTF-8.
bool isUtf16(TBLOCK file);
TBLOCK withoutByteOrderMark(TBLOCK file);
