/*
 * Checks the reading of objects from short bodies, one table per concern: where a dictionary ends,
 * which dictionary an object gets, its types, its stream and its filters. Apart from the first,
 * which calls extract_dictionary directly, the tables go through parse_object with a document
 * built from the body, since the object's views need bytes that stay alive.
 */
#include "pdf/object.h"

#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

TEST(PdfObject, DictionariesEndAtTheirOwnBrackets) {
  struct Case {
    std::string_view text, dictionary;
    size_t end;
    bool complete;
  };
  // The texts lack their opening brackets, as extract_dictionary expects. In the first, the pair
  // in the string is skipped and the real one ends at 24. In the second, the escaped bracket
  // leaves the string open, so all 7 bytes are taken. In "/A<<>>" the only pair closes the inner
  // dictionary.
  const Case cases[] = {
      {"/A<</B<</C 1>>>>/D(>>)>>x", "/A<</B<</C 1>>>>/D(>>)", 24, true},
      {"/A(\\)>>", "/A(\\)>>", 7, false},
      {"/A<41>>>", "/A<41>", 8, true},
      {"/A<<>>", "/A<<>>", 6, false},
      {"/A%>>(<<\n1>>x", "/A%>>(<<\n1", 12, true},
      {" 1>>", "", 4, true},
      {"", "", 0, false},
  };
  for (const Case& c : cases) {
    const PdfDictionary dictionary = extract_dictionary(c.text);
    EXPECT_EQ(dictionary.text, c.dictionary);
    EXPECT_EQ(dictionary.end, c.end) << c.text;
    EXPECT_EQ(dictionary.complete, c.complete) << c.text;
  }
}

TEST(PdfObject, ItsDictionaryIsWhatReadersSee) {
  // Brackets in comments and strings don't open a dictionary. Those of a leading array are read as
  // one, from behind the first "<<" to before the last ">>", while "[1 2]" has none, so the
  // dictionary behind it counts.
  const struct {
    const char *body, *dictionary;
  } cases[] = {
      {"%<</A 1>>\n<</B 2>>", "/B 2"},
      {"[<</A 1>>(<<)<</B 2>>]<</C 3>>", "/A 1>>(<<)<</B 2"},
      {"[(<<)%]\n[]<<>><</B 2>>]", ">><</B 2"},
      {"[1 2]<</B 2>>", "/B 2"},
      {"(<</A 1>>)", ""},
  };
  for (const auto& c : cases) {
    pdf_document_s document = documentOf(c.body);
    EXPECT_EQ(parse_object(document, document.source, {1, 0}, {}).dictionary, c.dictionary) << c.body;
  }
}

TEST(PdfObject, Types) {
  struct Case {
    const char* dictionary;
    PdfType type;
    PdfSubtype subtype;
  };
  // The last three hide the type: a decoy in a string, "#" escapes in key and name, and a comment
  // between the two.
  const Case cases[] = {
      {"/Type/Pages", PdfType::pages, PdfSubtype::none},
      {"/Type /Page /Subtype /Image", PdfType::page, PdfSubtype::none},
      {"/Type /PageLabels", PdfType::none, PdfSubtype::none},
      {"/Subtype/Type1/Type/Font", PdfType::font, PdfSubtype::none},
      {"/Type/XObject/Subtype/Image", PdfType::xobject, PdfSubtype::image},
      {"/Subtype/FreeText", PdfType::none, PdfSubtype::text},
      {"/T(/Type/Page)/Type/Annot", PdfType::annot, PdfSubtype::none},
      {"/Ty#70e/C#61talog", PdfType::catalog, PdfSubtype::none},
      {"/Type%/Page\n/Pages", PdfType::pages, PdfSubtype::none},
  };
  for (const Case& c : cases) {
    pdf_document_s document = documentOf("<<" + std::string(c.dictionary) + ">>");
    const pdf_object_s object = parse_object(document, document.source, {1, 0}, {});
    EXPECT_EQ(object.type, c.type) << c.dictionary;
    EXPECT_EQ(object.subtype, c.subtype) << c.dictionary;
  }
  EXPECT_EQ(object_type_abbreviated_char(PdfType::pages), 'P');
  EXPECT_EQ(object_subtype_abbreviated_char(PdfSubtype::text), 't');
  EXPECT_EQ(object_type_abbreviated_char(PdfType::none), '?');
}

