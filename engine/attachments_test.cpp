/*
 * Sends whole mails with made-up attachments through the engine and checks what comes back: the
 * fields that rules see, the causes with their points, the verdict, or the time taken. Small
 * helpers wrap a macro, a link or a program in ever other containers and encodings. Tests that use
 * a speedup context create it before their first scan and release it after the last.
 */
#include <gtest/gtest.h>

#include "core/testing.h"
#include "engine/testhost.h"
#include "fingerprints/testoffice.h"

using namespace std::string_literals;

namespace {

// Lets testAttachment do the encoding and cuts off the part's headers, up to and including the
// empty line behind them.
std::string base64(const std::string& file) {
  const std::string part = testAttachment("", file);
  return part.substr(part.find("\r\n\r\n") + 4);
}

std::string quoted(const std::string& file) {
  std::string text;
  for (const char c : file) {
    constexpr char digits[] = "0123456789ABCDEF";
    // The mask matters where char is signed: byte 0x90 shifted right by 4 is -7 then, and only "&
    // 15" makes it the digit 9.
    text += {'=', digits[c >> 4 & 15], digits[c & 15]};
    // A byte takes three characters, so 25 of them fill 75. The "=" makes 76, the longest line
    // that quoted-printable allows, and with the line feed each line adds 77 to the size, hence
    // the modulus.
    if (text.size() % 77 == 75) text += "=\n";
  }
  return text;
}

std::string withMacro(const std::string& source) {
  TestCompound file;
  file.stream(u"One", testVbaSource(source));
  file.stream(u"_VBA_PROJECT", testVbaProject({"One"}));
  return file.build();
}

// The fixed members only lend the archive the names of a Word document; their content is a mere
// "x". What a test is about is in the one member it passes.
std::string package(const std::string& name, const std::string& data) {
  return testZip({{"[Content_Types].xml", "x"}, {"word/document.xml", "x"}, {name, data}}).bytes;
}

// What rules see in attachments, whatever their names. Without an analyser, Office documents are told twice.
TEST(Attachments, ShowWhatIsInThem) {
  // The names under InternalParamsFields come back in host.fields as Shape, Macro and Link. The
  // two No- sections hold a rule that fits any sender, and each mail below has one, so both
  // analysers stay out.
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
    // A new host for each case, so that fields of an earlier scan can't pass for those of this
    // one.
    TestHost host;
    host.record.keywordFile = keywords.path.c_str();
    host.scan("From: a@b.example\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\ntext\r\n" +
              testAttachment("a.txt", c.file) + "--b--\r\n");
    EXPECT_EQ(host.fields, c.fields);
  }
}

