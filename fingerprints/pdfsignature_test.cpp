/*
 * Signs small PDF texts and compares each list with what the document holds. sign calls
 * newAdnFromBlockPDF and turns its lists into plain vectors, in the order of the parameters. One
 * test looks at counters and structure, the other at links, addresses, shown text and metadata.
 */
#include "fingerprints/pdfsignature.h"

#include <gmock/gmock.h>

#include "core/testing.h"
#include "dictionary/testdictionary.h"

using namespace std::string_literals;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Signed {
  std::vector<std::string> uris, emails, signatures, texts;
};

Signed sign(const std::string& document) {
  // Knows .org alone, so the address in .test fails the check.
  const auto dico = testDictionary("[$Tld]\norg\n");
  STRVECT lists[4];
  newAdnFromBlockPDF(toBlock(document), *dico, lists[0], lists[1], lists[2], lists[3]);
  const auto texts = [](const STRVECT& list) {
    std::vector<std::string> out;
    for (uint32_t i = 0; i < list.count(); ++i) out.push_back(list[i]);
    return out;
  };
  return {texts(lists[0]), texts(lists[1]), texts(lists[2]), texts(lists[3])};
}

const std::string kPlain =
    "%PDF-1.7\n1 0 obj<</Type/Catalog>>endobj 2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj "
    "3 0 obj<</Type/Page>>endobj 4 0 obj<</Type/Font>>endobj 5 0 obj<</A 1>>endobj "
    "xref 0 1\n0000000000 65535 f \ntrailer<</Size 6>>";

TEST(PdfSignature, TellsCountersAndStructure) {
  const Signed plain = sign(kPlain);
  // One page, five objects, one trailer and one xref give 1:5:1:1. The eight colons at the end are
  // the empty metadata fields.
  EXPECT_THAT(plain.signatures,
              ElementsAre("PDF1.7:1:5:1:1:0:0:0:0:0:0:0:0:0:0:0:0:0:0:0:0:0%:0:0%:0:0:0%:0:0:0:0::::::::",
                          "PDF:piueojsm:cPpf"));
  EXPECT_THAT(plain.uris, IsEmpty());
  EXPECT_THAT(plain.texts, IsEmpty());
  EXPECT_THAT(sign("").signatures, IsEmpty());
}

TEST(PdfSignature, HandsOverWhatWasFound) {
  // The literal is split behind \xE9 because the b would count as a further hexadecimal digit.
  // Object 5 stands twice among the kids, so its text comes twice, without the tab.
  const Signed found = sign(
      "%PDF-1.4 1 0 obj<</Title(a\xE9"
      "b)/CreationDate(D\xE9)/Author(:)>>endobj trailer<</Info 1 0 R>>"
      "2 0 obj<</URI(mailto:a.b@cd.org?x)>>endobj 3 0 obj<</URI(mailto:a.b@cd.test)>>endobj "
      "4 0 obj<</Type/Pages/Kids[5 0 R 5 0 R]>>endobj 5 0 obj<</Type/Page/Annots[6 0 R]>>endobj "
      "6 0 obj<</Subtype/Text/Contents(one\ttwo)>>endobj");
  EXPECT_THAT(found.uris, ElementsAre("mailto:a.b@cd.org?x", "mailto:a.b@cd.test"));
  EXPECT_THAT(found.emails, ElementsAre("a.b@cd.org"));
  EXPECT_THAT(found.texts, ElementsAre("onetwoonetwo"));
  ASSERT_EQ(found.signatures.size(), 2u);
  // 2:2:0 counts both addresses in links, although one of them failed the check.
  EXPECT_THAT(found.signatures[0], testing::EndsWith("%:0:2:2:0::D\xE9::::ab:::"));
}

}  // namespace
