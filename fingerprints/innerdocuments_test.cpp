/*
 * Feeds InnerDocuments with archives and single files built in memory, and counts the links and
 * shapes that reach its lists. The tests cover which members are opened as PDF, a PDF mark behind
 * that of another kind, and a purse that runs out midway.
 */
#include "fingerprints/innerdocuments.h"

#include <gtest/gtest.h>

#include "core/testing.h"
#include "dictionary/testdictionary.h"
#include "toolkit/testzip.h"

namespace {

TEST(InnerDocuments, PdfIsWhatItsReadersOpen) {
  const auto dico = testDictionary("");
  const std::string link = "1 0 obj<</URI(http://a)>>endobj", junk(2000, ' ');
  // A PDF is known by its name or its mark; the fifth row has neither, so its link stays unread.
  const struct {
    const char* name;
    std::string file;
    bool isRead;
  } cases[] = {
      {"a.pdf", "%PDF-1.4\n" + link, true},
      {"a.pdf", "\n%PDF-1.4\n" + link, true},
      {"a.pdf", junk + link, true},
      {"a", "\n%PDF-1.4\n" + link, true},
      {"a", junk + link, false},
      {"a.dat", testZip({{"a.pdf", "%PDF-1.4\n" + link}}).bytes, true},
  };
  for (const auto& c : cases) {
    STRVECT shapes, uris, macros;
    InnerDocuments{*dico, true, shapes, uris, macros}.describeArchive(testZip({{c.name, c.file}}).bytes);
    EXPECT_EQ(uris.count(), c.isRead) << c.name << c.file;
  }
}

// Its mark may stand in other documents, whose readers pass it.
TEST(InnerDocuments, APdfMarkHidesNoOtherDocument) {
  const auto dico = testDictionary("");
  STRVECT shapes, uris, macros;
  const std::string file = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1%PDF-1.4\n1 0 obj<</URI(http://a)>>endobj";
  InnerDocuments{*dico, true, shapes, uris, macros}.describe(file);
  EXPECT_EQ(uris.count(), 1u);
  // From the office reader, which still runs after the PDF one because the file starts as another
  // type.
  EXPECT_EQ(shapes.count(), 1u);
}

TEST(InnerDocuments, WhatWasFoundBeforeABombIsTold) {
  const auto dico = testDictionary("");
  STRVECT shapes, uris, macros;
  Purse(1 << 20).spendOn([&] {
    const std::string bomb = copies("2 0 obj<</JS(", 10000);
    InnerDocuments{*dico, true, shapes, uris, macros}.describe("%PDF-1.4\n1 0 obj<</URI(http://a)>>endobj " +
                                                               bomb);
  });
  EXPECT_EQ(uris.count(), 1u);
  // The PDF reader writes no shape line, so the only one tells that half of the purse was spent.
  ASSERT_EQ(shapes.count(), 1u);
  EXPECT_EQ(shapes[0], "COSTLY");
}

}  // namespace
