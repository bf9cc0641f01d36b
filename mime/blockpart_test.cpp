/*
 * Checks on short literal mails how header fields are found, which blanks before a header are
 * dropped, and that a cleared part is like a new one. TestMail parses its text as it is built, so
 * the tests read the part's fields at once. Lookups go by the whole name in any case, and the
 * first field of a name wins.
 */
#include "mime/blockpart.h"

#include <gtest/gtest.h>

#include "mime/testmail.h"

namespace {

TEST(BlockPart, FindsHeaderFields) {
  TestMail mail(
      "Subject: one\r\nA : blank\r\nSUBJECT:\ttwo\r\n  folded\r\nQ: 'a \"b' \r\nR: \"a'\r\nno "
      "colon\r\nS: \"\r\n\r\n");
  TBLOCK value = toBlock("untouched");
  // A mere beginning of a name finds nothing, and a miss leaves the value as it was.
  EXPECT_EQ(mail->headerFieldIndex(toBlock("Subjec"), value), -1);
  EXPECT_EQ(value.view(), "untouched");
  EXPECT_EQ(mail->headerFieldIndex(toBlock("A"), value), 1);
  EXPECT_EQ(value.view(), "blank");
  EXPECT_EQ(mail->headerFieldIndex(toBlock("subject"), value), 0);
  EXPECT_EQ(value.view(), "one");
  EXPECT_EQ(mail->findHeaderValue("Q").view(), "a \"b");
  EXPECT_EQ(mail->findHeaderValue("R").view(), "\"a'");
  EXPECT_EQ(mail->findHeaderValue("S").view(), "\"");

  // The last byte of a letter is no blank.
  EXPECT_EQ(TestMail("A: voil\xC3\xA0 \xA0\r\n\r\n")->findHeaderValue("A").view(), "voil\xC3\xA0");
  EXPECT_EQ(TestMail(multipart("mixed", "--b\r\n\r\nvoil\xC3\xA0\r\n--b--")).part(0).body.view(), "voil\xE0");

  TBLOCKVECT values;
  mail->findHeaderValues(toBlock("Subject"), values);
  mail->findHeaderValues(toBlock("ALL"), values);
  ASSERT_EQ(values.count(), 2u + 7);
  EXPECT_EQ(values[0].view(), "one");
  EXPECT_EQ(values[1].view(), "two folded");
  // The two subjects come first, so index 7 is the sixth of the seven header lines.
  EXPECT_EQ(values[7].view(), "no colon");
}

TEST(BlockPart, DropsBlanksBeforeAHeader) {
  // The first line of any other text that begins with a blank continues nothing.
  EXPECT_EQ(TestMail(" \r\nContent-Type: image/png\r\n\r\nx")->mimeType.view(), "image/png");
  EXPECT_EQ(TestMail("  Received: a\r\n\r\nx")->findHeaderValue("Received").view(), "a");
  EXPECT_EQ(TestMail(" Subject: a\r\n\r\nx")->headerLines.count(), 0u);
}

TEST(BlockPart, ClearMakesItNew) {
  TestMail mail("Content-Type: multipart/mixed; boundary=b; name=a.zip\r\n\r\n--b\r\n\r\nx");
  mail->archiveListing = "@";
  mail->clear();
  EXPECT_EQ(mail->contentKind, pcNone);
  EXPECT_EQ(mail->multipartType, mtNone);
  EXPECT_EQ(mail->archiveListing, "");
  EXPECT_TRUE(mail->fileName.empty());
  EXPECT_EQ(mail->flags, 0u);
  EXPECT_EQ(mail->headerLines.count(), 0u);
  // A cleared part is its own message again.
  EXPECT_EQ(mail->message, mail.operator->());
}

}  // namespace
