/*
 * Each test builds a small message, most with the multipart helper, lets TestMail parse it and
 * then compares the resulting part tree, flags, file names and file kinds. Parts are numbered in
 * the order in which parsing finishes them, so a nested multipart comes after its children and
 * index 0 is the innermost first part. Table tests run one check over many rows, where
 * neighbouring rows often differ in a single detail that decides the result.
 */
#include <gtest/gtest.h>

#include "mime/testmail.h"

using namespace std::string_literals;

namespace {

// A blank behind the delimiter, as in "--b ", is tolerated, but "--bc" is no delimiter and stays
// in the text of the second part. The preamble makes no part, while what follows "--b--" becomes
// the third one, marked pfEpilogue. The line break before a delimiter belongs to the delimiter,
// hence "one" without CRLF.
TEST(Multipart, SplitsTheBody) {
  TestMail mail(multipart("mixed",
                          "preamble\r\n--b\r\n\r\none\r\n--b \r\nContent-Type: text/html\r\n\r\ntwo\r\n\r\n"
                          "--bc\r\n--b--\r\n \r\nafter\r\n"));
  ASSERT_EQ(mail->parts.size(), 3u);
  EXPECT_EQ(mail->children.size(), 3u);
  EXPECT_EQ(mail->multipartType, mtMixed);
  EXPECT_EQ(mail->multipartSubtype.view(), "mixed");
  EXPECT_EQ(mail.part(0).body.view(), "one");
  EXPECT_EQ(mail.part(0).parent, mail.operator->());
  EXPECT_EQ(mail.part(1).partText.view(), "Content-Type: text/html\r\n\r\ntwo\r\n\r\n--bc");
  EXPECT_EQ(mail.part(2).partText.view(), " \r\nafter");
  EXPECT_EQ(mail.part(2).flags & pfEpilogue, pfEpilogue);
  EXPECT_TRUE(mail.has(pfNoEmptyLine));
  EXPECT_FALSE(mail.has(pfOddStructure));
  EXPECT_EQ(mail->mediaTypes.count(), 2u);
}

// A part of a digest that names no type is a message, so the first is fkMail. The second names
// text/plain, which overrides that default and makes it the text block.
TEST(Multipart, DigestsHoldMessages) {
  TestMail mail(multipart("digest", "--b\r\n\r\nSubject: 1\r\n--b\r\nContent-Type: text/plain\r\n\r\n2"));
  EXPECT_EQ(mail.part(0).fileKind, fkMail);
  EXPECT_EQ(mail->getTextBlock().view(), "2");
}

// Without any delimiter a body that has text is read as plain text, so that its content isn't
// lost. An empty body has nothing to show and stays a multipart.
TEST(Multipart, WithoutParts) {
  TestMail none(multipart("mixed", "no delimiter"));
  EXPECT_EQ(none->contentKind, pcNone);
  EXPECT_EQ(none->getTextBlock().view(), "no delimiter");
  EXPECT_EQ(TestMail(multipart("mixed", ""))->contentKind, pcMultipart);
}

TEST(Multipart, MarksWhatEndsWrongly) {
  // The length matters: 1025 bytes in an unclosed plain last part raise pfLongLastPart, while the
  // 1022 of text.substr(3) do not. HTML gets no such flag, but counts as truncated unless a line
  // break ends it. "--b--" with text on the same line closes nothing, so the part goes on; with a
  // line break behind it, the long text is an epilogue and the structure is odd.
  const std::string text(1025, 'x'), html = "--b\r\nContent-Type: text/html\r\n\r\n", plain = "--b\r\n\r\n";
  const struct {
    std::string body;
    uint32_t flags;
    bool truncated;
  } cases[] = {
      {html + text, 0, true},
      {html + text + "\r\n", 0, false},
      {plain + text, pfLongLastPart, false},
      {plain + text.substr(3), 0, false},
      {"--b\r\nContent-Disposition: attachment\r\n\r\n" + text, pfLongLastPart, true},
      {plain + "\r\n\r\n--b--" + text, pfLongLastPart, false},
      {plain + "\r\n\r\n--b--\r\n" + text, pfOddStructure, false},
      {"This is a multi-part message in MIME format.\r\n--b--", pfMultipartText, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.body.substr(0, 60));
    TestMail mail(multipart("mixed", c.body));
    // Masks the bits that only tell how far parsing has come; any other flag that a row doesn't
    // list fails the test.
    EXPECT_EQ(mail->flags & ~(pfParsed | pfDecoded | pfRead), c.flags);
    EXPECT_EQ(mail.part(0).truncated, c.truncated);
  }
}

TEST(Multipart, KnowsNestedAlternatives) {
  // Gives four parts: the two children of the related part at 0 and 1, that part at 2, and the
  // empty alternative at 3.
  const std::string inner =
      "--b\r\nContent-Type: multipart/related; boundary=c\r\n\r\n"
      "--c\r\nContent-Type: text/html\r\n\r\nx\r\n\r\n--c\r\n\r\ny\r\n\r\n--c--\r\n\r\n";
  TestMail mail(multipart("alternative",
                          inner + "--b\r\nContent-Type: multipart/alternative; boundary=d\r\n\r\n--d--"));
  ASSERT_EQ(mail->parts.size(), 4u);  // children come before their multipart
  EXPECT_EQ(mail.part(0).parent, &mail.part(2));
  EXPECT_EQ(mail.part(1).parent, &mail.part(2));
  EXPECT_TRUE(mail.part(2).flags & pfRelatedChild);
  EXPECT_FALSE(mail.has(pfOddStructure));  // an alternative without parts is none

  EXPECT_TRUE(TestMail(multipart("alternative", "--b\r\n" + multipart("alternative", "") + "--b--"))
                  .has(pfOddStructure));
}

TEST(Multipart, StopsAtADepth) {
  std::string text;
  // Every level has its own boundary and none is closed, so the text asks for 20000 nested levels.
  // The tree must still end at 64 parts, however deep the input goes.
  for (int i = 0; i < 20000; ++i) {
    const std::string boundary = std::to_string(i);
    text += "Content-Type: multipart/mixed; boundary=x" + boundary + "\n\n--x" + boundary + "\n";
  }
  TestMail mail(text);
  ASSERT_EQ(mail->parts.size(), 64u);
  EXPECT_EQ(mail.part(0).contentKind, pcNone);
  EXPECT_EQ(mail->textPart, &mail.part(0));  // what lies deeper is examined as text
}

TEST(Multipart, KeepsOfVeryManyPartsTheLastOnesTogether) {
  std::string body;
  for (int i = 0; i < 5000; ++i) body += "--b\nx\n";
  TestMail many(multipart("mixed", body));
  EXPECT_EQ(many->parts.size(), 5000u);
  EXPECT_FALSE(many.has(pfManyParts));
  // Brings the body to 170000 delimiters. The first 5000 parts stay separate and the remainder
  // becomes one more, hence 5001; exactly 5000 is still within the limit and sets no flag.
  for (int i = 0; i < 165'000; ++i) body += "--b\nx\n";
  TestMail tooMany(multipart("mixed", body));
  EXPECT_EQ(tooMany->parts.size(), 5001u);
  EXPECT_TRUE(tooMany.has(pfManyParts));
}

TEST(FileName, IsDecodedAndUnquoted) {
  const struct {
    // An empty filename falls back to name, and a description counts only when it looks like a
    // file name and no name is given. A "begin" line names the file only with a valid octal mode
    // and encoded data behind it. Invisible and direction-changing characters, backslashes, and
    // trailing dots, blanks or "::$data" are dropped, so the extension is the one that takes
    // effect. One literal is split because \xAE would otherwise take the following "e" as another
    // hex digit.
    const char *fields, *body, *name, *extension;
  } cases[] = {
      {"Content-Disposition: x; filename=\"a.b.TXT \"", "", "a.b.TXT", "TXT"},
      {"Content-Type: x; name=a.b\r\nContent-Disposition: x; filename=", "", "a.b", "b"},
      {"Content-Type: x; name==?utf-8?q?=22=C3=A9.=20exe=22?=", "", "\xE9. exe", "exe"},
      {"Content-Type: x; name=\"nodot\"", "", "nodot", ""},
      {"Content-Type: x; name=\"a.b\"", "\r\n\r\nBegin 644 c d.uu\r\nM", "a.b", "b"},
      {"Content-Disposition: attachment", "\r\n\r\nBegin 644 c d.uu\r\n#86)C", "c d.uu", "uu"},
      {"A: b", "begin 644 a.b\r\nsee www.x", "", ""},
      {"Content-Transfer-Encoding: base64", "begin 644 a.b\r\n#86)C", "", ""},
      {"Content-Type: x; name=\"a.e\\xe\"", "begin 644 \r\n#86)C", "a.exe", "exe"},
      {"Content-Type: x; name=\"a.exe. .\"", "", "a.exe", "exe"},
      {"Content-Type: x; name=\"a.exe.::$data\"", "", "a.exe", "exe"},
      {"Content-Type: x; name=\"=?utf-8?q?a=E2=80=AEfdp.exe=E2=80=AC?=\"", "", "afdp.exe", "exe"},
      {"Content-Disposition: filename=\"=?utf-8?q?a_b.exe_?=\"", "", "a b.exe", "exe"},
      {"Content-Type: x; name=\"a.e\xE2\x80\x8Bxe\"", "", "a.exe", "exe"},
      {"Content-Type: x; name=\"\xC3\xA9.\xE2\x80\xAE"
       "exe\"",
       "", "\xE9.exe", "exe"},
      {"A: b", "begin 648 x\r\n", "", ""},
      {"A: b", "begin  64 x\r\n", "", ""},
      {"Content-Type: x/y\r\nContent-Description: plan.exe", "", "plan.exe", "exe"},
      {"Content-Type: x/y\r\nContent-Description: A plan. See below", "", "", ""},
      {"Content-Type: x/y; name=a.b\r\nContent-Description: plan.exe", "", "a.b", "b"},
      {"A: b", "begin 6", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.fields);
    TestMail mail(std::string(c.fields) + "\r\n\r\n" + c.body);
    EXPECT_EQ(mail->fileName.view(), c.name);
    EXPECT_EQ(mail->extension.view(), c.extension);
    // Expected names hold é as the single byte \xE9. One such name was an encoded word without
    // quotes, the other was quoted; neither may count as unquoted.
    EXPECT_FALSE(mail.has(pfUnquotedName) && mail->fileName.view().find('\xE9') != std::string_view::npos);
  }
}

TEST(FileKind, ComesFromBase64ThenFromTheName) {
  const struct {
    // The start of the base64 text outranks the name, even with changed case or with blanks and
    // line breaks inside. Where it tells nothing, as with "AAAA", the type and then the last
    // extension decide: "a.exe.txt" is no program.
    const char *name, *type, *body;
    int32_t kind;
  } cases[] = {
      {"a.txt", "x", "JVBERi0x LjQK", fkPdf},
      {"a.txt", "x", "jvberi0x\r\nLjQK", fkPdf},
      {"a", "x", "UEsDBBQA", fkZip},
      {"a", "x", "UEsDBAoA", fkZip},
      {"a", "x", "UmFyIRoH", fkZip},
      {"a.MP3", "x", "TEFNRTMuOT", fkMp3},
      {"a.mp4", "x", "TEFNRTMuOT", fkNone},
      {"a", "x", "e1xydGYx", fkRtf},
      {"a", "x", "e1xydZYx", fkNone},
      {"a", "x", "N3q8\r\nryccAA", fk7z},
      {"a.pdf", "x", "TVpx", fkExe},
      {"a.pdf", "x", "TVqQ", fkExe},
      {"a", "x", "TVRo", fkNone},
      {"a.HTML", "x", "AAAA", fkHtml},
      {"a.shtml", "x", "AAAA", fkHtml},
      {"a.pdf", "text/html", "AAAA", fkHtml},
      {"a.pdf", "message/rfc822", "AAAA", fkMail},
      {"a.tgz", "x", "AAAA", fkGzip},
      {"a.VBS", "x", "AAAA", fkScript},
      {"a.xz", "x", "AAAA", fkXz},
      {"a.exe.txt", "x", "AAAA", fkNone},
      {"a.docx", "x", "AAAA", fkNone},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.name) + " " + c.type + " " + c.body);
    const auto mail = [&](const char* encoding) {
      return std::string("Content-Type: ") + c.type + "; name=\"" + c.name +
             "\"\r\nContent-Transfer-Encoding: " + encoding + "\r\n\r\n" + c.body;
    };
    EXPECT_EQ(TestMail(mail("BASE64"))->fileKind, c.kind);
    // The same body under another encoding must not be taken for base64, however much it looks
    // like it.
    EXPECT_FALSE(TestMail(mail("quoted-printable")).has(pfBase64));
  }
}

