/*
 * Turns text of a named or guessed charset into a one-byte form in place: a look-alike becomes the
 * Latin letter it resembles, other foreign letters the marker of their script.
 * TCharset::blockToCp1252 picks a converter by family and index; those that decode code points
 * hand them to InternalText, which appends through AppendCharacter and the compile-time table
 * kInternalBytes. InternalText adds its counts to the TCharset when it is destroyed. zoneUpdate
 * belongs after the conversion, since it counts and replaces the markers, and checkZone judges the
 * totals. Output overwrites the source, so the writer must not overtake the reader.
 */
#include "core/charset.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <string_view>

#include "core/asciirun.h"
#include "core/compare.h"
#include "core/direction.h"
#include "core/doublebyte.h"
#include "core/utf.h"

namespace {

struct LookAlikes {
  uint8_t byte;
  std::u32string_view characters;
};

// `letters` holds pairs: a plain letter, then the internal byte it becomes under `mark`.
// accented() steps by two and reads the second of a pair unchecked, so the count must be even.
struct Accent {
  char32_t mark;
  std::u16string_view letters;
};

#include "core/charset_tables.inc"

// What a character that nobody sees has in place of an internal byte.
constexpr uint8_t kNothing = 0;

// The marker byte of a letter of another script.
constexpr uint8_t scriptMarker(uint32_t cp) {
  const auto in = [cp](uint32_t first, uint32_t last) { return first <= cp && cp <= last; };
  if (in(0x370, 0x3FF) || in(0x1F00, 0x1FFF)) return CHUNK_GREEK;
  if (in(0x400, 0x52F)) return CHUNK_CYRILLIC;
  if (in(0x3000, 0x30FF) || in(0x3400, 0x4DBF) || in(0x4E00, 0x9FFF) || in(0xAC00, 0xD7AF) ||
      in(0xFF00, 0xFFEF))
    return CHUNK_ASIAN;
  return CHUNK;
}

// The internal byte of every code point, markers included, in pages of 256 code points. What is neither a
// letter nor looks like a known character is a symbol.
class InternalBytes {
 public:
  // Later steps overwrite earlier ones: foreign letters, then what nobody sees, then look-alikes.
  // So a Cyrillic letter that looks Latin ends as the Latin one even if its range gave it a
  // marker. As this is consteval, needing more than 134 pages stops the build.
  consteval InternalBytes() {
    for (const uint8_t shared : {kSymbols, kAsian, kOthers})
      for (uint8_t& b : pages_[shared]) b = kSharedBytes[shared];
    for (uint32_t i = 0; i < 256; ++i) set(i, static_cast<uint8_t>(i));
    for (size_t i = 0; i < kForeignLetters.size(); i += 2)
      for (uint32_t cp = kForeignLetters[i]; cp <= kForeignLetters[i + 1];) {
        const uint8_t marker = scriptMarker(cp);
        const bool isPage = !(cp & 0xFF) && cp + 0xFF <= kForeignLetters[i + 1] && !pageOf_[cp >> 8];
        const uint8_t shared = marker == CHUNK_ASIAN ? kAsian : kOthers;
        // Greek and Cyrillic markers equal no shared byte, so those letters are set one by one.
        // The look at the last code point catches a page such as 0x4D00, Asian up to 0x4DBF and
        // CHUNK behind it.
        if (isPage && marker == kSharedBytes[shared] && scriptMarker(cp + 0xFF) == marker) {
          pageOf_[cp >> 8] = shared;
          cp += 0x100;
        } else {
          set(cp++, marker);
        }
      }
    for (size_t i = 0; i < kUnseen.size(); i += 2)
      for (uint32_t cp = kUnseen[i]; cp <= kUnseen[i + 1]; ++cp) set(cp, kNothing);
    set(0xFFFF, 0x7F);  // what the single-byte tables hold for an undefined byte
    for (const auto& row : kLookAlikes)
      for (const char32_t cp : row.characters) set(cp, row.byte);
  }

