#include <gtest/gtest.h>

#include "mime/testmail.h"

namespace {

TEST(ContentFields, TellTheKindOfContent) {
  const struct {
    const char* type;
    int32_t kind;
    const char* mimeType;
    bool anomaly = false;
  } cases[] = {
      {"text/plain", pcText, "text/plain"},
      {"TEXT", pcText, "TEXT"},
      {"image/png; type=text/plain", pcImage, "image/png"},
      {"application/octet-stream; type=\"text/plain\"", pcApplication, "application/octet-stream"},
      {"font/woff; type=\"text/plain\"", pcText, "text/plain"},
      {"x-any/html", pcText, "x-any/html"},
      {"x-any/thing", pcOther, "x-any/thing"},
      {"audio/midi", pcAudio, "audio/midi"},
      {"message/rfc822", pcMessage, "message/rfc822"},
      {"multipart/mixed", pcText, "multipart/mixed", true},
      {"text/plain; boundary=x", pcText, "text/plain", true},
      {"", pcNone, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    TestMail mail(std::string("Content-Type: text/html\r\nContent-Type: ") + c.type + "\r\n\r\nx");
    EXPECT_EQ(mail->contentKind, c.kind);
    EXPECT_EQ(mail->mimeType.view(), c.mimeType);
    EXPECT_EQ(mail.has(pfHeaderAnomaly), c.anomaly);
  }
}

TEST(ContentFields, ReadsParameters) {
  TestMail mail(
      "Content-Type: multipart/report; charset=\"utf-8 x\"; ;report-type=a;\r\n\tboundary = 'x;y'; "
      "name=\"a;b\"\r\n"
      "Content-Disposition: Attachment; filename=c\r\n"
      "Content-Id: x <id@a> y\r\n\r\nbody");
  EXPECT_EQ(mail->charset.name.view(), "utf-8");
  EXPECT_EQ(mail->reportType.view(), "a");
  EXPECT_EQ(mail->boundary.view(), "'x");  // only double quotes protect a semicolon
  EXPECT_EQ(mail->nameParam.view(), "a;b");
  EXPECT_EQ(mail->filenameParam.view(), "c");
  EXPECT_EQ(mail->contentId.view(), "id@a");
  EXPECT_TRUE(mail.has(pfAttachment));
  EXPECT_TRUE(mail.has(pfUnquotedName));
  EXPECT_EQ(mail->bodyLength, 4u);

  EXPECT_FALSE(TestMail("Content-Disposition: attachments; filename=\"c\"\r\n\r\n")
                   .has(pfAttachment | pfUnquotedName));
  EXPECT_TRUE(TestMail("Content-Disposition: inline\r\n\r\n").has(pfInline));
}

TEST(ContentFields, HeaderThatIsABodyIsAnAnomaly) {
  EXPECT_TRUE(TestMail("A: b\r\n--x\r\n").has(pfHeaderAnomaly));
  EXPECT_TRUE(TestMail("THIS is a multipart\r\n").has(pfHeaderAnomaly));
  TestMail mail("A: b\r\nC: d");  // no empty line: all is header
  EXPECT_FALSE(mail.has(pfHeaderAnomaly));
  EXPECT_EQ(mail->headerLines.count(), 2u);
  EXPECT_TRUE(mail->body.empty());
}

TEST(ContentFields, JoinsFileNamesGivenInPieces) {
  const struct {
    const char *params, *name;
  } cases[] = {
      {"filename*0*=UTF-8''%E2%82%AC; filename*1=.txt; filename*3=x", "\x80.txt"},
      {"filename*1=b; filename*0=a; filename*=''c; filename*2=d", "cd"},
      {"filename*1=b; filename*=''c; filename*0=\"a b\"", "ca bb"},
      {"filename*0=a; filename*0=x; filename*x=y; filename*1=b", "ab"},
      {"filename*=iso-8859-1'en'caf%E9%2F", "caf\xE9/"},
      {"filename*=\"utf-8''a%20b.exe\"", "a b.exe"},
      {"filename*=UTF-8''L'avis%20'd%C3%A9taill%C3%A9.pdf", "L'avis 'd\xE9taill\xE9.pdf"},
      {"filename*0*=''a; filename*1*='b'c", "a'b'c"},
      {"filename=\"a.exe\"; filename*1=x", "a.exe"},  // a piece that leads to nothing hides no name
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.params);
    TestMail mail(std::string("Content-Disposition: attachment; ") + c.params + "\r\n\r\n");
    EXPECT_EQ(mail->filenameParam.view(), c.name);
  }
}

}  // namespace