TEST(FileKind, ComesFromTheFirstBytesInAnyEncoding) {
  const struct {
    const char* fields;
    // A std::string, since one row holds a zero byte, which would end a C string; its literal
    // needs the s suffix for the same reason. That row is a program, while "MZ is short for" is
    // mere words and leaves the decision to the name. The tar mark counts at offset 257, not at
    // the start.
    std::string body;
    int32_t kind;
  } cases[] = {
      {"Content-Type: x; name=a\r\nContent-Transfer-Encoding: quoted-printable", "=50K=03=04", fkZip},
      {"Content-Type: x; name=a\r\nContent-Transfer-Encoding: binary", "PK\3\4", fkZip},
      {"Content-Type: x; name=a\r\nContent-Transfer-Encoding: base64", "!\r\nUEsDBBQA", fkZip},
      {"Content-Type: x; name=a\r\nContent-Transfer-Encoding: base64", "*0M8R4KGxGuEA", fkOle},
      {"Content-Disposition: attachment", "begin 644 a.doc\r\n$4$L#!```\r\n`\r\nend", fkZip},
      {"Content-Type: x; name=a.doc", "{\\rtf1", fkRtf},
      {"Content-Type: x; name=a.doc", "MZ\x90\0\3"s, fkExe},
      {"Content-Type: x; name=a.doc", "MZ is short for", fkOle},
      {"Content-Type: x; name=a.mp3\r\nContent-Transfer-Encoding: base64", "SUQzAwAA", fkMp3},
      {"Content-Type: x; name=a.mp3\r\nContent-Transfer-Encoding: base64", "//uQRAAA", fkMp3},
      {"Content-Type: x; name=a", "%PDF-2.0", fkPdf},
      {"Content-Type: x; name=a", std::string(257, 'a') + "ustar", fkTar},
      {"Content-Type: application/pdf", "x %PDF-1.7", fkPdf},
      {"Content-Type: application/x", "PK\3\4", fkZip},
      {"Content-Type: text/plain; name=a.pdf", "x %PDF-1.7", fkPdf},
      {"Content-Type: text/plain", "PK\3\4", fkNone},  // what readers see as text
  };
  for (const auto& c : cases)
    EXPECT_EQ(TestMail(std::string(c.fields) + "\r\n\r\n" + c.body)->fileKind, c.kind) << c.fields << c.body;
}

TEST(FileKind, ImagesTellTheirSize) {
  // The few bytes given here are enough for the size, with no image data behind them. Unequal
  // sides would reveal a swap of width and height.
  TestMail mail("Content-Type: image/gif\r\nContent-Transfer-Encoding: base64\r\n\r\nR0lGODlhEAAgAPAA");
  EXPECT_EQ(mail->imageKind, 'G');
  EXPECT_EQ(mail->imageWidth, 16u);
  EXPECT_EQ(mail->imageHeight, 32u);
}

TEST(Charset, IsInheritedFromTheMessage) {
  // The part has no header of its own, so its charset can only come from the multipart around it.
  TestMail mail("Content-Type: multipart/mixed; boundary=b; charset=Unicode\r\n\r\n--b\r\n\r\nx");
  EXPECT_EQ(mail.part(0).charset.name.view(), "Unicode");
}

}  // namespace