  constexpr uint8_t operator[](uint32_t cp) const {
    if (cp >> 8 < std::size(pageOf_)) return pages_[pageOf_[cp >> 8]][cp & 0xFF];
    if (cp >> 12 == 0xE0) return kNothing;  // tags and variants
    return cp < 0x40000 ? CHUNK : CHUNK_CHAR;
  }

 private:
  // These are positions in kSharedBytes and in pages_. kSymbols must be 0, because pageOf_ starts
  // zeroed and so makes untouched pages symbols.
  static constexpr uint8_t kSymbols = 0, kAsian = 1, kOthers = 2;
  static constexpr uint8_t kSharedBytes[] = {CHUNK_CHAR, CHUNK_ASIAN, CHUNK};

  // A shared page is copied to the next unused one before its first change, so that other entries
  // of pageOf_ which point to it keep their bytes.
  consteval void set(uint32_t cp, uint8_t byte) {
    uint8_t& page = pageOf_[cp >> 8];
    if (page < std::size(kSharedBytes)) {
      std::copy_n(pages_[page], 256, pages_[used_]);
      page = used_++;
    }
    pages_[page][cp & 0xFF] = byte;
  }

  uint8_t pageOf_[0x200] = {};
  uint8_t pages_[134][256] = {};
  uint8_t used_ = std::size(kSharedBytes);
};

constexpr InternalBytes kInternalBytes;

constexpr uint32_t kControl = 0x81;  // one that nobody sees
constexpr uint32_t kFirstLigature = 0xFB00, kLongLigature = 0xFB03;
// The position is the distance from U+FB00, so the order must stay.
constexpr std::string_view kLigatures[] = {"ff", "fi", "fl", "ffi", "ffl", "st", "st"};

// The letter that an internal letter with a mark behind it looks like.
uint8_t accented(uint8_t letter, uint32_t mark) {
  const auto* const accent = std::ranges::find(kAccents, char32_t{mark}, &Accent::mark);
  if (accent == std::end(kAccents)) return letter;
  for (size_t i = 0; i < accent->letters.size(); i += 2)
    if (accent->letters[i] == letter) return static_cast<uint8_t>(accent->letters[i + 1]);
  return letter;
}

struct CharsetName {
  std::string_view name;  // letters and digits
  TCharsetFamily family;
  uint16_t index;
};

constexpr uint32_t kLongestName = 20;

// Names stand as GetCharsetInfo reduces them, in lower case and without punctuation; "iso-8859-1"
// spelled out here could not match. Index 0 of csWindows and 1 of csIso8859 mark the charsets that
// are converted without a table.
constexpr CharsetName kCharsetNames[] = {
    {"utf8", csUnicode, kUtf8},
    {"utf7", csUnicode, kUtf7},
    {"unicode11utf7", csUnicode, kUtf7},
    {"utf16", csUnicode, kUtf16},
    {"utf16le", csUnicode, kUtf16Little},
    {"utf16be", csUnicode, kUtf16Big},
    {"ucs2", csUnicode, kUtf16},
    {"iso10646ucs2", csUnicode, kUtf16},
    {"unicode", csUnicode, kUtf16},
    {"utf32", csUnicode, kUtf16},
    {"utf32le", csUnicode, kUtf16Little},
    {"utf32be", csUnicode, kUtf16Big},
    {"cp65001", csUnicode, kUtf8},
    {"windows1252", csWindows, 0},
    {"windows1250", csWindows, 1},
    {"windows1251", csWindows, 2},
    {"windows1253", csWindows, 3},
    {"windows1254", csWindows, 4},
    {"windows1255", csWindows, 5},
    {"windows1256", csWindows, 6},
    {"windows1257", csWindows, 7},
    {"windows1258", csWindows, 8},
    {"cp1252", csWindows, 0},
    {"cp1250", csWindows, 1},
    {"cp1251", csWindows, 2},
    {"cp1253", csWindows, 3},
    {"cp1254", csWindows, 4},
    {"cp1255", csWindows, 5},
    {"cp1256", csWindows, 6},
    {"cp1257", csWindows, 7},
    {"cp1258", csWindows, 8},
    {"iso88591", csIso8859, 1},
    {"latin1", csIso8859, 1},
    {"iso88592", csIso8859, 2},
    {"latin2", csIso8859, 2},
    {"iso88593", csIso8859, 3},
    {"iso88594", csIso8859, 4},
    {"iso88595", csIso8859, 5},
    {"cyrillic", csIso8859, 5},
    {"csisolatincyrillic", csIso8859, 5},
    {"isoir144", csIso8859, 5},
    {"iso88596", csIso8859, 6},
    {"iso88597", csIso8859, 7},
    {"iso88598", csIso8859, 8},
    {"iso88598i", csIso8859, 8},
    {"iso88599", csIso8859, 9},
    {"latin5", csIso8859, 9},
    {"iso885910", csIso8859, 10},
    {"iso885911", csIso8859, 11},
    {"tis620", csIso8859, 11},
    {"windows874", csIso8859, 11},
    {"iso885912", csIso8859, 12},
    {"iso885913", csIso8859, 13},
    {"iso885914", csIso8859, 14},
    {"iso885915", csIso8859, 15},
    {"latin9", csIso8859, 15},
    {"iso885916", csIso8859, 16},
    {"usascii", csAsciiKoi8, 0},
    {"ascii", csAsciiKoi8, 0},
    {"ansix341968", csAsciiKoi8, 0},
    {"koi8r", csAsciiKoi8, 1},
    {"koi8u", csAsciiKoi8, 2},
    {"koi8ru", csAsciiKoi8, 2},
    {"cskoi8r", csAsciiKoi8, 1},
    {"ibm866", csAsciiKoi8, 3},
    {"cp866", csAsciiKoi8, 3},
    {"866", csAsciiKoi8, 3},
    {"csibm866", csAsciiKoi8, 3},
    {"xmaccyrillic", csAsciiKoi8, 4},
    {"maccyrillic", csAsciiKoi8, 4},
    {"xmacukrainian", csAsciiKoi8, 4},
    {"iso2022jp", csIso2022, 0},
    {"big5", csDoubleByte, kBig5},
    {"big5hkscs", csDoubleByte, kBig5},
    {"cp950", csDoubleByte, kBig5},
    {"gb2312", csDoubleByte, kGb2312},
    {"gbk", csDoubleByte, kGb2312},
    {"gb18030", csDoubleByte, kGb2312},
    {"cp936", csDoubleByte, kGb2312},
    {"windows936", csDoubleByte, kGb2312},
    {"euccn", csDoubleByte, kEucCn},
    {"eucjp", csDoubleByte, kEucJp},
    {"euckr", csDoubleByte, kEucKr},
    {"ksc56011987", csDoubleByte, kEucKr},
    {"ksc5601", csDoubleByte, kEucKr},
    {"cp949", csDoubleByte, kEucKr},
    {"windows949", csDoubleByte, kEucKr},
    {"shiftjis", csDoubleByte, kShiftJis},
    {"sjis", csDoubleByte, kShiftJis},
    {"cp932", csDoubleByte, kShiftJis},
    {"windows31j", csDoubleByte, kShiftJis},
    {"hzgb2312", csDoubleByte, kHz},
    {"hz", csDoubleByte, kHz},
    {"iso2022kr", csDoubleByte, kIso2022Kr},
    {"csiso2022kr", csDoubleByte, kIso2022Kr},
};

// Writes a text in the internal form and counts the look-alikes by script, in registers.
class InternalText {
 public:
  // The text is written over its source, of which what lies before `end` needs no conversion.
  InternalText(TCharset& charset, WBLOCK source, const uint8_t* end)
      : charset_(charset), source_(source), end_(source.at(end)) {}
  // A copy would add the same counts a second time when it is destroyed, which is why the decoders
  // get a std::ref.
  InternalText(const InternalText&) = delete;
  // Until this runs the TCharset lacks the counts of this text. Greek and Cyrillic look-alikes go
  // to the zones of their markers, where zoneUpdate later adds the letters that did become
  // markers.
  ~InternalText() {
    charset_.zones[Cp1252Zones[CHUNK_GREEK]] += greek_;
    charset_.zones[Cp1252Zones[CHUNK_CYRILLIC]] += cyrillic_;
    charset_.foreignInWords += foreign_;
    charset_.aheadOfName += aheadOfName_;
    charset_.aheadOfText += aheadOfText_;
    charset_.syllables += syllables_;
  }

