/*
 * Checks how packed streams are turned back into text. decode_lzw and undo_predictor are called
 * directly on small byte strings. The choice of a stream's end, its filters and whether it is
 * unpacked at all are checked through whole documents, built as text and analysed, by looking at
 * the data of their objects or at the links found.
 */
#include "pdf/unpack.h"

#include <gmock/gmock.h>

#include "pdf/testing.h"

namespace {

using testing::ElementsAre;

// Packed without any gain: codes keep nine bits when the table is cleared often enough.
std::string lzw(const std::string& text) {
  std::string out;
  uint32_t bits = 0, count = 0;
  const auto add = [&](uint32_t code) {
    bits = bits << 9 | code;
    for (count += 9; count >= 8; count -= 8) out += static_cast<char>(bits >> (count - 8));
  };
  for (size_t i = 0; i < text.size(); ++i) {
    // The decoder adds an entry for each code but the first after a clear. 200 characters bring it
    // from 258 to 457, still below the 512 at which codes get wider.
    if (i % 200 == 0) add(256);
    add(static_cast<uint8_t>(text[i]));
  }
  add(257);
  // Fills the last byte with zeros. When no bits are left over this adds a whole zero byte, which
  // does no harm behind the end code.
  return out + static_cast<char>(bits << (8 - count));
}

TEST(PdfUnpack, LzwRepeatsWhatItHasWritten) {
  const std::string packed = "\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01";  // the example of the format
  // The second code of the example for text is 258, which is made just as it is read: "-" and its
  // own first character, so the copy reads what it is writing. Cut to 4 bytes, the data holds
  // three whole codes: clear, "-" and 258, thus "---".
  const struct {
    std::string data;
    const char* text;
  } cases[] = {
      {packed, "-----A---B"},
      {packed.substr(0, 4), "---"},
      {lzw("ab"), "ab"},
      {"\x80\x7F\xC0", ""},  // a code that there isn't yet
  };
  for (const auto& c : cases) EXPECT_EQ(decode_lzw(c.data, true), c.text);
}

TEST(PdfUnpack, PredictorsAreUndone) {
  // The predictor's numbers are kind, colors, bits and columns. From kind 10 on, the first byte of
  // each row decides: in the row "\3\x30\x30" it means average, so below "ab" come 0x30 + 0x61 / 2
  // = 0x60 and 0x30 + (0x60 + 0x62) / 2 = 0x91. Sums wrap within a sample: with 4 bits, F + 1
  // gives 0 and carries nothing into its neighbour. Huge column counts are cut to the size of the
  // data.
  const struct {
    PdfPredictor predictor;
    std::string data, text;
  } cases[] = {
      {{}, "abc", "abc"},
      {{2, 1, 8, 3}, "a\1\1b\1\1", "abcbcd"},
      {{2, 2, 8, 2}, "ab\1\1", "abbc"},
      {{12, 1, 8, 2}, std::string("\0ab\2\1\1", 6), "abbc"},
      {{15, 1, 8, 2},
       "\1a\1\3\x30\x30\4\1\1",
       "ab`\x91"
       "a\x92"},
      {{15, 1, 8, 4000000000}, "\1a\1\1", "abc"},
      {{2, 1, 1, 16}, "\xC0\x01\xC0", "\x80\x01\x80"},
      {{2, 1, 4, 4}, "\x1F\x12\x21", "\x10\x13\x23"},
      {{2, 2, 4, 2}, "\x12\xF1", "\x12\x03"},
      {{2, 1, 16, 2},
       "a\xFF\1\2c",
       "a\xFF"
       "c\1c"},
      {{2, 0, 3, 2}, "abc", "abc"},
  };
  for (const auto& c : cases) EXPECT_EQ(undo_predictor(c.data, c.predictor), c.text);
}

// Where the data ends: by the length, by keywords behind it, and without regard to keywords in it.
TEST(PdfUnpack, StreamsAreReadToTheirEnd) {
  // These are 41 bytes. With a length of 30 no keyword follows, so the search starts 16 bytes
  // earlier, at 14. That is behind the "endstream" at 3, and the real one is found, with the line
  // end before it kept as data.
  const std::string data = "PK endstream endobj 7 0 obj 5 endobj more";
  const struct {
    std::string text, data;
  } cases[] = {
      {"<</Length 41>>stream\n" + data + "\nendstream", data},
      {"<</Length 30>>stream\n" + data + "\nendstream", data + "\n"},
      {"<</Length 2 0 R>>stream \r\n" + data + "\nendstream", data},
      {"<</Length 5>>stream\nPK\nendstream endobj 7 0 obj<<>>stream\nmore\nendstream", "PK"},
      {"<</Length 999>>stream\nPK endstream more", "PK endstream more endobj\n2 0 obj 41 endobj\n"},
      {"<</Length +2>>stream x\nPK\nendstream", "PK"},
      {"<</Length 2>>%stream\nstream\nPK\nendstream", "PK"},
      {"<</Length 16>>stream\nendstream:app.x\nendstream", "endstream:app.x\n"},
  };
  for (const auto& c : cases) {
    const auto document = analysed(object(1, c.text) + object(2, "41"));
    EXPECT_EQ(document->objects[0].data(), c.data) << c.text;
  }
}

// Only those that somebody could open are unpacked.
TEST(PdfUnpack, DocumentsMayCallThemselvesImages) {
  // The text begins only behind 2502 packed bytes, more than the 1024 that read_streams asks for
  // when it looks at an image. That limit has to count unpacked bytes, or the document would be
  // missed.
  const std::string empty = copies(std::string("\0\0\0\xFF\xFF", 5), 500),
                    file = deflated("PK" + copies("x", 5000));
  const auto document =
      analysed(streamObject(1, "/Subtype/Image/Filter/Fl", file.substr(0, 2) + empty + file.substr(2)) +
               streamObject(2, "/Subtype/Image/Filter/Fl", deflated(copies("x", 5000))));
  EXPECT_EQ(document->objects[0].data().size(), 5002u);
  EXPECT_EQ(document->objects[1].data().size(), 0u);
}

// They grow a lot and tell nothing. What only calls itself one is read.
TEST(PdfUnpack, GlyphMapsOfFontsStayPacked) {
  // A glyph map has to begin with at least 64 zeros; this one has 100. The long run behind them
  // makes it grow beyond the limits, without which no stream is taken for a map.
  const std::string zeros(1 << 17, '\0'), start = zeros.substr(0, 100), map = start + "\1" + zeros;
  const std::string font = object(2, "<</Type/Font/CIDToGIDMap 1 0 R>>");
  const struct {
    std::string data, others;
    bool isRead;
    const char* filter = "/Fl";
  } cases[] = {
      {map, font, false},
      {start + "3C>" + zeros, font, true, "[/Fl/AHx]"},
      {map, object(2, "<</Type/Font/CIDToGIDMap/Identity>>"), true},
      {"<script>" + zeros, font, true},
      {start + "%PDF-1.4" + zeros, font, true},
      {map, font + object(3, "<</S/JavaScript/JS 1 0 R>>"), true},
      {map,
       font + object(3, "<</Type/Pages/Kids[4 0 R]>>") +
           object(4, "<</Type/Page/Contents 1 0 R/Resources<</Font<</F 2 0 R>>>>>>"),
       true},
  };
  for (const auto& c : cases) {
    const auto document =
        analysed(streamObject(1, std::string("/Filter") + c.filter, deflated(c.data)) + c.others);
    EXPECT_EQ(!document->objects[0].data().empty(), c.isRead) << c.filter << c.others;
  }
}

TEST(PdfUnpack, LinksAreFoundHoweverTheirStreamIsPacked) {
  // The object begins at byte 4, as /First says. The text is 22 bytes long, so with 22 columns it
  // is a single row, and the '\0' put before it is the row's kind, which changes nothing.
  const std::string text = "9 0 <</URI(http://a)>>";
  const std::string cut = "9 0 <</A(endstream endobj)/URI(http://a)>>";
  const std::string packed = deflated(text), type = "/Type/ObjStm/N 1/First 4";
  const struct {
    std::string dictionary, data;
  } cases[] = {
      {type + "/Filter/LZWDecode", lzw(text)},
      {type + "/Filter/FlateDecode/DecodeParms null", packed},
      {type + "/Filter/Fl/DecodeParms<</Predictor 12/Columns 22>>", deflated('\0' + text)},
      {type + "/Filter/Fl/DecodeParms 2 0 R", deflated('\0' + text)},
      {type + "/Filter 3 0 R", packed},
      {type + "/Filter[4 0 R]", packed},
      {type + "/Filter/DCTDecode/Filter/FlateDecode", packed},
      {type + "/F/Fl/DP<</Predictor 12/Columns 22>>", deflated('\0' + text)},
      {type + "/Filter/FlateDecode/A<</Filter/AHx>>/T(/Filter/AHx)", packed},
      {type + "/Filter 5 0 R", packed},
      {type + "/Filter/A85", "3?U!u4?P8s;Fr9MFEDI_0/$`_5!A~>\n"},
      {type + "/Filter/FlateDecode", packed.substr(0, packed.size() - 1) + "x"},   // its checksum
      {type + "/Filter/FlateDecode", deflated(text + std::string(1 << 20, ' '))},  // a bomb
      {type + "/Length " + std::to_string(cut.size()), cut},
      {"/Type/Font/N 1/First 4/Filter/FlateDecode", packed},
  };
  for (const auto& c : cases) {
    // Objects 2 to 5 stand in every document, for the cases that refer to them. 5 leads to 4 and
    // only then to the name, so references have to be followed more than once.
    const auto document =
        analysed(object(2, "<</Predictor 12/Columns 22>>") + object(3, "[/FlateDecode]") +
                 object(4, "/FlateDecode") + object(5, "4 0 R") + streamObject(1, c.dictionary, c.data));
    EXPECT_THAT(document->uris, ElementsAre("http://a")) << c.dictionary;
  }
}

}  // namespace
