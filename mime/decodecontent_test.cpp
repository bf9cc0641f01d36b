/*
 * Checks the way from the raw body of a part to its readable text: transfer encoding first, then
 * charset, joined lines and the length limit. The limit matters most for the order of steps, as
 * files are cut before decoding and texts after it. Small parts are decoded directly with
 * decodeContent(), while longer mails are read through getTextBlock().
 */
#include <gtest/gtest.h>

#include "mime/testmail.h"

namespace {

TEST(DecodeContent, UndoesEncodingAndCharset) {
  const struct {
    const char *fields, *body;
    // A std::string, since an expected text may have a NUL in it.
    std::string decoded;
  } cases[] = {
      {"Content-Type: text/plain; charset=utf-8", "\xC3\xA9", "\xE9"},
      {"Content-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: quoted-printable",
       "=C3=\r\n=A9", "\xE9"},
      {"Content-Type: text/plain", "a\xC2\xAD", "a"},
      {"Content-Type: text/html", "a\xC2\xAD<b>", std::string("a\0<b>", 5)},
      {"Content-Type: text/plain\r\nContent-Transfer-Encoding:  base64 (x)", "w6l4\r\n", "\xE9x"},
      {"A: b", "\xC3\xA9", "\xE9"},
      {"Content-Type: message/rfc822", "\xC3\xA9", "\xC3\xA9"},
      {"Content-Type: application/x", "\r\n\xC3\xA9", "\xC3\xA9"},
      {"Content-Type: application/x; charset=utf-8", "\r\n\xC3\xA9", "\xC3\xA9"},
      {"Content-Type: text/plain; charset=utf-8; name=\"a.pdf\"", "\xC3\xA9", "\xE9"},
      {"Content-Type: application/zip; charset=utf-8; name=\"a.zip\"\r\nContent-Transfer-Encoding: base64",
       "w6l4", "\xC3\xA9x"},
      {"Content-Type: application/pdf; name=\"a.pdf\"\r\nContent-Transfer-Encoding: 8bit",
       "\x1B$B!!\x1B(B\x1B$B!!\x1B(B\x1B$B!!\x1B(B", "\x1B$B!!\x1B(B\x1B$B!!\x1B(B\x1B$B!!\x1B(B"},
      {"Content-Disposition: attachment", "\r\n\nbegin 644 a\n#86)C\n`\nend\n", "abc"},
      {"A: b", "\r\n\nbegin x a\n#86)C\n", "begin x a\n#86)C\n"},
      {"Content-Type: text/plain", "begin 644 a\n#86)C\n`\nend\n", "begin 644 a\n#86)C\n`\nend\n"},
      // As mail programs read what isn't written as it should be.
      {"Content-Type: text/plain\r\nContent-Transfer-Encoding: (x) BASE64; x",
       "-S!G,V_s.b:-G\r\n*8=\r\nIHg=", "Hello x"},
      {"Content-Type: text/plain\r\nContent-Transfer-Encoding: base64x", "SGVs", "SGVs"},
      {"Content-Type: text/plain\r\nContent-Transfer-Encoding: b", "SGVs", "SGVs"},
      {"Content-Type: text/plain\r\nContent-Transfer-Encoding: b\xE4se64", "SGVs", "SGVs"},
      {"Content-Type: text/plain\r\nContent-Tr\xE0nsfer-Encoding: 7bit\r\nContent-Transfer-Encoding: base64",
       "SGVs", "Hel"},
      {"Content-Type: text/plain\r\nContent-Transfer-Encoding: \"Quoted-Printable\"", "a=\rb=3d= \r\nc",
       "ab=c"},
      {"Content-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: X-Uuencode",
       "begin 644 a\n#86)C\n`\nend\n", "abc"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.fields);
    TestMail mail(multipart("mixed", std::string("--b\r\n") + c.fields + "\r\n\r\n" + c.body));
    BLOCKPART& part = *mail->parts.back();  // there may be a uuencoded file before it
    const TBLOCK decoded = part.decodeContent();
    // Both sides are trimmed, so a difference in blanks at the end goes unnoticed here.
    EXPECT_EQ(TBLOCK(decoded).rightTrimmed().view(), toBlock(c.decoded).rightTrimmed().view());
    // A second call must return the same bytes and not decode them again; pfDecoded sees to that.
    EXPECT_EQ(part.decodeContent().ptr, decoded.ptr);
  }
}

// Stuff that decoding drops must not use up the length limit. Were a text cut to kMaxText before
// it is decoded, "Hello" would lose its end in the first two mails.
TEST(DecodeContent, WhatIsPassedOverHidesNothing) {
  const std::string type = "Content-Type: text/plain\r\nContent-Transfer-Encoding: ";
  EXPECT_EQ(
      TestMail(type + "base64\r\n\r\nSGVs" + std::string(2 * kMaxText, '!') + "bG8=")->getTextBlock().view(),
      "Hello");
  // Each "=\r\n" is a soft line end that decodes to nothing, so three times kMaxText bytes stand
  // within one word.
  std::string text = type + "quoted-printable\r\n\r\nHel";
  for (uint32_t i = 0; i < kMaxText; ++i) text += "=\r\n";
  EXPECT_EQ(TestMail(text + "lo")->getTextBlock().view(), "Hello");
  std::string unseen = "Content-Type: text/plain; charset=utf-8\r\n\r\n";
  for (uint32_t i = 0; i < kMaxText; ++i) unseen += "\u200B";
  // The line ends alone would fill the limit, but a text that is too long is trimmed on the left
  // before it is cut.
  EXPECT_EQ(TestMail(unseen + std::string(kMaxText, '\n') + "Hello")->getTextBlock().view(), "Hello");
  // A type that isn't a text counts as a file. Its kind must be found although 2000 bytes that
  // base64 passes over stand before the content.
  EXPECT_EQ(TestMail("Content-Type: x/y\r\nContent-Transfer-Encoding: base64\r\n\r\n" +
                     std::string(2000, '!') + "JVBERi0xLjQK")
                ->fileKind,
            fkPdf);
}

TEST(DecodeContent, JoinsWordsThatLinesPart) {
  const std::string text = "\r\n\r\nVia \r\ngr \na  \r\npills \r\n\r\n-- \r\nJo";
  const std::string type = "Content-Type: text/plain; format=flowed";
  // One blank before a line end joins the lines and is dropped, so "Via ", "gr " and "a  " make
  // "Viagra  ". Two blanks keep the line end, and so does "-- ", the line above a signature.
  EXPECT_EQ(TestMail(type + "; DelSp=Yes" + text)->getTextBlock().view(), "Viagra  \r\npills\r\n-- \r\nJo");
  // Without DelSp nothing is joined. The first four bytes are the line ends that close the header.
  EXPECT_EQ(TestMail(type + text)->getTextBlock().view(), text.substr(4));
}

// The body has 1000 lines of 200 bytes. The cut keeps kMaxText bytes and one more for each "\r":
// 102400 + 1000 = 103400. The name "a.pdf" makes the second a known kind of file, which is left
// whole, while bodyLength still tells the full length of the first.
TEST(DecodeContent, CutsLongTextsOnly) {
  std::string body;
  for (int i = 0; i < 1000; ++i) body += std::string(198, 'x') + "\r\n";
  TestMail text("Content-Type: image/x\r\n\r\n" + body);
  TestMail file("Content-Type: image/x; name=\"a.pdf\"\r\n\r\n" + body);
  EXPECT_EQ(text->decodeContent().len, 103400u);
  EXPECT_TRUE(text->truncated);
  EXPECT_EQ(text->bodyLength, 200000u);
  EXPECT_EQ(file->decodeContent().len, 200000u);
  EXPECT_FALSE(file->truncated);
}

// A multipart is returned as it is, for its parts are decoded one by one.
TEST(DecodeContent, LeavesMultipartsAlone) {
  TestMail mail(multipart("mixed", "--b\r\n\r\nx"));
  EXPECT_EQ(mail->decodeContent().view(), "--b\r\n\r\nx");
}

}  // namespace