  void operator()(uint32_t cp) {
    if (const uint8_t mark = directionMark(cp); mark && charset_.directionMarks) return addMark(mark);
    // Once marks are kept, a control character with the value of a mark byte becomes NUL, as later
    // readers could not tell the two apart.
    if (hasMarks_ && cp < 0x20 && isDirectionMark(static_cast<uint8_t>(cp))) cp = 0;
    if (cp >= 0x370 && cp < 0x2000) {
      const uint8_t b = kInternalBytes[cp], script = scriptMarker(cp);
      // Letters that became a marker are left out, because zoneUpdate counts those from the text.
      greek_ += script == CHUNK_GREEK && b != script;
      cyrillic_ += script == CHUNK_CYRILLIC && b != script;
      const bool looksLatin = script != CHUNK && b != script;
      // others_ holds the letters without a look-alike so far. With ten of them seen a look-alike
      // still adds to aheadOfText_, with eleven it no longer does.
      aheadOfName_ += looksLatin && !others_;
      aheadOfText_ += looksLatin && others_ <= kForeignName;
      others_ += b == script;
      // A vowel sign of Hebrew or Hindi on a Latin letter.
      foreign_ += b == kNothing && script == CHUNK && cp < 0x1100 && end_ != source_.ptr &&
                  BitChars[end_[-1]] & bitAlpha;
    } else {
      others_ += cp >= 0x3000 && cp < 0xE000;
      syllables_ += (cp >= 0x3040 && cp < 0x3100) || (cp >= 0xAC00 && cp < 0xD7A4);
    }
    // The start of the source is passed, so that a mark can change a letter that copyAscii or an
    // earlier call wrote. A mark merged into its letter also leaves `behind` at end_, so in HTML
    // it gets a NUL too.
    uint8_t* const behind = AppendCharacter(cp, source_.ptr, end_);
    if (behind != end_) {
      end_ = behind;
      if (cp >= 0x530 && cp < 0x1D00) settleWord();
    } else if (charset_.isHtml) {
      *end_++ = kNothing;
    }
  }
  // The bytes from `in` on that are ASCII.
  void copyAscii(const uint8_t*& in, const uint8_t* end) { ::copyAscii(in, end, end_); }
  void copy(uint8_t b) { *end_++ = b; }

