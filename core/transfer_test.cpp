/*
 * Checks the way from encoded bytes to readable text: first the transfer encoding alone, then
 * together with the charset, at last whole header values with encoded words. Decoding often writes
 * over its source, so the tests keep their texts in strings that may be changed and fill them anew
 * before the next use. The header functions leave the source alone and return a view of either it
 * or the output block.
 */
#include "core/transfer.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// A name fits by its single letter or by how it begins, so "base64;" is known and "qp" is not. An
// empty name succeeds and an unknown one fails, yet both leave the text as it was. Base64 skips
// the "=" in front, and the six digits 41QUJD give four bytes.
TEST(DecodeEncoding, Names) {
  const struct {
    const char *name, *decoded;
    bool known;
  } cases[] = {{"Quoted-Printable", "AQUJD=", true},
               {"q", "AQUJD=", true},
               {"base64;", "\xE3T\x14$", true},
               {"B", "\xE3T\x14$", true},
               {"", "=41QUJD=", true},
               {"qp", "=41QUJD=", false},
               {"8bit", "=41QUJD=", false}};
  for (const auto& c : cases) {
    std::string text = "=41QUJD=";
    WBLOCK out = writable(text);
    EXPECT_EQ(DecodeEncoding(out, out, toBlock(c.name), true), c.known) << c.name;
    EXPECT_EQ(out.view(), c.decoded) << c.name;
  }
}

// An escape that is cut short or has no hex digits stays as text. Blanks between "=" and the line
// end go with the soft break, but "= d" has no line end behind it and stays. NUL bytes in the
// source are dropped, while a NUL written as =00 is kept.
TEST(DecodeEncoding, QuotedPrintable) {
  struct {
    std::string text, decoded;
  } cases[] = {{"=41=4", "A=4"},
               {"a=\r\nb=\nc", "abc"},
               {"a= \t\r\nb= \nc= d", "abc= d"},
               {"=ZZ_", "=ZZ_"},
               {{"a\0=00\0b\0", 8}, {"a\0b", 3}}};
  for (auto& c : cases) {
    std::string buffer(c.text.size(), '.');
    WBLOCK out = writable(buffer);
    EXPECT_TRUE(DecodeEncoding(writable(c.text), out, toBlock("quoted-printable"), false));
    EXPECT_EQ(out.view(), c.decoded);
  }
}

TEST(DecodeEncoding, Base64SkipsLeadingLineEnds) {
  std::string text = "\r\n\r\nQUJD";
  WBLOCK out = writable(text);
  EXPECT_TRUE(DecodeEncoding(out, out, toBlock("base64"), false));
  EXPECT_EQ(out.view(), "ABC");
  text = "\r\n\r\n";
  // The view is taken anew, since the first decoding cut out to three bytes and text has new
  // contents.
  out = writable(text);
  EXPECT_TRUE(DecodeEncoding(out, out, toBlock("base64"), false));
  EXPECT_TRUE(out.empty());
}

TEST(DecodeCharset, ConvertsWhatItDecoded) {
  std::string text = "caf=C3=A9";
  TCharset cs;
  cs.setName(toBlock("utf-8"));
  // This needs no buffer, because with a charset object the conversion sets out itself.
  WBLOCK out;
  EXPECT_TRUE(DecodeCharset(writable(text), out, &cs, toBlock("q"), false));
  EXPECT_EQ(out.view(), "caf\xE9");

  // Without a charset the bytes go to out's buffer.
  text = "caf=C3=A9";
  std::string buffer(text.size(), '.');
  out = writable(buffer);
  EXPECT_TRUE(DecodeCharset(writable(text), out, nullptr, toBlock("q"), false));
  EXPECT_EQ(buffer.substr(0, out.len), "caf\xC3\xA9");
  // Without a charset object the result tells whether the encoding was known; with one it is the
  // result of the conversion.
  EXPECT_FALSE(DecodeCharset(writable(text), out, nullptr, toBlock("7bit"), false));
}