TEST(PdfObject, Streams) {
  using Flag = PdfObjectFlag;
  struct Case {
    std::string body, data;
    FlagSet<Flag> flags;
  };
  // Expected data is without the line break at either side. A single byte and words in names,
  // strings or comments give no stream, and a dictionary without end still lets the stream be
  // found.
  const Case cases[] = {
      {"<</A 1>>stream\r\ndata\r\nendstream", "data", {}},
      {"<</A 1>>stream\ndata\n\nendstream", "data\n", {}},
      {"<</A 1>>stream data streamend", " data ", Flag::malformedObj},
      {"<</A 1>>stream\ndata\n", "data\n", Flag::malformedObj},
      {"<</A 1>>stream\nx\nendstream", "", {}},
      {"<</FontName/BitstreamVera/A 1>>", "", {}},  // only the name of a font
      {"<</T(stream here)>>stream\ndata\nendstream", "data", {}},
      {"<<>>stream\ndata\nendstream", "data", {}},
      {"<</A 1>>%% stream of a page\n5", "", {}},
      {"(a stream of words)", "", {}},
      {"%%stream\n<</A 1>>%stream\nstream\ndata\nendstream", "data", {}},
      {"<</A 1 stream\ndata\nendstream", "data", Flag::incompleteObject},
  };
  for (const Case& c : cases) {
    pdf_document_s document = documentOf(c.body);
    const pdf_object_s object = parse_object(document, document.source, {1, 0}, {});
    EXPECT_EQ(object.data(), c.data) << c.body;
    // Empty data in the table stands for no stream at all.
    EXPECT_EQ(object.stream.has_value(), !c.data.empty()) << c.body;
    EXPECT_EQ(object.flags, c.flags) << c.body;
  }
}

TEST(PdfObject, FiltersAreTold) {
  using Flag = PdfObjectFlag;
  struct Case {
    std::string dictionary;
    size_t filters;
    FlagSet<Flag> flags;
  };
  // Unknown filters are left out of the number, so "/Filter/Unknown" gives zero and the stream
  // doesn't count as encoded.
  const Case cases[] = {
      {"/Filter[/FlateDecode/Unknown]", 1, {}},
      {"/Filter/Unknown", 0, {}},
      {"/Filter /Fl", 1, Flag::filterAbbreviationFound},
      {"/Filter[/Crypt /AHx]", 2, {Flag::encryptedObject, Flag::filterAbbreviationFound}},
      {"/Type/ObjStm/Filter/DCTDecode", 1, Flag::objectStreamWithSuspiciousFilter},
      {"/Encrypt 1 0 R/Linearized 1/DecodeParms<<>>/Filter/FlateDecode",
       1,
       {Flag::encryptedDocument, Flag::linearizedDocument, Flag::decodeParams}},
  };
  for (const Case& c : cases) {
    pdf_document_s document = documentOf("<<" + c.dictionary + ">>stream\ndata\nendstream");
    const pdf_object_s object = parse_object(document, document.source, {1, 0}, {});
    // The stream can be used unchecked, as each body carries four bytes of data.
    EXPECT_EQ(object.stream->filters.size(), c.filters) << c.dictionary;
    EXPECT_EQ(object.stream->flags.has(PdfStreamFlag::encoded), c.filters > 0) << c.dictionary;
    EXPECT_EQ(object.flags, c.flags) << c.dictionary;
  }
}

}  // namespace