// A macro, a link or a program scores, however it is wrapped.
TEST(Attachments, ScoreByWhatIsInThem) {
  // AutoOpen runs as soon as the document is opened, and Shell starts a program. The harmless case
  // below has a macro with neither.
  const std::string project = testProject("Sub AutoOpen()\nShell \"powershell\"");
  const std::string document = package("word/vbaProject.bin", project);
  // The suffix s keeps the zero bytes; a plain literal would end at the first of them.
  const std::string program = "MZ\x90\0\3\0\0\0\4"s,
                    macro = "^Macro-Program (40);^Macro-Program-At-Once (40)";
  const std::string link = package("word/_rels/settings.xml.rels",
                                   "<Relationship Type=\"x/attachedTemplate\" Target=\"http://a.example/t\" "
                                   "TargetMode=\"External\"/>");
  TestCompound message;  // as Outlook saves one
  message.stream(u"__substg1.0_37010102", document, message.storage(u"__attach_version1.0_#00000000"));
  // Only the member with the macro has a wrong checksum. The case expects the same cause as for a
  // sound file, so the error must not hide the macro.
  const std::string damaged = testZip({{"[Content_Types].xml", "x"},
                                       {"word/document.xml", "x"},
                                       {.name = "word/vbaProject.bin", .data = project, .checksumError = 1}})
                                  .bytes;
  // The text with the command is the last of 32 members, and the command is split between two
  // elements, "c:\cmd" and ".exe". It is found only if the reader gets that far and joins the
  // pieces.
  std::vector<ZipMember> parts(30, {"word/a.xml", "x"});
  parts.push_back({"[Content_Types].xml", "x"});
  parts.push_back({"word/document.xml",
                   "<w:instrText> DDEAUTO c:\\cmd</w:instrText><w:instrText>.exe \"/k a\"</w:instrText>"});
  // Nine million zero bytes that pack to very little. Forty copies stand before a macro below, 360
  // MB when unpacked, and the macro must still be found.
  const std::string bomb = testAttachment("a.zip", testZip({{"a.doc", std::string(9'000'000, '\0')}}).bytes);
  // 100,000 lines of 11 characters, so 1.1 MB of plain text follow the program.
  const std::string padding = "--b\r\nContent-Type: text/plain\r\n\r\n" + copies("and so on\r\n", 100'000);
  // The cause is the whole list expected from the first "^" on, so a further sign behind it fails
  // the case as well. An empty one means that no such sign may appear.
  const struct {
    const char* what;
    std::string parts, cause;
  } cases[] = {
      {"document", testAttachment("a.doc", project), macro},
      {"package", testAttachment("a.docm", document), macro},
      {"template", testAttachment("a.dotm", document), macro},
      {"another name", testAttachment("a.doc", document), macro},
      {"no name",
       "--b\r\nContent-Type: application/octet-stream\r\nContent-Transfer-Encoding: base64\r\n\r\n" +
           base64(document),
       macro},
      {"quoted-printable", testPart("a.docm", "quoted-printable", quoted(document)), macro},
      {"binary", testPart("a.docm", "binary", document), macro},
      {"stray character", testAttachment("a.docm", document, "!"), macro},
      {"archive", testAttachment("a.zip", testZip({{"b.txt", "x"}, {"a.docm", document}}).bytes), macro},
      {"document in a document", testAttachment("a.docx", package("word/embeddings/b.docm", document)),
       macro},
      {"document as text", testAttachment("a.xml", "<binData>" + base64(project) + "</binData>"), macro},
      {"document in RTF", testAttachment("a.rtf", "{\\rtf1{\\*\\objdata " + testHex(project) + "}}"), macro},
      {"document in PDF",
       testAttachment("a.pdf", "%PDF-1.4 1 0 obj<<>>stream\n" + document + "\nendstream endobj"), macro},
      {"document in a message", testAttachment("a.msg", message.build()), macro},
      {"document that tells nothing by its name",
       testAttachment("a.zip", testZip({{"b.txt", "x"}, {"a.pub", project}}).bytes), macro},
      {"document behind bombs", copies(bomb, 40) + testAttachment("a.doc", project),
       macro + ";^Costly-Document (80)"},
      {"wrong checksum", testAttachment("a.docm", damaged), macro},
      {"harmless", testAttachment("a.docm", package("word/vbaProject.bin", testProject("Sub Sum()"))), ""},
      {"link", testAttachment("a.docx", link), "^Remote-Template (40)"},
      {"link in RTF", testAttachment("a.rtf", "{\\rtf1{\\*\\template http://a.example/t}}"),
       "^Remote-Template (40)"},
      {"command", testAttachment("a.docx", testZip(parts).bytes), "^Document-Exploit (40)"},
      {"words like a command",
       testAttachment("a.docx", package("word/_rels/document.xml", "<w:t>PowerShell, hidden</w:t>")), ""},
      {"program", testAttachment("a.doc", program), "^Document-Program (40)"},
      {"program called PDF", testAttachment("a.pdf", program), "^Document-Program (40)"},
      {"program before much text", testAttachment("a.doc", program) + padding, "^Document-Program (40)"},
      {"program, quoted", testPart("a.doc", "quoted-printable", quoted(program)), "^Document-Program (40)"},
  };
  TestHost host;
  host.context = QxCreateSpeedupContext();
  host.record.profile = "PlainCause";
  for (const auto& c : cases) {
    host.scan(
        "From: Ann <ann@a.example>\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\nHello\r\n" +
        c.parts + "--b--\r\n");
    const std::string_view cause = host.cause;
    // Without a "^" find returns npos, which substr would answer with an exception. The minimum
    // turns it into the size, and the result is empty.
    EXPECT_EQ(cause.substr(std::min(cause.size(), cause.find('^'))), c.cause) << c.what << ": " << cause;
  }
  QxReleaseSpeedupContext(host.context);
}

// What makes much work tells so, and what stands beside it is told as well.
TEST(Attachments, CostlyOnesAreSigns) {
  // Ten characters, 2.8 million times: 28 MB of objects whose dictionaries are opened and never
  // closed.
  const std::string bomb = "%PDF-1.4\n" + copies("1 0 obj<<<", 2'800'000);
  const std::string macro = testProject("Sub AutoOpen()\nShell \"powershell\"");
  TestHost host;
  host.context = QxCreateSpeedupContext();
  host.record.profile = "PlainCause";
  host.scan(
      "From: Ann <ann@a.example>\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\nHello\r\n" +
      testAttachment("a.zip", testZip({{"a.pdf", bomb}}).bytes) + testAttachment("a.doc", macro) +
      "--b--\r\n");
  // Both signs are looked for anywhere in the cause, since others may stand beside them. The macro
  // comes behind the costly archive, so the scan has to go on after it.
  for (const char* sign : {"^Costly-Document (80)", "^Macro-Program (40)"})
    EXPECT_NE(std::string(host.cause).find(sign), std::string::npos) << host.cause;
  QxReleaseSpeedupContext(host.context);
}

// Honest papers have macros, too, but can be read without them.
TEST(Attachments, PapersThatAskForTheirMacrosAreSpam) {
  const std::string harmless = "Sub Sum()", loader = "Sub AutoOpen()\nShell \"powershell\"";
  const struct {
    const char* text;
    std::string macro;
    int verdict;
  } cases[] = {
      {"please find invoice 118 attached.", harmless, QX_CLEAN},
      {"please find invoice 118 attached. Enable content to view it.", harmless, QX_SPAM},
      {"please find invoice 118 attached.", loader, QX_SPAM},
  };
  TestHost host;
  host.context = QxCreateSpeedupContext();
  for (const auto& c : cases) {
    // The headers are complete and the same in all cases, so only the sentence and the macro can
    // make the difference between the verdicts.
    const std::string mail =
        "From: Ann Miller <ann@a.example>\r\nTo: Jo <jo@b.example>\r\nSubject: Invoice 118\r\n"
        "Date: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <1.2@a.example>\r\nMIME-Version: 1.0\r\n"
        "Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\nContent-Type: text/plain\r\n\r\nDear "
        "Jo,\r\n";
    EXPECT_EQ(
        host.scan(mail + c.text + "\r\n" +
                  testAttachment("a.xlsm", package("xl/vbaProject.bin", testProject(c.macro))) + "--b--"),
        c.verdict)
        << c.text << host.cause;
  }
  QxReleaseSpeedupContext(host.context);
}

TEST(Attachments, CostLittleTimeWhateverTheyUnpackTo) {
  TestCompound file;  // its macro has 12 MB of "auto"
  const uint32_t vba = file.storage(u"VBA");
  file.stream(u"dir", testVbaDir({{"M"}}), vba);
  // One repeat has 9 bytes and unpacks to about 4 KB, so 27 KB become the 12 MB. The literal is
  // broken before "auto" because "\x10a" would be read as a single escape.
  file.stream(u"M",
              "\1" + copies("\x06\xB0\x10"
                            "auto\xF9\x3F",
                            3000),
              vba);
  const std::string macros = package("word/vbaProject.bin", file.build());
  std::vector<ZipMember> zeros, documents;
  // Each zip of spaces unpacks to 8 x 5 = 40 MB, and ten are sent. Each zip of documents holds
  // eight macro files, so with the 50 sent singly there are 50 + 20 x 8 = 210, about 2.5 GB of
  // macro text if all were unpacked.
  for (const char i : {'1', '2', '3', '4', '5', '6', '7', '8'}) {
    zeros.push_back({std::string("word/_rels/") + i + ".rels", std::string(5 << 20, ' ')});
    documents.push_back({std::string("a") + i + ".docm", macros});
  }
  zeros.push_back({"[Content_Types].xml", "x"});
  const std::string cases[] = {
      copies(testAttachment("a.docm", macros), 50) +
          copies(testAttachment("a.zip", testZip(documents).bytes), 20),
      copies(testAttachment("a.docx", testZip(zeros).bytes), 10),
  };
  TestHost host;
  host.context = QxCreateSpeedupContext();
  for (const std::string& parts : cases)
    EXPECT_LT(secondsFor([&] {
                // The sender is part of the load: 500,000 characters with 50,000 brackets that are
                // never closed.
                host.scan("From: " + copies("Abcdefgh <", 50'000) +
                          "\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n" + parts);
              }),
              10);
  QxReleaseSpeedupContext(host.context);
}

}  // namespace