  WBLOCK text() const { return WBLOCK::between(source_.ptr, end_); }

 private:
  void addMark(uint8_t mark) {
    // What is still to be read of UTF-16 has such bytes in other characters.
    const bool isWide = charset_.family == csUnicode && charset_.index >= kUtf16;
    // Done once, at the first mark. Where the unread rest is included, it is because copyAscii
    // moves bytes without passing operator(), which would otherwise catch them.
    if (!hasMarks_) std::replace_if(source_.begin(), isWide ? end_ : source_.end(), isDirectionMark, 0);
    hasMarks_ = charset_.hasDirectionMarks = true;
    *end_++ = mark;
  }

  // Behind a character of Armenian, Cherokee and the like. Some of their letters look Latin, but beside
  // others of a word that don't they disguise nothing.
  void settleWord() {
    uint8_t& last = end_[-1];
    if (last != CHUNK && !(BitChars[last] & bitAlpha)) return;
    // The word goes on when this byte stands right where the last one ended; a space or an ASCII
    // letter between them starts a new one. In h, U+0585, U+057D, s, e the word is the middle two,
    // both look Latin, and "house" stays.
    if (wordEnd_ != &last) {
      word_ = &last;
      isWordForeign_ = false;
    }
    wordEnd_ = end_;
    // After the first letter without a look-alike the earlier ones are overwritten back to word_,
    // and later ones become CHUNK as they arrive.
    if (isWordForeign_)
      last = CHUNK;
    else if (last == CHUNK)
      std::fill(word_, end_, CHUNK);
    isWordForeign_ = last == CHUNK;
  }

