/*
 * Checks the text decoders and encoders of the block types against literal inputs: base64,
 * quoted-printable, uuencode, and image sizes read out of base64. Small helpers turn string
 * literals into buffers and blocks, and several decode with the same memory as source and target.
 * Results are therefore read through the block whose length the call has set, not through the
 * string beneath it. Where a call is given limited room, marker bytes behind that room show
 * whether it wrote too far.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/block.h"
#include "core/tblock.h"

namespace {

BLOCK toBuffer(std::string_view s) {
  BLOCK b;
  b.add(toBlock(s));
  return b;
}

// Decodes `text` in place and returns it.
std::string unbase64(std::string text, bool raw) {
  WBLOCK out = writable(text);
  TBLOCK::BlockUnbase64(out, out, raw);
  return std::string(out.view());
}

// One '.' more than the room stands at the end and must survive the call. For a single leftover
// byte BlockBase64 also stores a pad character that its return value doesn't count, so the result
// is cut to n and "A" reads "QQ".
std::string base64(std::string_view src, uint32_t room, bool wrap = false, const char* alphabet = nullptr) {
  std::string out(room + 1, '.');
  const uint32_t n = TBLOCK::BlockBase64(toBlock(src), writable(out).first(room), wrap, alphabet, '=');
  EXPECT_EQ(out.back(), '.');
  return out.substr(0, n);
}

TEST(Base64, BufferMethods) {
  for (const auto& [plain, encoded] : std::vector<std::pair<std::string, std::string>>{
           {"", ""}, {"A", "QQ=="}, {"AB", "QUI="}, {"ABC", "QUJD"}, {"\xFF\xEF\xBE\x01", "/+++AQ=="}})
    EXPECT_EQ(toBuffer(plain).encode64().block().view(), encoded);

  using namespace std::string_literals;
  // A last group that is incomplete yields its leftover bits as one more byte: "QUI=" gives A, B
  // and a zero byte, and "Q", value 16, gives 16 << 2 = 0x40, '@'. The padded group inside
  // "QQ==QUI=" gives only its whole byte. '-' and '_' are passed over here.
  for (const auto& [text, bytes] : std::vector<std::pair<std::string, std::string>>{{"QUJD", "ABC"},
                                                                                    {"Q-U_J\r\nD", "ABC"},
                                                                                    {"QQ==", "A\0"s},
                                                                                    {"QUI=", "AB\0"s},
                                                                                    {"QQ==QUI=", "AAB\0"s},
                                                                                    {"Q", "@"},
                                                                                    {"-", ""}})
    EXPECT_EQ(toBuffer(text).decode64().block().view(), bytes) << text;
}

TEST(Base64, DecodesInPlace) {
  EXPECT_EQ(unbase64("QU\r\nJ\nD", true), "ABC");
  EXPECT_EQ(unbase64("QUJD*QUI=", true), "ABCAB");
  EXPECT_EQ(unbase64("SGVsbG8=\nV29ybGQ=\nIQ==Pz8/", true), "HelloWorld!???");
  EXPECT_EQ(unbase64("-_-_Q", true), "\xFB\xFF\xBF");
  EXPECT_EQ(unbase64("", true), "");
  std::string text = "Q-UJ_D";
  WBLOCK out = writable(text);
  // With the last argument false '-' and '_' are skipped as foreign bytes; by default they count
  // as digits, as in "-_-_Q" above.
  TBLOCK::BlockUnbase64(out, out, true, false);
  EXPECT_EQ(out.view(), "ABC");
  // Text around the base64 lines stays, as it is.
  EXPECT_EQ(unbase64("Hi, (you): there!\r\n\r\nQUJD\r\nQUI=\r\n*, (bye): now!\r\n", false),
            "Hi, (you): there!\r\nABCAB\r\n*, (bye): now!\r\n");
  EXPECT_EQ(unbase64("*, (no): base!\n?!\n", false), "*, (no): base!\n?!\n");
}

TEST(Base64, KeepsToTheRoom) {
  std::string src = "*, (a): b!\nQUJDREVG\n*, (c): d!";
  // Head, decoded bytes and tail take 11 + 6 + 11 = 28 bytes, so the loop covers room for all, for
  // some and for none of the surrounding text. It starts at 1 because an output length of 0 makes
  // BlockUnbase64 take the source's length as its room.
  for (uint32_t room = 1; room < 40; ++room) {
    std::string buffer(40, '.');
    WBLOCK out = writable(buffer).first(room);
    TBLOCK::BlockUnbase64(toBlock(src), out, false);
    EXPECT_LE(out.len, room);
    EXPECT_EQ(buffer.substr(room), std::string(40 - room, '.'));
  }
  WBLOCK out = writable(src);
  TBLOCK::BlockUnbase64({5, nullptr}, out, false);
  EXPECT_EQ(out.len, 0u);

  uint8_t bytes[5] = {0, 0, 0, 0, '.'};
  EXPECT_TRUE(TBLOCK::BlockUnbase64Bytes(toBlock("QUJDREVG"), bytes, 4));
  EXPECT_EQ(std::string(bytes, bytes + 5), "ABCD.");
  // Three characters hold only two whole bytes, and fewer bytes than asked for is a failure.
  EXPECT_FALSE(TBLOCK::BlockUnbase64Bytes(toBlock("QUJ"), bytes, 3));
  EXPECT_TRUE(TBLOCK::BlockUnbase64Bytes(toBlock("QUJD"), bytes, 0));
  EXPECT_FALSE(TBLOCK::BlockUnbase64Bytes({}, bytes, 0));
}

TEST(Base64, Encode) {
  EXPECT_EQ(base64("A", 4), "QQ");
  EXPECT_EQ(base64("AB", 4), "QUI");
  EXPECT_EQ(base64("A", 3), "");
  EXPECT_EQ(base64("", 8), "");
  std::string reversed(TBLOCK::szBase64CodeTable);
  // The reversed table turns value v into 63 - v: 'Q' is 16, so 'v', which is 47, takes its place.
  reversed = {reversed.rbegin(), reversed.rend()};
  EXPECT_EQ(base64("ABC", 4, false, reversed.c_str()), "vr28");
  EXPECT_EQ(base64("ABC", 4, false, "short"), "QUJD");

  // Line ends need room too.
  const std::string line(57, 'A'), encoded = base64(line, 76);
  ASSERT_EQ(encoded.size(), 76u);
  // 57 bytes make 19 groups, a full line of 76 characters, whose CR LF is written even if nothing
  // follows. That needs 78 bytes; with 77 nothing is encoded at all.
  EXPECT_EQ(base64(line, 77, true), "");
  EXPECT_EQ(base64(line, 78, true), encoded + "\r\n");
  EXPECT_EQ(base64(line + "A", 82, true), encoded + "\r\nQQ");
}

TEST(Base64, Check) {
  const std::string sixty(50, 'A');
  const struct {
    std::string text;
    bool plain;
    // What trimming leaves: nullptr if the block stays as it was, "" if no line passes, in which
    // case the call returns false. Lines of 60 characters may hold 6 foreign bytes; a seventh
    // fails, but seven equal ones in a row count once.
    const char* trimmed;
  } cases[] = {
      {"QUJD\r\nQUI=\r\n", true, nullptr},
      {"*, (a): b!\r\n\r\nQUJD\r\nQUI=\r\n*, (c): d!\r\n", false, "\r\nQUJD\r\nQUI="},
      {"QUJD\n*, (c): d!", false, "QUJD"},
      {"just some words without marks", true, nullptr},
      {" \r\n\r\n", true, nullptr},
      {"*, (c): d!\n", false, ""},
      {"", false, ""},
      {sixty + "!,(;:.AAAA", true, nullptr},
      {sixty + "!,(;:.*AAA", false, ""},
      {sixty + "!!!!!!!AAA", true, nullptr},
  };
  for (const auto& c : cases) {
    TBLOCK b = toBlock(c.text);
    EXPECT_EQ(TBLOCK::CheckBlockBase64(b, false), c.plain) << c.text;
    EXPECT_EQ(b.view(), c.text);
    EXPECT_EQ(TBLOCK::CheckBlockBase64(b, true), !(c.trimmed && !*c.trimmed)) << c.text;
    EXPECT_EQ(b.view(), c.trimmed ? c.trimmed : c.text);
  }
}

// An '=' stays as it is unless two hex digits follow, or a line end with more text behind it.
TEST(QuotedPrintable, InPlace) {
  const struct {
    const char *text, *decoded;
  } cases[] = {{"a=3Db=\r\nc", "a=bc"}, {"=4", "=4"},    {"a=\n", "a=\n"},
               {"a=\nb", "ab"},         {"=\n\rx", "x"}, {"=ZZ=e9", "=ZZ\xE9"},
               {"==41=", "=A="},        {"", ""},        {"=\xC1\xC2", "=\xC1\xC2"}};
  for (const auto& c : cases) {
    std::string text = c.text;
    WBLOCK b = writable(text);
    TBLOCK::DecodeQuotedPrintable(b);
    EXPECT_EQ(b.view(), c.decoded) << c.text;
  }
}

// A line's first character less 32 is its byte count: '#' gives 3, 'M' 45. Missing characters are
// read as blanks, which decode to zero bits, so an 'M' line with 20 characters gives 15 bytes and
// 30 zeros. Lines from 'a' up are skipped, and the "end" line may be absent.
TEST(Uuencode, Decode) {
  const struct {
    const char* text;
    std::string file;
  } cases[] = {
      {"text\n\nbegin 644 a.txt\r\n#0V%T\r\n`\r\nend\r\nmore\r\n", "Cat"},
      {">begin 644 a\n$0V%T<P\n\"0V$\nXend\n#0V%T\n", "CatsCa"},
      {"begin 644 a\n#0V%T", "Cat"},
      {"begin 644 a\nM0V%T0V%T0V%T0V%T0V%T\n", "CatCatCatCatCat" + std::string(30, '\0')},
      {"begin 644 a\nzzz\nend", ""},
  };
  for (const auto& c : cases) {
    BLOCK out;
    EXPECT_TRUE(toBuffer(c.text).uudecode(out));
    EXPECT_EQ(out.block().view(), c.file) << c.text;
  }
  BLOCK out;
  EXPECT_FALSE(toBuffer("no file\n").uudecode(out));
  EXPECT_FALSE(BLOCK().uudecode(out));
}

TEST(Uuencode, InPlaceStaysInside) {
  // Each bare 'M' line stands for 45 zero bytes, yet only the block's own 20 may be written; the
  // '|' behind it must stay.
  std::string text = "begin 644 a\nM\nM\nend\n|";
  WBLOCK b = writable(text).first(20);
  TBLOCK::DecodeUU(b);
  EXPECT_EQ(text, std::string(20, '\0') + "|");
  EXPECT_EQ(b.len, 20u);

  text = "plain";
  b = writable(text);
  TBLOCK::DecodeUU(b);
  EXPECT_EQ(b.view(), "plain");
}

// A JPEG's first bytes with its frame header (640 x 480) `before` bytes in, as base64 with line ends.
std::string jpeg(size_t before, char marker, char length) {
  const char frame[] = {'\xFF', marker, 0, length, 8, 1, '\xE0', 2, '\x80'};
  const std::string file =
      std::string(before, '\x01') + std::string(frame, sizeof frame) + std::string(60, 'x');
  std::string text(toBuffer(file).encode64().block().view());
  // Steps of 12 are ten characters and the CR LF just inserted, so line ends also fall inside the
  // frame header's text.
  for (size_t i = 10; i < text.size(); i += 12) text.insert(i, "\r\n");
  return text;
}

TEST(ImageSize, Jpeg) {
  // The three offsets put the 0xFF byte at each place of a base64 group, since each place has its
  // own patterns and its own skip.
  for (const size_t before : {30, 31, 32})
    for (const char marker : {'\xC0', '\xC2'})
      for (const char length : {17, 11}) {
        uint32_t width = 0, height = 0;
        EXPECT_TRUE(TBLOCK::Base64JpegSize(toBlock(jpeg(before, marker, length)), width, height));
        EXPECT_EQ(width, 640u);
        EXPECT_EQ(height, 480u);
      }
  uint32_t width, height;
  EXPECT_FALSE(TBLOCK::Base64JpegSize(toBlock(jpeg(30, '\xC4', 17)), width, height));
  // 3500 bytes become over 4600 characters, which puts the header behind the 4096 that are
  // searched.
  EXPECT_FALSE(TBLOCK::Base64JpegSize(toBlock(jpeg(3500, '\xC0', 17)), width, height));
  // Holds a complete header, but fewer than 32 characters follow the slash.
  EXPECT_FALSE(TBLOCK::Base64JpegSize(toBlock("/8AAEQgB4AKA"), width, height));
}

TEST(ImageSize, Png) {
  // The length is given because the literal contains NULs. Only the low two bytes of each size are
  // read: 2, 3 give 515 and 1, 4 give 260.
  const std::string file("\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\1\2\3\0\0\1\4\x08\6", 26);
  const std::string text(toBuffer(file).encode64().block().view());
  uint32_t width = 0, height = 0;
  EXPECT_TRUE(TBLOCK::Base64PngSize(toBlock(text), width, height));
  EXPECT_EQ(width, 515u);
  EXPECT_EQ(height, 260u);
  EXPECT_FALSE(TBLOCK::Base64PngSize(toBlock(text).first(31), width, height));
}

}  // namespace
