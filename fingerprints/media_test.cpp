/*
 * Feeds handmade headers of JPEG, PNG, GIF and MP3 files to the functions that describe them, and
 * compares the whole line that each writes. Helpers assemble the bytes: big and le give numbers in
 * either byte order, segment adds marker and length, and exif builds a directory of texts. Broken
 * and shortened inputs pin down where a description stops and how it says so. Exif inputs that
 * repeat a long text have to use up a purse.
 */
#include "fingerprints/media.h"

#include <gtest/gtest.h>

#include "core/purse.h"
#include "toolkit/testzip.h"

using namespace std::string_literals;

namespace {

std::string jpeg(const std::string& file, bool cut = false) {
  STR shape;
  describeJpeg(toBlock(file), cut, shape);
  return shape;
}

std::string png(const std::string& file, bool cut = false) {
  STR shape;
  describePng(toBlock(file), cut, shape);
  return shape;
}

std::string big(uint64_t value, size_t bytes) {
  const std::string little = le(value, bytes);
  return {little.rbegin(), little.rend()};
}

// The length counts its own two bytes but not the marker, so 12 bytes of data give 14.
std::string segment(uint8_t marker, const std::string& data) {
  return "\xFF" + big(marker, 1) + big(data.size() + 2, 2) + data;
}

const std::string kStart = "\xFF\xD8", kEnd = "\xFF\xD9";

TEST(JpegShapeTest, Segments) {
  // Behind RST3 the letters m and o are read as a length, 0x6D6F = 28015, which passes the end and
  // takes EOI with it. The single 0xFF behind JPG0 fills up before the next marker and turns its
  // length of 2 into 3.
  const struct {
    std::string segments;
    const char* shape;
  } cases[] = {
      {segment(0xEE, std::string(12, 'a')), "APP14:14/EOI/"},
      {segment(0xC0, "\x08\x01\xE0\x02\x80\x03" + std::string(9, 'c')), "SOF0:8bits,480x640,YCbCr:17/EOI/"},
      {segment(0xC2, "\x08\x01\xE0\x02\x80\x02" + std::string(6, 'c')), "SOF2:8bits,480x640,2:14/EOI/"},
      {segment(0xE0, "JFIF\0\1\2\1\0\x48\0\x48\0\0"s), "JFIF::1.2::density:1(72,72),thumbnail(0,0):16/EOI/"},
      {segment(0xDD, "\xFF\xFE"), "DRI:-2,4/EOI/"},
      // Behind a scan lies the picture, in which 0xFF is followed by 0.
      {segment(0xDA, "scan") + "data\xFF\0data\xFF\xD3more"s, "SOS:16/RST3:28015/"},
      {segment(0xCC, "") + segment(0xFE, "text") + segment(0xF0, "") + "\xFF", "UNKN:2/COM:6/JPG0:3/EOI/"},
      {"no marker", "ERR:11"},
      {"\xFF\xC4\xFF"s, "DHT:65535/"},
  };
  for (const auto& c : cases) EXPECT_EQ(jpeg(kStart + c.segments + kEnd), "JPEG::SOI/"s + c.shape);

  EXPECT_EQ(jpeg("text"), "JPEG::ERR:4");
  EXPECT_EQ(jpeg("\xFF"), "JPEG::ERR:1");
  // Three bytes have no room for a length, so it stays -1. The five bytes of the SOF0 case below
  // declare 17, but a frame needs ten to be described.
  EXPECT_EQ(jpeg(kStart + "\xFF\xC4\0"s), "JPEG::SOI/DHT:sizeerror(-1)");
  EXPECT_EQ(jpeg(kStart + "\xFF\xC4\0"s, true), "JPEG::SOI/DHT:");
  EXPECT_EQ(jpeg(kStart + "\xFF\xC0\0\x11\x08"s), "JPEG::SOI/SOF0:sizeerror(17)");
}

// A directory of texts behind their list.
std::string exif(bool little, const std::vector<std::pair<uint16_t, std::string>>& texts) {
  const auto number = [=](uint64_t value, size_t bytes) {
    return little ? le(value, bytes) : big(value, bytes);
  };
  std::string list = number(texts.size(), 2), data;
  // Texts begin behind 8 bytes of header, 2 of count and 12 for each entry: at 46 with three
  // texts.
  const size_t first = 8 + 2 + 12 * texts.size();
  for (const auto& [tag, text] : texts) {
    list += number(tag, 2) + number(2, 2) + number(text.size() + 1, 4) + number(first + data.size(), 4);
    data += text + '\0';
  }
  return "Exif\0\0"s + (little ? "II*\0"s : "MM\0*"s) + number(8, 4) + list + data + std::string(256, ' ');
}

TEST(JpegShapeTest, Exif) {
  const auto shape = [](const std::string& data) {
    const std::string found = jpeg(kStart + segment(0xE1, data) + kEnd);
    return found.substr(std::string("JPEG::SOI/").size());
  };
  // 0x0112 isn't among the known tags and leaves no trace. The length is 6 + 8 + 38 bytes up to
  // the texts, 13 of texts, 256 spaces and 2 for itself: 323.
  EXPECT_EQ(shape(exif(true, {{0x010F, "Maker"}, {0x0112, "no"}, {0x0110, "M 1"}})),
            "EXIF::II::Manufacturer:Maker,Model:M 1,323/EOI/");
  EXPECT_EQ(shape(exif(false, {{0x0131, "Editor"}, {0x0132, "2002"}})),
            "EXIF::MM::Software:Editor,DT:2002,310/EOI/");
  EXPECT_EQ(shape("Exif\0\0short"s), "13/EOI/");
  EXPECT_EQ(shape("Exif\0\0"s + std::string(300, 'x')), "EXIF::Bad-Exif308/EOI/");
  std::string broken = exif(true, {});
  // At 10, behind the six bytes of the name and four of the byte order, stands the offset of the
  // directory.
  EXPECT_EQ(shape(broken.replace(10, 4, "\xFF\xFF\xFF\xFF")), "EXIF::II::sizeerror(274)");

  // Directories that name one long text again and again, and segments that share their directory.
  std::string repeated = "Exif\0\0II*\0\x08\0\0\0"s + le(4000, 2);
  for (int i = 0; i < 4000; ++i) repeated += le(0x010F, 2) + le(2, 2) + le(40000, 4) + le(10, 4);
  // One text costs 16 * 40000 = 640000 of the 1048576, so a second doesn't fit.
  EXPECT_FALSE(Purse(1 << 20).spendOn([&] { shape(repeated); }));
  std::string shared;
  // Each segment takes 18 bytes and its offsets count from its tenth, so an offset that shrinks by
  // 18 each time leads all of them to the one directory behind the last.
  for (int i = 0; i < 3000; ++i) shared += segment(0xE1, "Exif\0\0II*\0"s + le(18 * (3000 - i) - 10, 4));
  EXPECT_FALSE(Purse(1 << 20).spendOn([&] { jpeg(kStart + shared + repeated.substr(14)); }));
}

TEST(PngShapeTest, Chunks) {
  const auto chunk = [](const std::string& type, const std::string& data) {
    // The length counts only the data, neither type nor sum. The sum is no real one, so the shapes
    // mustn't depend on it.
    return big(data.size(), 4) + type + data + "sums";
  };
  const std::string start =
      "\x89PNG\r\n\x1A\n" + chunk("IHDR", big(588, 4) + big(242, 4) + "\x08\x02\0\0\1"s);
  const std::string shape = "PNG::IHDR:588x242,8bit,color:2,compression:0,filter:0,interlace:1/";
  const struct {
    std::string chunks, shape;
  } cases[] = {
      {chunk("sRGB", "\1") + chunk("gAMA", big(45455, 4)) + chunk("IDAT", "data!") + chunk("IEND", ""),
       "sRGB:1/gAMA:45455/IDAT:(5)/IEND/"},
      {chunk("IEND", "") + chunk("tEXt", ""), "IEND/tEXt:(0)/"},
      {chunk("IEND", "x"), "IENDsizeerror(1)"},
      {chunk("ID4T", "x"), "UNKN:(1)"},
      {big(100, 4) + "IDATdata", "IDAT:sizeerror(100)"},
      {chunk("IHDR", "short"), "IHDR:sizeerror(5)"},
  };
  for (const auto& c : cases) EXPECT_EQ(png(start + c.chunks), shape + c.shape);
  EXPECT_EQ(png(start + big(100, 4) + "IDATdata", true), shape + "IDAT:");
  EXPECT_EQ(png(std::string(44, 'x')), "PNG::");
}

TEST(GifShapeTest, Screen) {
  STR shape;
  // 0xF7 sets the color bit, 7 for the resolution and 7 for 256 colors, but not the sort bit,
  // which is all that 0x08 sets below.
  describeGif(toBlock("GIF89a\x64\0\x32\0\xF7\0\0"s), shape);
  EXPECT_EQ(shape, "GIF::89a,100x50/color(1):256,res(7),background(0),ratio(0)");
  describeGif(toBlock("GIF87a\x01\x01\x02\0\x08\xFF\x31"s), shape);
  EXPECT_EQ(shape, "GIF::87a,257x2/color(0):2,sort,res(0),background(255),ratio(49)");
  // Twelve bytes, one short of a whole screen header.
  describeGif(toBlock("GIF89a\x64\0\x32\0\xF7\0"s), shape);
  EXPECT_EQ(shape, "GIF::");
}

TEST(Mp3ShapeTest, FirstFrame) {
  const auto mp3 = [](const std::string& file) {
    // Text from before shows that describeMp3 replaces it, even when it finds nothing.
    STR shape = "old";
    describeMp3(toBlock(file), shape);
    return std::string(shape);
  };
  const std::string frame = "\xFF\xFB\x90\x44", rest(128, ' ');
  const std::string shape = "MPEG1.0!Layer3!128!44100!JS Stereo!None!Original!NonCopyright";
  EXPECT_EQ(mp3(frame), shape);
  EXPECT_EQ(mp3("ID3 \xFF\x10 tags" + frame + rest), shape);
  // The frame has 123 bytes behind it instead of 128, and nothing is told.
  EXPECT_EQ(mp3("ID3" + frame + rest.substr(5)), "");
  EXPECT_EQ(mp3("\xFF\xFB\x90"), "");
  EXPECT_EQ(mp3("\xFF\xF2\x5C\xCB"), "MPEG2.0!Layer3!64 (40)!0!Mono!CCIT J.17!NonOriginal!Copyright");
  EXPECT_EQ(mp3("\xFF\xE8\xF1\x81"), "Reserved!Reserved!!0!DC Stereo!50/15 ms!NonOriginal!NonCopyright");
}

}  // namespace
