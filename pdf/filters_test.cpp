/*
 * Checks the decoders through filter_decode one case at a time, then their payments, then a whole
 * document with its flags and counters. The last test scans first, since decode_object goes by
 * what is stored about each stream.
 */
#include "pdf/filters.h"

#include <gtest/gtest.h>

#include "pdf/steps.h"
#include "pdf/testing.h"

namespace {

using Results = FlagSet<DecodeResult>;
constexpr Results decoded = DecodeResult::decoded;
constexpr Results decodedBadly = decoded | DecodeResult::malformed;

TEST(PdfFilters, Decode) {
  // Some cases show what is dropped: in "87cUR~>\n" the line break after the end mark fails a
  // group that was complete, and in "z!~>" the lone '!' gives no byte after the four zeros.
  // "uuuuu" stands for 4437053124, which wraps to 142085828, or 0x08780EC4.
  const struct {
    const char* filter;
    std::string data;
    Results result;
    std::string out;
  } cases[] = {
      {"FlateDecode", deflated("hello"), decoded, "hello"},
      {"FlateDecode", "hello", DecodeResult::malformed, ""},
      {"ASCIIHexDecode", "41 4", decoded, "A@"},
      {"ASCIIHexDecode", "4142 4>", decodedBadly, "AB"},
      {"ASCIIHexDecode", ">", DecodeResult::empty, ""},
      {"ASCII85Decode", "87cUR D]j7~>", decoded, "Hello w"},
      {"ASCII85Decode", "z!~>", decoded, std::string(4, '\0')},
      {"ASCII85Decode", "87cUR~>\n", DecodeResult::malformed, ""},
      {"ASCII85Decode", "8z~>", DecodeResult::malformed, ""},
      {"ASCII85Decode", "87cUR", decodedBadly, "Hell"},
      {"ASCII85Decode", "uuuuu~>", decoded, std::string("\x08\x78\x0E\xC4", 4)},  // more than 32 bits
      {"RunLengthDecode", std::string("\x02") + "abc\xFFz\x80x", decoded, "abczz"},
      {"RunLengthDecode", std::string("\x02") + "abc\x80", decodedBadly, "abc"},
      {"RunLengthDecode", std::string("\x01") + "ab\x05" + "c", decodedBadly, "ab"},
      {"LZWDecode", "x", DecodeResult::unsupported, ""},
      {"Crypt", "x", DecodeResult::unsupported, ""},
  };
  for (const auto& c : cases) {
    std::string out;
    EXPECT_EQ(filter_decode(*pdf_filter(c.filter), c.data, {}, out), c.result) << c.filter << " " << c.data;
    EXPECT_EQ(out, c.out) << c.filter << " " << c.data;
  }
}

TEST(PdfFilters, PayForWhatTheyWrite) {
  // The hex digits cost 20000 at once. For the zeros only 4 * 152 = 608 is paid ahead and for the
  // runs 4 * 40 = 160, so there the payments for each z and each run of 128 have to use up the
  // 2000.
  const std::pair<const char*, std::string> cases[] = {{"ASCIIHexDecode", std::string(5000, '4')},
                                                       {"ASCII85Decode", std::string(150, 'z') + "~>"},
                                                       {"RunLengthDecode", copies("\x81x", 20)}};
  for (const auto& [filter, data] : cases) {
    Purse purse(2000);
    std::string out;
    EXPECT_FALSE(purse.spendOn([&] { filter_decode(*pdf_filter(filter), data, {}, out); })) << filter;
  }
}

TEST(PdfFilters, StreamsAreDecodedOnceAndCounted) {
  const std::string data = deflated("0 1 2");
  // The second and third end as unsupported, for LZW and for the parameters; the fourth is a
  // skipped image, the fifth counts as encrypted, the sixth as malicious, and the seventh names no
  // filter.
  pdf_document_s document = documentOf(
      streamObject(1, "/Filter[/FlateDecode/AHx]", data) + streamObject(2, "/Filter/LZW", "data") +
      streamObject(3, "/Filter/FlateDecode/DecodeParms<</Columns 4>>", data) +
      streamObject(4, "/Subtype/Image/Filter/DCTDecode", "data") + streamObject(5, "/Filter/Crypt", "data") +
      streamObject(6, "/Filter/Fl", deflated(std::string(100000, 'x'))) + streamObject(7, "/A 1", "data"));
  scan_objects(document);
  decode_all_objects(document);
  // Inflating gives "0 1 2": the first two digits pair up as 0x01, and the last one alone gives
  // 0x20.
  EXPECT_EQ(document.objects[0].data(), std::string("\x01\x20"));
  EXPECT_TRUE(document.objects[0].stream->raw.empty());
  EXPECT_EQ(document.objects[0].stream->rawSize, data.size());
  EXPECT_EQ(document.objects[6].data(), "data");
  // Data that was not decoded has a null pointer, not just no length.
  for (size_t i = 1; i < 6; ++i) EXPECT_EQ(document.objects[i].data().data(), nullptr) << i;
  EXPECT_TRUE(document.objects[5].stream->flags.has(PdfStreamFlag::malicious));

  EXPECT_EQ(document.encodedStreams, 6u);
  EXPECT_EQ(document.decodedStreams, 1u);
  EXPECT_EQ(document.unsupportedFilters, 2u);
  EXPECT_EQ(document.skippedDecodings, 1u);
  EXPECT_EQ(document.encryptedStreams, 1u);
  EXPECT_EQ(document.maliciousDecodedData, 1u);
  EXPECT_EQ(document.filterStatistics.sequences.begin()->second.success, 1u);

  decode_all_objects(document);  // only what was left aside is looked at again
  EXPECT_EQ(document.decodedStreams, 1u);
  // The skipped image got no flag, so it is counted once more.
  EXPECT_EQ(document.skippedDecodings, 2u);
}

}  // namespace