// Blanks between two words vanish, but not behind an empty first word, as nothing has been put out
// by then. Words in UTF-8 are converted together, so C3 and A9 from two words give one character.
// Words in UTF-7 are converted one by one; otherwise "abcd" would be read as more base64 of the
// word before.
TEST(DecodeInlineCharset, Words) {
  const struct {
    const char *text, *decoded, *charset;
  } cases[] = {
      {"=?iso-8859-1?q?caf=E9?=", "caf\xE9", "iso-8859-1"},
      {"Re: =?utf-8?B?w6k=?= \r\n\t=?us-ascii?Q?a_b?= x =?utf-8?q?c?= ",
       "Re: \xE9"
       "a_b x c ",
       "utf-8"},
      {"=?utf-8?Q?a=00b?=", "ab", "utf-8"},
      // Mailers split characters, too.
      {"=?utf-8?Q?caf=C3?= =?UTF-8?B?qQ==?=", "caf\xE9", "utf-8"},
      {"=?utf-8?Q?=C3?= =?koi8-r?Q?=A9?=", "\xC3?", "koi8-r"},
      {"=?utf-7?Q?+AOk?= =?utf-7?Q?abcd?=",
       "\xE9"
       "abcd",
       "utf-7"},
      {"=?utf-8?Q?"
       "?= =?utf-8?Q?a?=",
       " a", "utf-8"},
      // What is malformed stays, and all behind it.
      {"=?utf-8?q?a?= =?utf-8?qq?b?= =?utf-8?q?c?=", "a =?utf-8?qq?b?= =?utf-8?q?c?=", "utf-8"},
      {"=?utf-8?q?a?= =?utf-8?q?b", "a =?utf-8?q?b", "utf-8"},
      {"=??q?a?=", nullptr, ""},
      {"=?utf-8?x?a?=", nullptr, ""},
      {"=?utf-8?q", nullptr, ""},
      {"plain", nullptr, ""},
      {"", nullptr, ""},
  };
  for (const auto& c : cases) {
    const std::string text = c.text;
    TCharset cs;
    // The old charset and the "x" in out must be gone afterwards, even when the text holds no
    // word.
    cs.setName(toBlock("koi8-r"));
    BLOCK out;
    out.add('x');
    const TBLOCK decoded = DecodeInlineCharset(toBlock(text), cs, out);
    EXPECT_EQ(text, c.text);
    EXPECT_EQ(decoded.view(), c.decoded ? c.decoded : c.text) << c.text;
    // A value without encoded words comes back as a view of the source itself, not as a copy.
    EXPECT_EQ(decoded.ptr == toBlock(text).ptr, !c.decoded);
    EXPECT_EQ(out.length(), c.decoded ? decoded.len : 0);
    EXPECT_EQ(cs.name.view(), c.charset);
  }
}

TEST(DecodeHeaderText, ReadsUnderscoresAsBlanks) {
  TCharset cs;
  BLOCK out;
  // Underscores become blanks before the escapes are decoded, so the one written as =5F survives.
  // Those in the B word and outside the words stay too.
  EXPECT_EQ(DecodeHeaderText(toBlock("a_b =?utf-8?Q?c_d=5Fe?= =?utf-8?B?X18=?= _"), cs, out).view(),
            "a_b c d_e__ _");
  // What is malformed hides no words behind it.
  EXPECT_EQ(
      DecodeHeaderText(toBlock("=?? =?x =?utf-8?Q?a?= =?utf-8?qq?b?= =?utf-8?B?Yw==?= =?"), cs, out).view(),
      "=?? =?x a =?utf-8?qq?b?= c =?");
  // People see Unicode without any encoding, too.
  for (const auto& [text, decoded] :
       {std::pair("Fe\u0301licitations\u200B \u201Cx\u201D", "F\xE9licitations \"x\""),
        {"\u00E9 =?koi8-r?Q?=C1?= \u00E9", "\xE9 a \xE9"},
        {"caf\xE9", "caf\xE9"}})
    EXPECT_EQ(DecodeHeaderText(toBlock(text), cs, out).view(), decoded) << text;
}

// A name with a comma, or with an odd number of quotes, gets quotes around it, and those inside
// turn into apostrophes: 5" becomes "5'". Words side by side count as one name even if their
// charsets differ. Where quotes already enclose the word, only the inner ones change. A single
// word that makes up the whole value is left as it is, since it holds the address too. In plain
// text, characters that would turn into a comma or quote become apostrophes.
TEST(DecodeAddressText, KeepsNamesApartFromAddresses) {
  const struct {
    const char *text, *decoded;
  } cases[] = {
      {"=?utf-8?Q?Joe_M?= <a@b.c>, d@e.f", "Joe M <a@b.c>, d@e.f"},
      {"=?utf-8?Q?M=2C?= =?utf-8?Q?_Joe?= <a@b.c>, =?utf-8?Q?5=22?= <d@e.f>",
       "\"M, Joe\" <a@b.c>, \"5'\" <d@e.f>"},
      {"=?koi8-r?Q?M,?= =?utf-8?Q?_Joe?= <a@b.c>", "\"M, Joe\" <a@b.c>"},
      {"=?utf-8?Q?=22M=2C_Joe=22?= <a@b.c>", "\"M, Joe\" <a@b.c>"},
      {"\"=?utf-8?Q?M=2C_=22Joe?=\" <a@b.c>", "\"M, 'Joe\" <a@b.c>"},
      {"=?utf-8?Q?M=2C_Joe_<a=40b.c>?=", "M, Joe <a@b.c>"},
      {"Jos\u00E9\uFF0C \u201CJo <a@b.c>, =?utf-8?Q?M=2C?= <d@e.f>", "Jos\xE9' 'Jo <a@b.c>, \"M,\" <d@e.f>"},
  };
  for (const auto& c : cases) {
    TCharset cs;
    BLOCK out;
    EXPECT_EQ(DecodeAddressText(toBlock(c.text), cs, out).view(), c.decoded) << c.text;
  }
}

}  // namespace
