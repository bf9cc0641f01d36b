/*
 * Tests the printed output by building small documents in memory, analysing them and searching the
 * captured text for typical lines. A compound file is printed with and without details; a package,
 * a file of another type and a hex dump follow.
 */
#include "office/print.h"

#include <gmock/gmock.h>

#include "office/testvba.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;

std::string printed(const std::string& file, uint32_t options) {
  office_document_s* document = nullptr;
  parse_office_document(&document, "name", reinterpret_cast<const uint8_t*>(file.data()),
                        static_cast<uint32_t>(file.size()));
  // Capturing starts after the analysis, so the text holds just what printing wrote.
  testing::internal::CaptureStdout();
  office_document_print(document, options);
  office_document_free(document);
  return testing::internal::GetCapturedStdout();
}

TEST(OfficePrint, ShowsWhatWasFound) {
  TestCompound compound;
  const uint32_t vba = compound.storage(u"VBA");
  compound.stream(u"PROJECT", "Class=M");
  compound.stream(u"dir", testVbaDir({{"M"}}), vba);
  compound.stream(u"M", testVbaSource("Sub AutoOpen()"), vba);
  // The sixth entry, after the root, VBA, PROJECT, dir and M; hence "entry id: 5" below.
  compound.stream(u"1Table", "\x13 DDE x");
  const std::string file = compound.build();

  const std::string brief = printed(file, 0), full = printed(file, OFFICE_PRINT_DETAILS | OFFICE_PRINT_DATA);
  // "Sub AutoOpen()" has 14 characters, the code size expected here.
  EXPECT_THAT(brief, AllOf(HasSubstr("num secid per sector: 128\n"), HasSubstr("vba code found"),
                           HasSubstr("        - VBA\n          - dir\n"), HasSubstr("type      : Class\n"),
                           HasSubstr("code size : 14\n"), HasSubstr("Sub AutoOpen()"),
                           HasSubstr("entry id: 5 - DDE (Dynamic Data Exchange)\n")));
  EXPECT_THAT(full, AllOf(HasSubstr("full path: Root Entry/VBA/M\n"), HasSubstr("location: minifat\n")));
  EXPECT_EQ(brief.find("full path"), brief.npos);

  // The names begin with "word" and "docProps", which is enough to pass for a package. A page
  // number field is already reported as DDE AUTO.
  const std::string package = testZip({{"word/document.xml", "<w:instrText>PAGE</w:instrText>"},
                                       {"docProps/app.xml", "<Pages>3</Pages>"}})
                                  .bytes;
  EXPECT_THAT(printed(package, 0),
              AllOf(HasSubstr("- word/document.xml\n"), HasSubstr("- filename: name\n"),
                    HasSubstr("- decompressed files: 2\n"), HasSubstr("- page count: 3\n"),
                    HasSubstr("embedded OLEs (none)\n"), HasSubstr("DDE AUTO (Dynamic Data Exchange)\n")));
  EXPECT_EQ(printed("%PDF", 0), "incorrect office file type\n");
}

TEST(OfficePrint, ShowsBytes) {
  // 34 bytes fill one row of 16 pairs, offsets 0 to 31, and leave one pair for the second, 32 to
  // 33. The 1A at offset 1 shows that the bytes of a pair keep their order.
  std::string sector(34, '\0');
  sector[1] = '\x1A';
  testing::internal::CaptureStderr();
  compound_print_sector(reinterpret_cast<const uint8_t*>(sector.data()), 34);
  std::string zeros;
  for (int i = 0; i < 15; ++i) zeros += " 0000";
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "    0 : 001a" + zeros + " :   31\n   32 : 0000 :   33\n");
}

}  // namespace
