/*
 * Sends small files through getAdnFromAttach as base64 attachments and compares the shape, links
 * and macros that come back. shapeOf builds the mail around each file, so the choice of reader is
 * tested together with the format readers behind it.
 */
#include "fingerprints/attachmentshape.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"
#include "fingerprints/testoffice.h"
#include "mime/testmail.h"

using namespace std::string_literals;
using testing::ElementsAre;

namespace {

struct Shape {
  std::string shape;
  STRVECT uris, macros;
};

// Of a file sent as base64.
Shape shapeOf(const std::string& type, const std::string& file, bool cut = false, bool readsUris = true) {
  static const auto dictionary = testDictionary("[#Virus-MSOF]\n<1>shell\n");
  BLOCK content;
  content.add(toBlock(file));
  const BLOCK encoded = content.encode64();
  TestMail mail("Content-Type: " + type + "\r\nContent-Transfer-Encoding: base64\r\n\r\n" +
                std::string(encoded.block().view()));
  // Must be gone afterwards: formats without a reader are expected to give an empty shape, not
  // this one.
  STR shape = "old";
  Shape result;
  getAdnFromAttach(mail.part(0), {*dictionary, nullptr, cut, readsUris}, shape, result.uris, result.macros);
  result.shape = shape;
  return result;
}

TEST(AttachmentShapeTest, EachFormatHasItsReader) {
  const std::string refresh = "<meta http-equiv=\"Refresh\">";
  // The two HTML files with spaces lie on either side of the limit of 8191 encoded characters:
  // 6014 bytes make 8020 in base64, 7014 make 9352, line breaks aside. In the JPEG file, ERR:5
  // stands for the five bytes after its end mark. The last case has the same text as an HTML case,
  // but a type that isn't looked into.
  const struct {
    const char* type;
    std::string file, shape;
  } cases[] = {
      {"image/jpeg", "\xFF\xD8\xFF\xE0\0\x04..\xFF\xD9....."s, "JPEG::SOI/APP0:4/EOI/ERR:5"},
      {"image/png", "\x89PNG\r\n\x1A\n\0\0\0\rIHDR"s, "PNG::"},
      {"image/gif", "GIF89a......", "GIF::"},
      {"application/pdf", "%PDF-1.4 1 0 obj /A endobj", "PDF:4/A"},
      {"application/pdf", "%PDF-1.4 %/../../../../../../windows/system32", "PDF:Exploit"},
      {"application/rtf", "{\\rtf1 text}", "RTF::MagicOK"},
      {"text/html", "<html>" + refresh, "Html::Javascript"},
      {"text/html", "<html><SCRIPT>" + std::string(6000, ' '), "Html::Javascript"},
      {"text/html", "<html><SCRIPT>" + std::string(7000, ' '), ""},
      {"text/plain", refresh, ""},
  };
  for (const auto& c : cases) EXPECT_EQ(shapeOf(c.type, c.file).shape, c.shape) << c.type;
}

TEST(AttachmentShapeTest, Office) {
  TestCompound file;
  file.stream(u"One", testVbaSource("Sub"));
  file.stream(u"_VBA_PROJECT", testVbaProject({"One"}));
  const Shape shape = shapeOf("application/msword", file.build());
  EXPECT_EQ(shape.shape, "MSOF::Macro:BAD-SUMMARY_R:SM=0W0");
  EXPECT_THAT(shape.macros, ElementsAre("Sub"));
  // The same file in a message cut within it: no shape, since the reader isn't called.
  EXPECT_EQ(shapeOf("application/msword", file.build(), true).shape, "");
}

TEST(AttachmentShapeTest, UrisOfPdfDocumentsWithoutTheirAnalyser) {
  const std::string document = "%PDF-1.4 /URI(http://a/)";
  EXPECT_THAT(shapeOf("application/pdf", document).uris, ElementsAre("http://a/"));
  // With readsUris off the links are left to the PDF analyser, so the list stays empty.
  EXPECT_THAT(shapeOf("application/pdf", document, false, false).uris, ElementsAre());
}

}  // namespace
