/*
 * Checks the conversions with tables of charset name, input and expected bytes, and compares the
 * character tables with iconv. named() makes a TCharset, toInternal() converts a copy of the text
 * and checks that the result begins where that copy does, and toUtf8() converts into the spare
 * room of a BLOCK. Tests of the counts call zoneUpdate after toInternal, because the conversion
 * alone leaves the script markers in the text and uncounted.
 */
#include "core/charset.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <iconv.h>

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

using namespace std::literals;

namespace {

TCharset named(const char* name) {
  TCharset cs;
  // The TCharset doesn't own its name, so `name` must outlive the result; the tests pass literals.
  cs.setName(toBlock(name));
  return cs;
}

// The text is taken by value, as decode overwrites it, and the result is copied out because `out`
// views that local text.
std::string toInternal(TCharset& cs, std::string text) {
  WBLOCK out;
  cs.decode(writable(text), out);
  EXPECT_EQ(out.ptr, toBlock(text).ptr);
  return std::string(out.view());
}

std::string toInternal(const char* name, const std::string& text) {
  TCharset cs = named(name);
  return toInternal(cs, text);
}

std::string toUtf8(const char* name, std::string text) {
  TCharset cs = named(name);
  BLOCK buf;
  TBLOCK out;
  EXPECT_TRUE(cs.blockToUtf8(toBlock(text), out, buf)) << name;
  EXPECT_EQ(buf.length(), 0u);
  return std::string(out.view());
}

TEST(Charset, KnowsNamesWithoutCase) {
  // The upper half is the family and the lower the index: 0x30000 is csUnicode with kUtf8, which
  // is 0, and 0x60004 is csDoubleByte with kEucCn.
  EXPECT_EQ(GetCharsetInfo(toBlock("Utf-8")), 0x30000u);
  EXPECT_EQ(GetCharsetInfo(toBlock("WINDOWS-1258")), 0x10008u);
  EXPECT_EQ(GetCharsetInfo(toBlock("ISO-8859-16")), 0x20010u);
  EXPECT_EQ(GetCharsetInfo(toBlock("euc-cn")), 0x60004u);
  for (const char* name : {"UTF8", "utf_8", "utf-8 ", "Utf-8*en"})
    EXPECT_EQ(GetCharsetInfo(toBlock(name)), 0x30000u) << name;
  EXPECT_EQ(GetCharsetInfo(toBlock("KS_C_5601-1987")), GetCharsetInfo(toBlock("x-euc-kr")));
  // The last name has 24 letters, more than the 20 that GetCharsetInfo gathers, and "-" is reduced
  // to nothing.
  for (const char* unknown : {"utf", "utf-88", "", "-", "a name that is longer than any"})
    EXPECT_EQ(GetCharsetInfo(toBlock(unknown)), 0u) << unknown;

  TCharset cs = named("koi8-r");
  cs.setName({});
  EXPECT_EQ(cs.family, csAsciiKoi8);
  // Unlike the empty name, an unknown one drops the charset that was set before.
  cs.setName(toBlock("martian"));
  EXPECT_EQ(cs.family, csUnknown);
}

TEST(Charset, ConvertsToInternalForm) {
  const struct {
    const char* charset;
    // Cases with NULs inside give their length, as a bare literal would end at the first one.
    std::string text, expected;
  } cases[] = {
      {"utf-8", "caf\xC3\xA9 for everyone", "caf\xE9 for everyone"},
      {"utf-8", "\xD0\x96\xCE\xA9\xE4\xB8\xAD\xD8\xB4", "\x81\x8D\x90\x8F"},
      {"utf-8", "\xE2\x80\x9Cv\xF0\x9D\x90\x80\xEF\xBC\xA1\xE2\x80\x9D \xE2\x82\xAC", "\"vAA\" \x80"},
      {"utf-8", "\xC3\xA9 then broken \xE9 \x93", "\xE9 then broken \xE9 \""},
      {"utf-8", "caf\xE9 of Latin-1, mislabelled", "caf\xE9 of Latin-1, mislabelled"},
      {"utf-8", "\x93quoted\x94 \xE9", "\"quoted\" \xE9"},  // the cut sequence makes it UTF-8
      {"utf-7", "+-+AGEAYgBj-, +AOk\r\n+", "+abc, \xE9\r\n+"},
      {"utf-7", "+BBY-+2DXcAA-",
       "\x81"
       "A"},
      {"utf-7", "Caf+AOk au lait, +AOk_", "Caf\xE9 au lait, \xE9_"},
      {"windows-1252", "\x80\x81\x8D\x93", "\x80\x81\x8D\x93"},
      {"windows-1251", "\xC0\xC6", "A\x81"},
      {"windows-1253", "\xAA", "\x7F"},
      {"iso-8859-1", "\x93\xE9", "\x93\xE9"},
      {"iso-8859-2", "\x93\xD5\xA3", "\x93\xD5L"},
      {"iso-8859-15", "\xA4\xBD", "\x80\x9C"},
      {"us-ascii", "\xE9", "\xE9"},
      {"koi8-r", "\xE1\xF6", "A\x81"},
      {"ibm866", "\x80\x86", "A\x81"},
      {"x-mac-cyrillic", "\x80\x86", "A\x81"},
      {"csISOLatinCyrillic", "\xB0\xB6", "A\x81"},
      {"gb2312", "a\xD6\xD0\xA3\xC1.",
       "a\x90"
       "A."},
      {"big5", "\xA4\xA4\xA4", "\x90\xA4"},
      {"euc-jp", "\x8E\xB1\xB0\xA1", "\x90\x90"},
      {"euc-kr", "\xB0\xA1\xFF\xFF", "\x90?"},
      {"euc-kr", "A\xA0<b>", "A?<b>"},
      {"gbk", "a\x81\x40\xA8\xA6\x94\x33\x8C\x33.", "a?\xE9V."},
      {"gb18030", "a\x85\x30\x81\x30.", "a?."},
      {"shift_jis", "a\xB1\x88\x9F\x82\x60\x81",
       "a\x90\x90"
       "A"},
      {"iso-2022-jp", "a\x1B$b0!\x1B(Bb\x1B(J~\x1B",
       "a\x90"
       "b\xAF?"},
      {"iso-2022-jp", "\x1B$B0!0", "\x90?"},
      {"iso-2022-jp", "\x1B$B!\x1B(Babcd", "?abcd"},
      {"hz-gb-2312", "a~~~{#A~}~\nb~{#A\nc", "a~AbA\nc"},
      {"iso-2022-kr", "\x1B$)Ca\x0E#A0!\x0F#A", "aA\x90#A"},
      {"utf-16", std::string("\xFE\xFF\0V\xD8\x35\xDC\x56\0", 9), "Vi"},
      {"utf-16", std::string("V\0i\0", 4), "Vi"},
      {"utf-16be", std::string("\0V\0i\xD8\0", 6), "Vi?"},
      {"utf-16", "Viagra", "Viagra"},  // it is none
      {"utf-16le", std::string(70, 'V') + "\xE9\0", std::string(70, 'V') + "\xE9"},
      {"utf-16le", "\x1F\x04\x16\x04", "\x81\x81"},
      {"utf-16", "\xFF\xFE\x03\xFB", "fi"},
      {"utf-32", std::string("\xFF\xFE\0\0V\0\0\0i\0\0\0", 12), "Vi"},
      {"iso-8859-1", std::string("\xFF\xFEV\0i\0", 6), "Vi"},
      // Without a known charset Unicode is told by its bytes.
      {"martian", "\xC3\xA9", "\xE9"},
      {"", "\xC3\xA9 \xC3\xA9 \xE9, cut \xC3", "\xE9 \xE9 \xE9, cut \xC3"},
      {"us-ascii", "\xC3\xA9", "\xE9"},
      {"", std::string("\xFF\xFEV\0i\0", 6), "Vi"},
      {"", "\xC3\xA9 \xE9 \xE9", "\xC3\xA9 \xE9 \xE9"},
  };
  // Each row gets a new TCharset, so that no guess carries over to the next. The bytes FF FE 03
  // FB, for one, are U+FB03 and come out as "fi", since two bytes have no room for three letters.
  for (const auto& c : cases)
    EXPECT_EQ(toInternal(c.charset, c.text), c.expected) << c.charset << ' ' << c.text;
}

// What nobody sees parts no word, and marks belong to the letter before them, in every charset.
TEST(Charset, ReadsWordsAsTheyAreSeen) {
  const struct {
    const char* charset;
    std::string text, expected;
  } cases[] = {
      {"utf-8", "v\u200A\u200Bi\U000E0139\u00ADa\u061Cg\u180Er\uFEFFa\u200B 1\u200B2", "viagra 12"},
      {"utf-8", "o\uFB03ce \uFB01rm Vi\u0085a\u009Fgra \u0570\u2C9F\u057D \u24B1\u24A4",
       "office firm Viagra hou vi"},
      {"utf-8", "Goo\u0650gle\u064E Pro\u093Ftect\u20DD", "Google Protect"},
      {"utf-8", "u\u0308 E\u0301 e\u0323\u0302 o\u031B\u0300 x\u0301\u0301 \u0301", "\xFC \xC9 \xEA \xF2 x "},
      {"utf-8", "\u1EC7 \u1EDD \u01D8", "\xEA \xF2 \xFC"},  // the same letters in one character
      {"utf-8", std::string("v\0i", 3), "vi"},
      {"iso-8859-1", "Lo\xADtt\xF6\xAD", "Lott\xF6"},
      {"windows-1252", "Lo\xAD\x81tto", "Lotto"},
      {"windows-1250", "Lo\xADtto", "Lotto"},
      {"windows-1255", "Lo\xFE\xFDtto", "Lotto"},
      {"windows-1258", "u\xF2\xEC", "\xFA"},
      {"gb18030", "Lo\x81\x36\xA4\x37tto", "Lotto"},
      {"utf-7", "Lo+IAs-tto", "Lotto"},
      {"utf-16le", std::string("L\0\x0B\x20o\0", 6), "Lo"},
      {"", "Lo\xADtto", "Lotto"},
      {"", "\xD6\xD0\xAD\xA4", "\xD6\xD0\xAD\xA4"},  // may be halves of letters
  };
  for (const auto& c : cases)
    EXPECT_EQ(toInternal(c.charset, c.text), c.expected) << c.charset << ' ' << c.text;

  // In HTML it has a place, since it makes another name of a tag's.
  std::string html = "e\u0323\u0302<b\u00ADr><b\0>"s, german = "<b\xADr>";
  TCharset utf8, latin;
  // UTF-8 goes through InternalText and ISO-8859-1 through withoutUnseen, so both ways to leave a
  // NUL are covered.
  utf8.isHtml = latin.isHtml = true;
  utf8.setName(toBlock("utf-8"));
  latin.setName(toBlock("iso-8859-1"));
  WBLOCK out;
  utf8.decode(writable(html), out);
  // Both marks on the e leave a NUL while the letter itself becomes 0xEA; the soft hyphen leaves
  // one, and the NUL of the source stays.
  EXPECT_EQ(out.view(), "\xEA\0\0<b\0r><b\0>"sv);
  latin.decode(writable(german), out);
  EXPECT_EQ(out.view(), "<b\0r>"sv);
}

TEST(Charset, GivesLookAlikes) {
  const struct {
    std::u32string_view characters;
    uint8_t byte;
  } cases[] = {
      {U"\u0091\u0092‘’‛′", '\''},
      {U"\u0093\u0094«»“”", '"'},
      {U"–—‐−", '-'},
      {U"‹", '<'},
      {U"›", '>'},
      {U"ˆ", '^'},
      {U"˜", '~'},
      {U"\u2028", ' '},
      {U"Āā", 0xC3},
      {U"Ć", 'C'},
      {U"ć", 'c'},
      {U"ı", 'i'},
      {U"Ł", 'L'},
      {U"Őő", 0xD5},
      {U"Ş", 0x8A},
      {U"ΑАＡ𝐀", 'A'},
      {U"αа", 'a'},
      {U"μ", 0xB5},
      {U"€", 0x80},
      {U"Œ", 0x8C},
      {U"™", 0x99},
      {U"\uFFFF", 0x7F},
      {U"é", 0xE9},
      {U"ƏƐẸ", 'E'},
      {U"Ꭺᗩꓮ", 'A'},
      {U"\u3164\u2800", ' '},
      {U"中Жش", 0x8F},
      {U"、←≠✓😀\uF0B7\uFFFD\U0010FFFF", '?'},  // symbols
      {U"\u034F\u200D\uFE0F\uFFFC\U000E0067", 0},
  };
  // UcToCp1252 has one byte for letters without a look-alike, so the Chinese, Cyrillic and Arabic
  // ones give 0x8F here, where toInternal gives three different markers.
  for (const auto& c : cases)
    for (const char32_t cp : c.characters) EXPECT_EQ(UcToCp1252(cp), c.byte) << std::hex << uint32_t{cp};
}

TEST(Charset, TakesNamelessTextWithSixEscapesAsIso2022) {
  const std::string pair = "\x1B$B0!\x1B(B";
  // One TCharset serves all three texts, because ISO-2022 found by its escapes leaves the family
  // csUnknown. A pair holds two escapes, so the first text has six and the second, which stays as
  // it is, five.
  TCharset cs;
  EXPECT_EQ(toInternal(cs, pair + pair + pair), "\x90\x90\x90");
  EXPECT_EQ(toInternal(cs, pair + pair + "\x1B$B0!"), pair + pair + "\x1B$B0!");
  // Six known escapes don't help when the text begins with an unknown one.
  EXPECT_EQ(toInternal(cs, "\x1Bz" + pair + pair + pair), "\x1Bz" + pair + pair + pair);
}

TEST(Charset, CountsAndReplacesMarkers) {
  TCharset cs = named("utf-8");
  // The Cyrillic A has a look-alike, the next letter has none; every marker counts twice.
  std::string text = toInternal(cs, "\xD0\x90\xD0\x96\xE4\xB8\xAD\xD8\xB4 1" + std::string(100, 'x'));
  // So far just the look-alike is in the Cyrillic zone; the marker of the next letter is added by
  // zoneUpdate.
  EXPECT_EQ(cs.zones[5], 1u);
  cs.zoneUpdate(writable(text));
  EXPECT_EQ(text, "A??? 1" + std::string(100, 'x'));
  // The 101 Latin letters are the A and the hundred x. Zone 5 has the look-alike and the marker;
  // zone 9 has the three replaced markers and 0x8F once more, whose own zone it is.
  EXPECT_THAT(cs.zones, testing::ElementsAre(0, 101, 1, 1, 0, 2, 0, 1, 0, 4));

  // Without a charset zoneUpdate does nothing, so the sum starts from 0 and twice 101 makes 202.
  TCharset sum;
  std::string marker = "\x8F";
  sum.zoneUpdate(writable(marker));
  EXPECT_EQ(marker, "\x8F");
  sum.addZoneCounts(cs);
  sum.addZoneCounts(cs);
  EXPECT_EQ(sum.zones[1], 202u);
}

// Half of the Armenian letters look Latin.
TEST(Charset, WordsOfOtherScriptsAreNoLatinOnesInDisguise) {
  const auto converted = [](std::string text) {
    TCharset cs = named("utf-8");
    text = toInternal(cs, text);
    cs.zoneUpdate(writable(text));
    return text + ' ' + std::to_string(cs.foreignInWords);
  };
  // Some of the eight letters look Latin, but the others turn the whole word into markers. No
  // Latin letter stands beside them, so none counts as foreign in a word.
  EXPECT_EQ(converted("\u0540\u0561\u0575\u0561\u057D\u057F\u0561\u0576 Ararat"), "???????? Ararat 0");
  EXPECT_EQ(converted("v\u0585te h\u0585\u057Dse"), "vote house 0");
  // The ASCII letters are not part of the Armenian word, which is this one letter, so they stay.
  // It has Latin letters beside it and counts once.
  EXPECT_EQ(converted("p\u0561ypal"), "p?ypal 1");
}

TEST(Charset, TellsProminentZones) {
  const auto prominent = [](const std::array<uint32_t, 10>& counts) {
    TCharset cs;
    std::copy(counts.begin(), counts.end(), cs.zones);
    std::string found;
    // Goes beyond the last zone, 9, to cover numbers that are none.
    for (uint32_t z = 0; z < 12; ++z)
      if (cs.checkZone(z)) found += std::to_string(z);
    return found;
  };
  EXPECT_EQ(prominent({}), "");
  // A hundred Latin letters set the limit at 51, so 51 fails and 52 passes; in zone 4 it is 11,
  // which 11 doesn't exceed. Latin fails with 2 * (51 + 52) against 100.
  EXPECT_EQ(prominent({1, 100, 0, 1, 11, 51, 51, 52, 0, 11}), "037");
  // The 99 of Greek don't count against Latin, which passes with 98 below 100. Zone 9 is judged by
  // `foreign`, which is 0 here, and not by its 12.
  EXPECT_EQ(prominent({0, 100, 2, 0, 12, 49, 99, 0, 0, 12}), "1246");
}

TEST(Charset, WritesOneCodePointBehindTheBuffer) {
  TCharset cs;
  BLOCK buf;
  TBLOCK out;
  buf.add(toBlock("ab"));
  ASSERT_TRUE(cs.decode(0x20AC, out, buf));
  EXPECT_EQ(out.view(), "\x80");
  EXPECT_EQ(out.ptr, buf.data() + 2);
  EXPECT_EQ(buf.length(), 2u);
  // The length is still 2, so this byte takes the place of the one before.
  cs.decode(0x416, out, buf);
  EXPECT_EQ(out.view(), "\x8F");
}

TEST(Charset, WritesUtf8) {
  EXPECT_EQ(toUtf8("windows-1252", "\x80\x81"), "\xE2\x82\xAC\xEF\xBF\xBF");
  EXPECT_EQ(toUtf8("utf-7", "a+IKw-"), "a\xE2\x82\xAC");
  EXPECT_EQ(toUtf8("us-ascii", "\xE9"), "\xE9");
  EXPECT_EQ(toUtf8("iso-2022-jp", "\x1B$(P!!"), "\xF0\xA0\x82\x89");
  uint8_t bytes[6];
  // Six bytes hold up to 31 bits; for a larger value nothing is written and the position stays.
  EXPECT_EQ(UcToUtf8(0x7FFFFFFF, bytes), bytes + 6);
  EXPECT_EQ(UcToUtf8(0x80000000, bytes), bytes);
}

// Every byte or byte pair of every charset against the C library's converter.
TEST(Charset, AgreesWithIconv) {
  for (const char* name :
       {"windows-1250", "windows-1251", "windows-1252", "windows-1253", "windows-1254", "windows-1255",
        "windows-1256", "windows-1257", "windows-1258", "iso-8859-1",   "iso-8859-2",   "iso-8859-3",
        "iso-8859-4",   "iso-8859-5",   "iso-8859-6",   "iso-8859-7",   "iso-8859-8",   "iso-8859-9",
        "iso-8859-10",  "iso-8859-11",  "iso-8859-13",  "iso-8859-14",  "iso-8859-15",  "iso-8859-16",
        "koi8-r",       "koi8-u",       "ibm866",       "big5",         "gb2312",       "euc-jp",
        "euc-kr"}) {
    const iconv_t converter = iconv_open("utf-16le", name);
    ASSERT_NE(converter, iconv_t(-1)) << name;
    const bool pairs = named(name).family == csDoubleByte;
    for (int code = pairs ? 0xA100 : 1; code <= (pairs ? 0xFFFF : 0xFF); ++code) {
      std::string text = pairs ? std::string{char(code >> 8), char(code)} : std::string{char(code)};
      uint16_t expected = 0;
      char *in = text.data(), *out = reinterpret_cast<char*>(&expected);
      // There is room for one UTF-16 unit. A pair that iconv reads as two characters, or as one
      // beyond U+FFFF, doesn't fit and so counts as undefined.
      size_t left = text.size(), room = sizeof expected;
      // Puts the converter back into its initial state, so that a code that failed has no effect
      // on the next.
      iconv(converter, nullptr, nullptr, nullptr, nullptr);
      // The second call, without input, writes out a letter that iconv may hold back while a
      // combining mark could still follow.
      const bool defined = iconv(converter, &in, &left, &out, &room) == 0 &&
                           iconv(converter, nullptr, nullptr, &out, &room) == 0;
      // An undefined byte is expected as 0xFFFF, which WcpToUc and its like return for it, and an
      // undefined pair as U+FFFD.
      if (!defined) expected = pairs ? 0xFFFD : 0xFFFF;
      if (expected >= 0xE000 && expected < 0xF900) continue;  // private use, where big5 has extensions
      uint32_t cp = 0;
      Utf8ToUc(toBlock(toUtf8(name, text)), cp);
      ASSERT_EQ(cp, expected) << name << ' ' << std::hex << code;
    }
    iconv_close(converter);
  }
}

}  // namespace