  TCharset& charset_;
  const WBLOCK source_;
  uint8_t* end_;
  uint8_t *word_ = nullptr, *wordEnd_ = nullptr;
  bool isWordForeign_ = false;
  uint32_t greek_ = 0, cyrillic_ = 0, foreign_ = 0, others_ = 0;
  uint32_t aheadOfName_ = 0, aheadOfText_ = 0, syllables_ = 0;
  bool hasMarks_ = false;
};

// Converts the bytes from `first` (0x80 or above) on in place.
template <uint32_t toUc(uint8_t, uint16_t)>
WBLOCK rewriteBytes(TCharset& charset, WBLOCK src, uint8_t first) {
  if (src.empty()) return src;
  const uint8_t *const end = src.end(), *in = skipAscii(src.ptr, end);
  InternalText out(charset, src, in);
  while (in != end) {
    const uint8_t b = *in++;
    // ISO-8859 passes 0xA0, so its bytes 0x80 to 0x9F are kept as Windows-1252 characters: 0x93
    // stays 0x93.
    if (b < first)
      out.copy(b);
    else
      out(toUc(b, charset.index));
    out.copyAscii(in, end);
  }
  return out.text();
}

// Whether the characters beyond ASCII are UTF-8, but for a few.
bool isMostlyUtf8(TBLOCK text) {
  if (text.empty()) return false;
  const uint8_t* const end = text.end();
  uint32_t characters = 0, others = 0;
  for (const uint8_t* p = text.ptr; (p = skipAscii(p, end)) != end;) {
    const TBLOCK rest = TBLOCK::between(p, end);
    const uint32_t length = GetUtf8SeqLen(rest);
    if (length > rest.len) break;  // cut off
    // 0xC0 and 0xC1 could begin only overlong forms, so they count against UTF-8.
    ++(length > 1 && *p != 0xC0 && *p != 0xC1 ? characters : others);
    p += length;
  }
  // A tie says no: one good sequence beside one stray byte is not enough, and pure ASCII has 0
  // against 0.
  return characters > others;
}

// Whether a text is ASCII, whatever it claims to be: all of it, or nearly all when it is no short one. In
// UTF-16 each script has many other bytes.
bool isPlain(TBLOCK text) {
  constexpr uint32_t kShort = 64;
  const int64_t others = std::ranges::count_if(
      text, [](uint8_t c) { return c > '~' || (c < ' ' && c != '\t' && c != '\n' && c != '\r'); });
  // Of 71 bytes up to 7 may be others, since 71 / 8 is 8. In a text of 64 bytes or fewer a single
  // one, such as the NUL of a UTF-16 letter, makes the answer no.
  return !others || (text.len > kShort && others < int64_t{text.len} / 8);
}

// Drops soft hyphens and control characters from a text that is in the internal form, or seems to be: there
// bytes beside others above ASCII may be halves of letters.
WBLOCK withoutUnseen(WBLOCK text, bool isInternal, bool isHtml) {
  if (text.empty()) return text;
  const uint8_t *const end = text.end(), *in = skipAscii(text.ptr, end);
  uint8_t* out = text.at(in);
  while (in != end) {
    // A run above ASCII is judged as a whole. Unseen bytes alone vanish, so Lo, 0xAD, 0x81, tto
    // gives Lotto; beside a visible byte they stay, except 0xAD in a text known to be internal.
    const uint8_t* const behind = std::find_if(in, end, [](uint8_t b) { return b < 0x80; });
    const bool isUnseen = std::all_of(in, behind, [](uint8_t b) { return kInternalBytes[b] == kNothing; });
    for (; in != behind; ++in) {
      if (!isUnseen && !(isInternal && *in == 0xAD))
        *out++ = *in;
      else if (isHtml)
        *out++ = kNothing;
    }
    copyAscii(in, end, out);
  }
  return WBLOCK::between(text.ptr, out);
}

// Counts of the ten zones in one word, six bits each.
constexpr uint32_t kZoneBits = 6, kZoneMax = (1 << kZoneBits) - 1;

// Each unit is a 1 in the six bits of the byte's zone. Adding those of up to 63 bytes counts ten
// zones at once in 60 bits, without a carry from one zone into the next.
constexpr CharTable<uint64_t> zoneUnits() {
  CharTable<uint64_t> units{};
  for (size_t b = 0; b < units.size(); ++b) units[b] = uint64_t{1} << kZoneBits * Cp1252Zones[b];
  return units;
}
constexpr CharTable<uint64_t> kZoneUnits = zoneUnits();

}  // namespace

