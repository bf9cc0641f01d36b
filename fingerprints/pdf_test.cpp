/*
 * Runs small PDF texts through both functions and compares the fingerprints and links exactly.
 */
#include "fingerprints/pdf.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

std::string describePdf(const std::string& document) {
  // Starts with old text to show that the call replaces it.
  STR fingerprint = "old";
  AdnFromBlockPDF(toBlock(document), nullptr, fingerprint);
  return fingerprint;
}

TEST(PdfFingerprintTest, Objects) {
  const struct {
    const char *document, *fingerprint;
  } cases[] = {
      {"", "PDF:Error"},
      {"%PDF-2.0", "PDF:Error"},
      {"%pdf-1.4\n1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj\n"
       "2 0 obj <</Length 5>>stream\n/Not/a name\nendstream endobj",
       "PDF:4/Typ,Cat,Pag/Len!"},
      {"%PDF-1.7 % 1 0 xobj /No\n10 0 obj</OpenAction<</S/JavaScript/JS(a)//1>>>> ENDOBJ 3 0 obj [/\xC9tat]",
       "PDF:7/OA,S,JS,JS/\xC9ta"},
      {"%PDF-1.5 a(report.docm)/EF 1 0 obj /X endobj", "PDF:Exploit:Docm"},
      {"%PDF-1.5 (a.XLS)/ef (a.doc)/EF", "PDF:Exploit:Doc"},
  };
  for (const auto& c : cases) EXPECT_EQ(describePdf(c.document), c.fingerprint) << c.document;
}

TEST(PdfFingerprintTest, Uris) {
  const std::string limit(1023, 'x');
  STRVECT uris;
  // The lower-case /uri( counts too. The target of 1024 characters ends the list, so the late one
  // is missing.
  listPdfUris(toBlock("%PDF-1.4 /URI(http://a/)>> /uri(" + limit + ") /URI(" + limit + "x) /URI(late)"),
              uris);
  EXPECT_THAT(uris, ElementsAre("http://a/", limit));
  listPdfUris(toBlock("/URI(http://no.pdf/)"), uris);
  // An empty target ends the list at once, and the text before had no PDF start, so the two links
  // from above remain.
  listPdfUris(toBlock("%PDF-1.4 /URI() /URI(late)"), uris);
  EXPECT_EQ(uris.count(), 2u);
}

}  // namespace
