/*
 * Prints one small analysed document under different option bits and searches the text for what
 * must and must not appear. printed() gives Dump the C stream that written() supplies and returns
 * what went into it. The last checks look up names in the pattern table.
 */
#include "pdf/print.h"

#include <gmock/gmock.h>

#include "pdf/testing.h"

namespace {

std::string printed(const pdf_document_s& document, uint8_t options) {
  return written([&](std::FILE* file) {
    Dump out(file);
    print(out, document, options);
  });
}

TEST(PdfPrint, ShowsWhatIsAskedFor) {
  const auto document = analysed(streamObject(1, "/Type/XObject/Subtype/Image/Filter[/DCT/Fl]", "secret") +
                                 "trailer<</Size 2>>xref 0 1 0000000000 65535 f ");
  // 0xFF & ~1 leaves 0xFE: the other sections are all asked for, yet nothing may come out.
  EXPECT_EQ(printed(*document, 0xFF & ~PDF_PRINT_DOCUMENT), "");
  const std::string brief = printed(*document, PDF_PRINT_DOCUMENT);
  EXPECT_THAT(brief, testing::AllOf(testing::HasSubstr(", filter abbreviation found"),
                                    testing::HasSubstr("  - # of objects: 1\n"),
                                    testing::Not(testing::HasSubstr("object 1 0"))));
  const std::string all = printed(*document, 0xFF);
  for (const char* text :
       {"object 1 0\n", "type: XObject\n", "subtype: Image\n", "filters: DCT, Fl\n", "secret", "/Size 2",
        "free 1", "object count limit: 10000\n", "enabled filters: ASCIIHexDecode, ",
        "URI count limit: 100\n", "filter DCTDecode \n", "is supported: false\n", "usage       : 1\n",
        "filter sequence: DCT, Fl\n", "# of hex decoded dictionary: 0 - 0%\n", "endstream\n",
        "endobject 1 0\n"}) {
    EXPECT_THAT(all, testing::HasSubstr(text));
  }
  // 1 | 2 lacks the bit for data, so the object is listed without its stream's bytes.
  EXPECT_THAT(printed(*document, PDF_PRINT_DOCUMENT | PDF_PRINT_OBJECTS),
              testing::Not(testing::HasSubstr("secret")));
  EXPECT_STREQ(pdf_regexp_to_str(106), "token font");
  // EXPECT_STREQ tells null from "", so this place has to give an empty string.
  EXPECT_STREQ(pdf_regexp_to_str(107), "");
}

}  // namespace