uint32_t GetCharsetInfo(TBLOCK name) {
  // Senders write "UTF8", "iso_8859-1" or "x-sjis" as well; "*" parts a language from it.
  if (syntax::beginsWith(name, "x-")) name.advance(2);
  char plain[kLongestName];
  uint32_t n = 0;
  for (const uint8_t c : TBLOCK::BlockBeforeChar(name, '*')) {
    if (!(BitChars[c] & (bitAlpha | bitDigit))) continue;
    if (n == kLongestName) return 0;
    plain[n++] = static_cast<char>(syntax::fold[c]);
  }
  // "ISO_8859-1" arrives here as "iso88591" and gives family 2 and index 1, thus 0x20001. A name
  // without letters or digits is empty by now and matches nothing.
  const auto* const known = std::ranges::find(kCharsetNames, std::string_view(plain, n), &CharsetName::name);
  return known == std::end(kCharsetNames) ? 0 : uint32_t{known->family} << 16 | known->index;
}

uint8_t UcToCp1252(uint32_t cp) {
  const uint8_t b = kInternalBytes[cp];
  // Merges the markers of the scripts into CHUNK. Up to 0xFF the byte is left alone, since there a
  // value such as 0x81 need not stand for a script.
  return cp > 0xFF && Cp1252Zones[b] >= zCyrillic ? CHUNK : b;
}

