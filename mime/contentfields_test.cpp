/*
 * Checks what a part learns from its header: the kind of content, the parameters, the file names
 * and where the body begins. Most tests run a table of odd but readable headers through TestMail
 * and compare the fields it has filled. Many expected values pin the order of the steps in
 * parseTypeParams and the way FieldParams cuts a field, so a change there shows up here as a wrong
 * boundary, kind or name.
 */
#include <gtest/gtest.h>

#include "core/testing.h"
#include "mime/testmail.h"

namespace {

TEST(ContentFields, TellTheKindOfContent) {
  // The anomaly flag is expected twice: for a multipart without a boundary, which becomes a text,
  // and for a text that has one.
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
      {"charset=utf-8", pcText, ""},
      {"audio/midi", pcAudio, "audio/midi"},
      {"message/rfc822", pcMessage, "message/rfc822"},
      {"multipart/mixed", pcText, "multipart/mixed", true},
      {"text/plain; boundary=x", pcText, "text/plain", true},
      {"", pcNone, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    // The second field must not count. Even an empty first one hides it, hence pcNone in the last
    // case.
    TestMail mail(std::string("Content-Type: ") + c.type + "\r\nContent-Type: text/html\r\n\r\nx");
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
  // The charset is cut to its first word.
  EXPECT_EQ(mail->charset.name.view(), "utf-8");
  EXPECT_EQ(mail->reportType.view(), "a");
  EXPECT_EQ(mail->boundary.view(), "'x");  // only double quotes protect a semicolon
  EXPECT_EQ(mail->nameParam.view(), "a;b");
  EXPECT_EQ(mail->filenameParam.view(), "c");
  EXPECT_EQ(mail->contentId.view(), "id@a");
  EXPECT_TRUE(mail.has(pfAttachment));
  // Comes from `filename=c`; the other name is quoted and would not set it.
  EXPECT_TRUE(mail.has(pfUnquotedName));
  EXPECT_EQ(mail->bodyLength, 4u);

  // A longer word than "attachment" is no attachment, and a quoted file name leaves the other flag
  // unset. Either flag would fail this.
  EXPECT_FALSE(TestMail("Content-Disposition: attachments; filename=\"c\"\r\n\r\n")
                   .has(pfAttachment | pfUnquotedName));
  EXPECT_TRUE(TestMail("Content-Disposition: inline\r\n\r\n").has(pfInline));
}

// What isn't written as it should be is read as mail programs read it.
TEST(ContentFields, ReadsParametersLeniently) {
  // In "charset=c d boundary=b" the value runs on over "d", as no equals sign follows it, and
  // stops before "boundary". In "b (x; charset=c" the parenthesis is never closed, so it is part
  // of the value, which ends at the semicolon.
  const struct {
    const char *type, *boundary;
  } cases[] = {
      {"multipart/mixed; boundary=\"b\"; boundary=\"c\"", "b"},
      {"multipart/mixed; boundary=\"b\" (x)", "b"},
      {"multipart/mixed (x; boundary=a); boundary = b (x)", "b"},
      {"multipart/mixed; boundary=b (x; charset=c", "b (x"},
      {"multipart/mixed boundary=\"b\"x; charset=c", "b"},
      {"multipart/mixed; charset=c d boundary=b", "b"},
      {"multipart/mixed, x;; =y; boundary=b c; d", "b c"},
      {"multipart/mixed; boundary=\"b; charset=c", "b; charset=c"},
      {"multipart/mixed; boundary=\" b\\n\\\"d \"", " bn\"d"},
      {"multipart/mixed; boundary*=us-ascii''%62", "b"},
      {"multipart/mixed; boundary*1=\"c\"; boundary*0*=us-ascii''%62; boundary=d", "bc"},
      {"multipart/mixed; boundary=\"\"", ""},
      {"\"multipart/mixed\"; boundary=\"b\"", "b"},
      {"Boundary=b", "b"},
      {"multipart/mixed; b\xF6undary=fake; boundary=b", "b"},
      {"multipart/mixed; boundary=b\r\nContent-T\xFFpe: multipart/mixed; boundary=c", "b"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    // The blank before the colon is there on purpose: the field must be found all the same.
    TestMail mail(std::string("Content-Type : ") + c.type + "\r\n\r\n");
    EXPECT_EQ(mail->boundary.view(), c.boundary);
    // "Boundary=b" begins with a parameter, so it has no type, yet its boundary is read.
    EXPECT_EQ(mail->mimeType.view(), c.type[0] == 'B' ? "" : "multipart/mixed");
  }
}

TEST(ContentFields, MayHaveNuls) {
  // The length is given because a plain C string would end at the first NUL. The 31 bytes reach to
  // the "x" of the body.
  TestMail mail(std::string("Content-T\0ype: text/ht\0ml\0\r\n\r\nx", 31));
  EXPECT_EQ(mail->mimeType.view(), "text/html");
  EXPECT_EQ(mail->body.view(), "x");
}

TEST(ContentFields, TheHeaderEndsAtItsEmptyLineOrElseBeforeAText) {
  // With an empty line, even "<!--" before it belongs to the header. Without one, the body begins
  // at the first line that can't be a field, such as "<p>", a web address or "C". Line ends may be
  // "\n", "\r\n" or have stray "\r" among them.
  const struct {
    const char *text, *body;
  } cases[] = {
      {"A: b\r\n c\r\n\r\nd", "d"},
      {"A: b\r\n<!--\r\n  c\r\n\r\nd", "d"},
      {"A: b\r\n<p>\r\n  c\r\n", "<p>\r\n  c"},
      {"From a@b\nA: b\nhttp://c/\n", "http://c/"},
      {"A: b\r\r\nC: d\r\r\n\r\r\ne", "e"},
      {"A: b\r\r<p>\n\ne", "e"},
      {"A: b\n\rC: d\n\r\ne", "e"},
      {"A\r\n : b\r\nC\r\nd", "C\r\nd"},
      {"text", "text"},
  };
  for (const auto& c : cases) EXPECT_EQ(TestMail(c.text)->body.view(), c.body) << c.text;
}

// Takes minutes when each line looks at all that follows it.
TEST(ContentFields, ManyBlankLinesMayFollowTheHeader) {
  std::string text = "A: b\nC\n";
  for (int i = 0; i < 200'000; ++i) text += " \n";
  // The limit is in seconds. It is wide enough for slow machines but not for a time that grows
  // with the square of the 200,000 lines.
  EXPECT_LT(secondsFor([&] { EXPECT_EQ(TestMail(text)->body.view(), "C"); }), 4);
}

TEST(ContentFields, HeaderThatIsABodyIsAnAnomaly) {
  // A line like "--x" where a field should be counts as body and sets the flag.
  EXPECT_TRUE(TestMail("A: b\r\n--x\r\n").has(pfHeaderAnomaly));
  EXPECT_TRUE(TestMail("THIS is a multipart\r\n").has(pfHeaderAnomaly));
  TestMail mail("A: b\r\nC: d");  // no empty line: all is header
  EXPECT_FALSE(mail.has(pfHeaderAnomaly));
  EXPECT_EQ(mail->headerLines.count(), 2u);
  EXPECT_TRUE(mail->body.empty());
}

TEST(ContentFields, JoinsFileNamesGivenInPieces) {
  // Pieces are joined by number, not by place, and end at the first gap: after 0 and 1, piece 3 is
  // left out. Of two pieces with one number the first counts. A name with a bare star goes before
  // the pieces, and the pieces before a plain name. An empty one gives way to the next, so
  // "filename*=; filename=b" gives "b".
  const struct {
    const char *params, *name;
  } cases[] = {
      {"filename*0*=UTF-8''%E2%82%AC; filename*1=.txt; filename*3=x", "\x80.txt"},
      {"filename*1=b; filename*0=a; filename*=''c; filename*2=d", "c"},
      {"filename*1=b; filename*=''c; filename*0=\"a b\"", "c"},
      {"filename*0=a; filename*0=x; filename*x=y; filename*1=b", "ab"},
      {"filename*=iso-8859-1'en'caf%E9%2F", "caf\xE9/"},
      {"filename*=\"utf-8''a%20b.exe\"", "a b.exe"},
      {"filename*=UTF-8''L'avis%20'd%C3%A9taill%C3%A9.pdf", "L'avis 'd\xE9taill\xE9.pdf"},
      {"filename*0*=''a; filename*1*='b'c", "a'b'c"},
      {"filename*0=\"a\"; filename*0*=b; filename=c", "a"},
      {"filename*-1=a; filename*=; filename=b", "b"},
      {"filename=\"a.exe\"; filename*1=x", "a.exe"},  // a piece that leads to nothing hides no name
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.params);
    TestMail mail(std::string("Content-Disposition: attachment; ") + c.params + "\r\n\r\n");
    EXPECT_EQ(mail->filenameParam.view(), c.name);
  }
}

}  // namespace
