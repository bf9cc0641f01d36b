/*
 * Tests the reading of trailers, cross-reference tables and cross-reference streams, mostly from
 * tables of small inputs with the flags and counts they should give. Most tests call one parsing
 * step directly on a document made from text. The choice between objects of the same number is
 * tested through the whole analysis instead, on files whose offsets are computed as they are put
 * together.
 */
#include <gmock/gmock.h>

#include "pdf/steps.h"
#include "pdf/testing.h"

namespace {

using testing::ElementsAre;

TEST(PdfTrailer, IsReadWithItsFlaws) {
  using Flag = PdfTrailerFlag;
  // A startxref of -1 means that there is none, and 9999999999 is cut to the largest 32-bit value.
  // An unclosed dictionary takes the rest of the text with it, so startxref and the end marker are
  // expected to be missing too.
  const struct {
    const char* text;
    const char* dictionary;
    int32_t startxref;
    FlagSet<Flag> flags;
  } cases[] = {
      {"trailer\n<</Size 5>>\nstartxref\n116\n%%EOF", "/Size 5", 116, {}},
      {"trailer<</Size 5>>\n% made by hand\nstartxref 9999999999\n%%EOF",
       "/Size 5",
       2147483647,
       {Flag::commentAfterStartxref}},
      {"trailer<</#53ize 5%x\n>>",
       "/Size 5\n",
       -1,
       {Flag::encodedDictionary, Flag::commentInDictionary, Flag::missingStartxref, Flag::missingEof}},
      {"trailer<</Size startxref 5 %%EOF",
       "",
       -1,
       {Flag::incompleteDictionary, Flag::missingStartxref, Flag::missingEof}},
      {"trailer<<>>startxref 5 %%EOF", "", 5, {Flag::emptyDictionary}},
      {"trailer<</Encrypt 5 0 R>>startxref 5 %%EOF", "/Encrypt 5 0 R", 5, {Flag::containEncryptKeyword}},
  };
  for (const auto& c : cases) {
    // The word "trailers" in front must not pass for a trailer, so exactly one is expected.
    pdf_document_s document = documentOf(std::string("trailers ") + c.text);
    parse_trailers(document);
    ASSERT_EQ(document.trailers.size(), 1u) << c.text;
    EXPECT_EQ(document.trailers[0].dictionary, c.dictionary) << c.text;
    EXPECT_EQ(document.trailers[0].startxref, c.startxref) << c.text;
    EXPECT_EQ(document.trailers[0].flags, c.flags) << c.text;
    EXPECT_EQ(document.flags.has(PdfFlag::encryptedFile), c.flags.has(Flag::containEncryptKeyword));
  }
}

// The entry that object 0 should have: free, with generation 65535.
constexpr char zero[] = "0000000000 65535 f \n";

TEST(PdfXref, TablesAreReadWithTheirFlaws) {
  using Flag = PdfXrefFlag;
  const std::string used = "0000000015 00000 n \n";
  // Three entries announced and two present leave no whole section, so the table counts as empty
  // although both entries are kept. A table without entries is flagged as empty even when its
  // section is whole.
  const struct {
    std::string text;
    uint32_t sections, entries;
    FlagSet<Flag> flags;
  } cases[] = {
      {"0 2\n" + (zero + used) + "7 1\n" + used, 2, 3, {}},
      {"0 1\n" + used, 1, 1, Flag::invalidZeroValue},
      {"0 3\n" + (zero + used) + "trailer", 0, 2, {Flag::incompleteXref, Flag::emptyXref}},
      {used, 0, 0, {Flag::malformed, Flag::emptyXref}},
      {"0 0\n", 1, 0, {Flag::emptySection, Flag::emptyXref}},
      {"nothing", 0, 0, Flag::emptyXref},
  };
  for (const auto& c : cases) {
    // The "startxref" in front holds the keyword but starts no table, so one table is expected.
    pdf_document_s document = documentOf("startxref 5 xref\n" + c.text);
    parse_xref_tables(document);
    ASSERT_EQ(document.xrefs.size(), 1u) << c.text;
    const pdf_xref_s& xref = document.xrefs[0];
    EXPECT_EQ(xref.sections, c.sections) << c.text;
    EXPECT_EQ(xref.entries.size(), c.entries) << c.text;
    EXPECT_EQ(xref.freeEntries + xref.inUseEntries, c.entries) << c.text;
    EXPECT_EQ(xref.flags, c.flags) << c.text;
  }
}

TEST(PdfXref, OfSeveralEntriesTheLastHolds) {
  // Object 5 is listed at 1 and again at 3, and before object 4. Two entries must remain, in
  // rising order, the second with the later place.
  pdf_document_s document =
      documentOf("xref 5 1 0000000001 00000 n 4 2 0000000002 00000 n 0000000003 00000 f ");
  parse_xref_tables(document);
  const auto& entries = document.xrefs.at(0).entries;
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_EQ(entries[0].id.number, 4u);
  EXPECT_EQ(entries[1].offset, 3u);
}

// A table at the end of the file, for objects from 0 on.
std::string tableOf(const std::string& file, const std::vector<size_t>& places, const std::string& trailer) {
  std::string table = "xref\n0 " + std::to_string(places.size()) + "\n";
  for (const size_t place : places) {
    const std::string digits = std::to_string(place);
    table += std::string(10 - digits.size(), '0') + digits + " 00000 n \n";
  }
  return file + table + "trailer<<" + trailer + ">>startxref " + std::to_string(file.size()) + " %%EOF ";
}

TEST(PdfXref, TellsWhichOfTwoObjectsCounts) {
  // "right" and "wrong" are equally long, so `first` and `second` hold for both orders.
  const std::string start = "%PDF-1.5 ", right = object(1, "right"), wrong = object(1, "wrong");
  const std::string both = start + right + wrong, reversed = start + wrong + right;
  const size_t first = start.size(), second = first + right.size();
  // Names the wrong object on purpose; the newer table put behind it has to win.
  const std::string older = tableOf(reversed, {0, first}, "");
  // Rows of three bytes: object 0 is free, and object 1 is in use at `first`, which fits in one
  // byte.
  const std::string stream =
      streamObject(2, "/Type/XRef/W[1 1 1]/Size 2", {0, 0, 0, 1, static_cast<char>(first), 0});
  // Where a table is to decide, the right object mostly stands first, so that the default, the
  // last one, would fail. In "a table that names none" place 3 lies inside the header, and the
  // default has to remain.
  const struct {
    const char* what;
    std::string text;
  } cases[] = {
      {"no table: the last", reversed},
      {"the first", tableOf(both, {0, first}, "")},
      {"the second", tableOf(reversed, {0, second}, "")},
      {"behind other bytes", "\n\n" + tableOf(both, {0, first}, "")},
      {"a table that names none", tableOf(reversed, {0, 3}, "")},
      {"the newer table", tableOf(older, {0, second}, "/Prev " + std::to_string(reversed.size()))},
      {"the older one, as the newer has no entry",
       tableOf(tableOf(both, {0, first}, ""), {0}, "/Prev " + std::to_string(both.size()))},
      {"a stream", both + stream + "startxref " + std::to_string(both.size())},
      {"a stream beside a table", tableOf(both + stream, {0}, "/XRefStm " + std::to_string(both.size()))},
      {"a table that names itself", tableOf(both, {0, first}, "/Prev " + std::to_string(both.size()))},
  };
  for (const auto& c : cases) {
    const auto document = analysed(c.text);
    EXPECT_EQ(document_get_current_object(*document, {1, 0})->body, " right ") << c.what;
  }
}

TEST(PdfXref, Streams) {
  using Flag = PdfXrefFlag;
  // The length is given because the text holds zero bytes, at which it would otherwise end.
  const std::string rows(
      "\1\0\x10\0"
      "\2\0\7\2"
      "\0\0\0\0",
      12);  // in use at 16; packed in 7; free
  // The file has objects 1 and 2, so of rows 0 to 2 two are known, and of rows 1, 8 and 9 one.
  // Type 5 in the second row stops the reading: the first row stays counted, but no section is
  // complete. The widths that add up to 4294967296 would give a row width of 0 in 32 bits.
  const struct {
    std::string dictionary, data;
    std::vector<uint32_t> counts;  // in use, compressed, free, known
    FlagSet<Flag> flags;
  } cases[] = {
      {"/W[1 2 1]/Size 3", rows, {1, 1, 1, 2}, {}},
      {"/W[1 2 1]/Size 9/Index[1 1 8 2]", rows, {1, 1, 1, 1}, {}},
      {"/W[1 2 1]/Size 9/Index[1 1 8]", rows, {1, 0, 0, 1}, Flag::malformed},
      {"/W[1 2 1]/Size 3", std::string("\1\0\0\0\5\0\0\0\1\0\0\0", 12), {1, 0, 0, 0}, Flag::emptyXref},
      {"/W[0 0 0]/Size 2000000000", rows, {0, 0, 0, 0}, {Flag::malformed, Flag::emptyXref}},
      {"/W[1 2]/Size 3", rows, {0, 0, 0, 0}, {Flag::malformed, Flag::emptyXref}},
      {"/W[2147483647 2147483647 2]/Size 1", rows, {0, 0, 0, 0}, Flag::emptyXref},
      {"/W[1 2 1]/Size 3/Filter/LZWDecode", rows, {0, 0, 0, 0}, Flag::streamNotDecoded},
  };
  for (const auto& c : cases) {
    pdf_document_s document =
        documentOf("2 0 obj 5 endobj " + streamObject(1, "/Type/XRef" + c.dictionary, c.data));
    // The streams are looked for among the document's objects, so these have to be found first.
    scan_objects(document);
    parse_xref_streams(document);
    ASSERT_EQ(document.xrefs.size(), 1u) << c.dictionary;
    const pdf_xref_s& xref = document.xrefs[0];
    EXPECT_THAT((std::vector{xref.inUseEntries, xref.compressedEntries, xref.freeEntries,
                             static_cast<uint32_t>(xref.entries.size())}),
                testing::ElementsAreArray(c.counts))
        << c.dictionary;
    EXPECT_EQ(xref.flags, c.flags) << c.dictionary;
  }
}

}  // namespace