uint8_t* AppendCharacter(uint32_t cp, const uint8_t* start, uint8_t* end) {
  if (cp - kFirstLigature < std::size(kLigatures))
    return std::ranges::copy(kLigatures[cp - kFirstLigature], end).out;
  if (const uint8_t b = kInternalBytes[cp]; b != kNothing)
    *end++ = b;
  else if (cp >= 0x300 && cp < 0x370 && end != start) {
    // A mark adds no byte but changes the letter before it. In HTML an earlier mark left a NUL, so
    // in e, U+0323, U+0302 the second mark steps back over it and makes 0xEA.
    uint8_t* letter = end - 1;
    if (!*letter && letter != start) --letter;  // the place of another mark
    *letter = accented(*letter, cp);
  }
  return end;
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
  // The tables begin with index 1. Index 0, ASCII, wraps around in the unsigned subtraction, fails
  // the range check and gives 0xFFFF.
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
  // Has room for a three-letter ligature, of which the first letter is returned; the zeros make 0
  // the answer when nothing is written. The temporary writer dies with its statement, so its
  // counts are in before the return.
  uint8_t bytes[kLongestLetter] = {};
  InternalText(*this, {1, bytes}, bytes)(cp);
  return bytes[0];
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

void TCharset::blockWcpToCp1252(WBLOCK src, WBLOCK& out) {
  out = index == 0 ? withoutUnseen(src, true, isHtml) : rewriteBytes<WcpToUc>(*this, src, 0x80);
}

void TCharset::blockIsoToCp1252(WBLOCK src, WBLOCK& out) {
  out = index == 1 ? withoutUnseen(src, true, isHtml) : rewriteBytes<IsoToUc>(*this, src, 0xA0);
}

void TCharset::blockAltToCp1252(WBLOCK src, WBLOCK& out) {
  out = index == 0 ? withoutUnseen(src, false, isHtml) : rewriteBytes<Koi8ToUc>(*this, src, 0x80);
}

void TCharset::blockUtfToCp1252(WBLOCK src, WBLOCK& out) {
  if (index == kUtf8) return blockUtf8ToCp1252(src, out);
  out = src;
  InternalText text(*this, src, src.ptr);
  const auto add = [&](uint32_t cp) {
    // U+FB03 has two bytes in UTF-16 but "ffi" needs three, so the writer could overtake the
    // reader. Less 2 it is U+FB01, "fi", and likewise U+FB04 becomes "fl".
    if (cp - kLongLigature < 2) cp -= 2;  // there is room for two letters
    if (cp) text(cp);                     // UTF-32 has NULs between its letters
  };
  if (index == kUtf7)
    decodeUtf7(src, add);
  else
    decodeUtf16(src, IsBigEndian(src, index), add);
  out = text.text();
}

void TCharset::blockUtf8ToCp1252(WBLOCK src, WBLOCK& out) {
  out = src;
  // Single-byte text under a wrong name stays as it is.
  if (!BlockContainsUtf8(src)) return;
  const uint8_t *const end = src.end(), *in = skipAscii(src.ptr, end);
  InternalText text(*this, src, in);
  while (in != end) {
    uint32_t cp;
    const uint32_t length = Utf8ToUc(TBLOCK::between(in, end), cp);
    in += length;
    // A stray byte comes back as itself with length 1, so 0x93 alone still becomes a quote. The
    // same value from a longer sequence is a real control character and is replaced by one that
    // leaves no letter.
    text(length > 1 && cp < 0xA0 ? kControl : cp);
    text.copyAscii(in, end);
  }
  out = text.text();
}

void TCharset::blockDbcsToCp1252(WBLOCK src, WBLOCK& out) {
  InternalText text(*this, src, src.ptr);
  decodeDoubleByte(src, index, std::ref(text));
  out = text.text();
}

void TCharset::block2022ToCp1252(WBLOCK src, WBLOCK& out) {
  InternalText text(*this, src, src.ptr);
  decodeIso2022(src, std::ref(text));
  out = text.text();
}

// Reads a text without a known charset as what it seems to be; false when that is nothing known.
bool TCharset::decodeUnknown(WBLOCK src, WBLOCK& out) {
  if (HasUtf16Mark(src)) {
    index = kUtf16;
  } else if (isMostlyUtf8(src)) {
    index = kUtf8;
  } else {
    // A false return comes before anything is changed, so blockToCp1252 can go on with the family
    // it had. ISO-2022 is tried for an unknown charset, not for a text that claims ASCII.
    if (family != csUnknown || !isBlockIso2022(src)) return false;
    block2022ToCp1252(src, out);
    return true;
  }
  blockUtfToCp1252(src, out);
  family = csUnicode;  // so that its characters count
  index = kUtf8;
  return true;
}

bool TCharset::blockToCp1252(WBLOCK src, WBLOCK& out) {
  // Must come before decoding, which would join ASCII bytes to other characters: "Vi" read as
  // little-endian UTF-16 is the ideograph U+6956.
  if (family == csUnicode && index >= kUtf16 && isPlain(src)) {
    family = csUnknown;
    index = 0;
  }
  const bool isUtf16 = family == csUnicode && index >= kUtf16;
  // A UTF-16 mark overrules the name of another charset, and ASCII counts as not known, so that
  // UTF-8 under that name is found. When decodeUnknown declines, the switch still runs: ASCII goes
  // to blockAltToCp1252, a text without a charset to the default.
  const bool isKnown =
      isUtf16 || (family != csUnknown && (family != csAsciiKoi8 || index != 0) && !HasUtf16Mark(src));
  bool converted = true;
  if (isKnown || !decodeUnknown(src, out)) switch (family) {
      case csIso2022:
        block2022ToCp1252(src, out);
        break;
      case csWindows:
        blockWcpToCp1252(src, out);
        break;
      case csIso8859:
        blockIsoToCp1252(src, out);
        break;
      case csUnicode:
        blockUtfToCp1252(src, out);
        break;
      case csAsciiKoi8:
        blockAltToCp1252(src, out);
        break;
      case csDoubleByte:
        blockDbcsToCp1252(src, out);
        break;
      default:
        out = withoutUnseen(src, false, isHtml);
        converted = false;
    }
  // Nobody sees a NUL either.
  if (!isHtml && TBLOCK(out).find(0) >= 0) out = WBLOCK::between(out.ptr, std::remove(out.ptr, out.end(), 0));
  // Comes last, so that outside HTML it works on a text without NULs. With dmKept the mark bytes
  // stay in the result.
  if (hasDirectionMarks && directionMarks == dmObeyed) out = InReadingOrder(out);
  return converted;
}

bool TCharset::decode(uint32_t codePoint, TBLOCK& out, BLOCK& buf) {
  if (buf.capacity() - buf.length() < 4 && !buf.addSpace(BLOCK::_DEFALLOCSIZE)) return false;
  uint8_t* const to = buf.data() + buf.length();
  *to = UcToCp1252(codePoint);
  out = {1, to};
  return true;
}

void TCharset::zoneUpdate(WBLOCK text) {
  // A text without a charset keeps its bytes, even those with the value of a marker.
  if (family == csUnknown) return;
  const WBLOCK whole = text;
  while (!text.empty()) {
    const WBLOCK chunk = text.first(kZoneMax);
    text = text.from(chunk.len);
    uint64_t counts = 0;
    for (const uint8_t b : chunk) counts += kZoneUnits[b];
    for (uint32_t z = 0; z < std::size(zones); ++z) zones[z] += counts >> kZoneBits * z & kZoneMax;
    // The zones from zCyrillic up hold the top bits. If those are zero the chunk has no marker,
    // and the second pass is spared.
    if (!(counts >> kZoneBits * zCyrillic)) continue;
    for (uint8_t& b : chunk) {
      if (Cp1252Zones[b] < zCyrillic) continue;
      // The neighbours are sought in `whole`, since they may lie in another chunk. A marker to the
      // left has become CHUNK_CHAR by now.
      const bool isInWord = (&b != whole.begin() && BitChars[(&b)[-1]] & bitLetter) ||
                            (&b + 1 != whole.end() && BitChars[(&b)[1]] & bitLetter);
      foreignInWords += b == CHUNK && isInWord;
      ++foreign;
      b = CHUNK_CHAR;
      // The marker was counted in its own zone above and is counted here as well, so CHUNK adds 2
      // to zOther.
      ++zones[zOther];
    }
  }
}

void TCharset::addZoneCounts(const TCharset& other) {
  for (size_t z = 0; z < std::size(zones); ++z) zones[z] += other.zones[z];
  foreign += other.foreign;
  foreignInWords += other.foreignInWords;
  aheadOfName += other.aheadOfName;
  aheadOfText += other.aheadOfText;
  syllables += other.syllables;
}

bool TCharset::checkZone(uint32_t zone) const {
  const uint32_t letters = zones[zLatin];
  const uint32_t muchText = std::max(letters / 2 + 1, 10u);  // more than a name below a short letter
  switch (zone) {
    case zNone:
    case zSign:
    case zDigit:
      return zones[zone] != 0;
    case zLatin:
      // Greek is not weighed against Latin here. The sum is made in 64 bits, so that doubling it
      // can't wrap.
      return 2 * (uint64_t{zones[zCyrillic]} + zones[zAsian] + zones[zArabic]) < letters;
    case zCaron:
      return zones[zCaron] > letters / 10 + 1;
    case zCyrillic:
    case zGreek:
    case zAsian:
    case zArabic:
      return zones[zone] > muchText;
    case zOther:
      // Letters inside words weigh more: five are enough up to 249 Latin letters, and beyond that
      // the limit is a fiftieth of them, 20 for 1000.
      return foreign > muchText || foreignInWords > std::max(letters / 50, 4u);
    default:
      return false;
  }
}
