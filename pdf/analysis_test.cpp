/*
 * Checks what the pass over all objects says of a document: counted keys, number of pages,
 * mismatches of streams and cross-reference tables, and measures of images. Each text goes through
 * analysed(), so the tests see the result of the whole analysis under the default settings and not
 * of single functions. Expected counts therefore hold only while the default lists name the keys
 * used here.
 */
#include <gmock/gmock.h>

#include "pdf/testing.h"

namespace {

using testing::ElementsAre;

// Gives 0 also for a key that the settings don't name, so a 0 alone doesn't prove that the key was
// looked for.
uint32_t countOf(const pdf_document_s& document, std::string_view key) {
  for (const auto& counted : document.countedKeys) {
    if (counted.name == key) return counted.count;
  }
  return 0;
}

TEST(PdfAnalysis, KeysAreCounted) {
  // Two of the counted /Font stand before the string and one behind it. If the escaped parenthesis
  // ended the string, the count would be 4.
  const auto document = analysed(object(1, "<</OpenAction/JavaScript/Font/Font(a/Font \\)/Font)/Font"));
  EXPECT_EQ(countOf(*document, "Font"), 3u);
  EXPECT_EQ(countOf(*document, "JavaScript"), 1u);
  // The order is that of the names in the settings; in the text OpenAction comes first.
  EXPECT_THAT(document->objects[0].suspiciousOptions, ElementsAre("JavaScript", "OpenAction"));
  EXPECT_TRUE(document->flags.has(PdfFlag::containsJavascript));
  EXPECT_TRUE(document->flags.has(PdfFlag::suspiciousOptionFound));

  const auto plain = analysed(object(1, "<</Fonts 1/JS1 2/GoTo 3>>"));
  EXPECT_EQ(countOf(*plain, "GoTo"), 1u);
  // Longer names that merely begin with a counted key must not raise its count.
  EXPECT_EQ(countOf(*plain, "Font") + countOf(*plain, "JS"), 0u);
  EXPECT_FALSE(plain->flags.has(PdfFlag::suspiciousOptionFound));
}

// The count of 0 is passed over, the reference to object 4 gives 7, and the later 5 no longer
// matters.
TEST(PdfAnalysis, PagesAreThoseOfTheFirstTreeThatHasAny) {
  EXPECT_EQ(analysed(object(1, "<</Type/Pages/Count 0>>") + object(2, "<</Type/Pages/Count 4 0 R>>") +
                     object(3, "<</Type/Pages/Count 5>>") + object(4, "7"))
                ->pages,
            7u);
}

TEST(PdfAnalysis, ObjectsAreWhatTheDocumentSaysOfThem) {
  // Entry 0 is free and entry 1 in use, so object 1 is covered by the table and object 2 is not.
  const std::string table = "xref 0 2\n0000000000 65535 f \n0000000009 00000 n \n";
  // The stream holds five bytes whatever its dictionary says. Lengths of 8 and 2 are off by 3 and
  // count as a mismatch; 7 is off by 2 and doesn't.
  const auto sized = [](const char* length) { return streamObject(1, length, "12345"); };
  const struct {
    std::string text;
    PdfFlag flag;
    bool expected;
  } cases[] = {
      {sized("/Length 8"), PdfFlag::streamSizeMismatch, true},
      {sized("/Length 2"), PdfFlag::streamSizeMismatch, true},
      {sized("/Length 7"), PdfFlag::streamSizeMismatch, false},
      {sized("/Length 0"), PdfFlag::streamSizeMismatch, false},
      {object(1, "5") + table, PdfFlag::objectNotReferencedInXref, false},
      {object(2, "5") + table, PdfFlag::objectNotReferencedInXref, true},
      {object(2, "5") + "xref 0 0\n", PdfFlag::objectNotReferencedInXref, false},  // a table with a defect
      {object(1, "5") + table, PdfFlag::mismatchCountObjectsXref, false},
      {object(1, "5") + object(2, "5") + table, PdfFlag::mismatchCountObjectsXref, true},
      {streamObject(1, "/Type/XRef/W[1 1 1]/Size 2", "\1\x10\1\2\1\1") + object(0, "5"),
       PdfFlag::mismatchCountObjectsXref, false},  // one in use, one compressed
  };
  for (const auto& c : cases) EXPECT_EQ(analysed(c.text)->flags.has(c.flag), c.expected) << c.text;
}

// Object 3 has an image filter but isn't declared an image, so it is flagged without being among
// the two images counted.
TEST(PdfAnalysis, ImagesAreMeasured) {
  const auto document = analysed(
      streamObject(1, "/Subtype/Image/Width 7/Height 8/BitsPerComponent 1/Interpolate true/Filter/DCT",
                   "abc") +
      streamObject(2, "/Subtype/Image/Width 1/Height 8/Filter[/DCT/Fl]", "abc") +
      streamObject(3, "/Filter/DCT", "abc"));
  const auto& objects = document->objects;
  EXPECT_EQ(document->images, 2u);
  EXPECT_EQ(objects[0].imageWidth, 7);
  EXPECT_EQ(objects[0].bitsPerComponent, 1);
  EXPECT_TRUE(objects[0].interpolate);
  // Joins the numbers of the objects that have the flag: "23" means objects 2 and 3. Objects that
  // must not have it are thus checked too.
  const auto flagged = [&](PdfObjectFlag flag) {
    std::string numbers;
    for (const auto& o : objects) numbers += o.flags.has(flag) ? std::to_string(o.id.number) : "";
    return numbers;
  };
  EXPECT_EQ(flagged(PdfObjectFlag::invalidImageSize), "2");
  EXPECT_EQ(flagged(PdfObjectFlag::invalidImageSpecificFilter), "23");
}

}  // namespace
