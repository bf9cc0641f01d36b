#include <gtest/gtest.h>

#include "engine/testhost.h"
#include "fingerprints/testoffice.h"

using namespace std::string_literals;

namespace {

std::string attachment(const std::string& name, const std::string& file) {
  BLOCK content;
  content.add(toBlock(file));
  const BLOCK encoded = content.encode64();
  return "--b\r\nContent-Type: application/octet-stream; name=" + name +
         "\r\nContent-Transfer-Encoding: base64\r\n\r\n" + std::string(encoded.block().view()) + "\r\n";
}

std::string withMacro(const std::string& source) {
  TestCompound file;
  file.stream(u"One", testVbaSource(source));
  file.stream(u"_VBA_PROJECT", testVbaProject({"One"}));
  return file.build();
}

// What rules see in attachments, whatever their names. Without an analyser, Office documents are told twice.
TEST(Attachments, ShowWhatIsInThem) {
  const KeywordFile keywords(R"([^InternalParamsFields]
Shape: (AdnAttach=.)
Macro: (MSOFMacro=.)
Link: (AttachUrl=.)
[^No-PdfParser]
on: (From=.)
[^No-OfficeParser]
on: (From=.)
[#Virus-MSOF]
<10>shell
)");
  const struct {
    std::string file, fields;
  } cases[] = {
      {withMacro("Shell 1"),
       "Shape=MSOF::Macro:BAD-SUMMARY_R:SM=0W1\r\nShape=MSOF::Macro:BAD-SUMMARY_R:SM=0W1\r\nMacro=Shell "
       "1\r\n"},
      {testZip({{"a.doc", withMacro("Sub a")}}).bytes,
       "Shape=ZIP:1:MSOF::Macro:BAD-SUMMARY_R:SM=0W0\r\nMacro=Sub a\r\n"},
      {testZip({{"a.js", "return"}}).bytes, "Shape=ZIP:1:JS:L=6:V=0:R=1:F=0\r\n"},
      {"%PDF-1.4 1 0 obj /URI(http://a.com/) endobj", "Shape=PDF:4/URI,a\r\nLink=http://a.com/\r\n"},
      {"{\\rtf1 text}", "Shape=RTF::MagicOK\r\n"},
      {"GIF89a\1\0\1\0\0\0\0"s, "Shape=GIF::89a,1x1/color(0):2,res(0),background(0),ratio(0)\r\n"},
      {"text", ""},
  };
  for (const auto& c : cases) {
    TestHost host;
    host.record.keywordFile = keywords.path.c_str();
    host.scan("From: a@b.example\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\ntext\r\n" +
              attachment("a.txt", c.file) + "--b--\r\n");
    EXPECT_EQ(host.fields, c.fields);
  }
}

}  // namespace
