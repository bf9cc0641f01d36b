/*
 * Builds small messages as strings, parses them and checks what BLOCKMSG makes of them: which
 * parts become the main text and page, how texts are joined and cut, which files are listed and
 * what a report says. The last two tests read a second message into the same object after clear(),
 * and read from a file, present or not.
 */
#include "mime/blockmsg.h"

#include <gtest/gtest.h>

#include <cstdio>

#include "core/testing.h"
#include "mime/testmail.h"

namespace {

// The two line ends behind the body keep it apart from the next delimiter. No closing one is
// written here; a test that needs it adds --b-- itself.
std::string part(const std::string& fields, const std::string& body) {
  return "--b\r\n" + fields + "\r\n\r\n" + body + "\r\n\r\n";
}

// attached starts with a line end, so it goes behind another field, as in plain + attached; a
// parameter is put straight behind the type.
const std::string plain = "Content-Type: text/plain", html = "Content-Type: text/html",
                  attached = "\r\nContent-Disposition: attachment";

// Of alternatives the last text with something in it counts: 1, 2 and a blank one give 2. Where
// related parts begin with a page, that page counts, unless start names another. Mixed texts are
// joined by an empty line, and when one of them is HTML, they all go to the page and the plain
// text stays empty: 1, 2 and 4 give one page, without the attached 3.
TEST(BlockMsg, ChoosesTheMainParts) {
  const struct {
    const char* what;
    std::string message, text, html;
  } cases[] = {
      {"a single part", plain + "\r\n\r\n\r\n \tone \r\n", "one", ""},
      {"no type", "A: b\r\n\r\none", "one", ""},
      {"any type", "Content-Type: x/y\r\n\r\none", "one", ""},
      {"an image", "Content-Type: image/png\r\n\r\none", "", ""},
      {"HTML as plain text", plain + "\r\n\r\n\r\n<HTML>", "", "<HTML>"},
      {"both", multipart("alternative", part(plain, "one") + part(html, "two")), "one", "two"},
      {"the last alternative",
       multipart("alternative", part(plain, "1") + part(plain, "2") + part(plain, "")), "2", ""},
      {"all texts otherwise",
       multipart("x", part(plain, "1 ") + part(plain, "") + part("Content-Type: text/x", "2") +
                          part("Content-Type: text/calendar", "3")),
       "1\r\n\r\n2", ""},
      {"plain texts beside HTML",
       multipart("mixed", part(plain, "1") + part(html, "2") + part(plain + attached, "3") + part(html, "4")),
       "", "1\r\n\r\n2\r\n\r\n4"},
      {"texts in an alternative",
       multipart("alternative",
                 part(plain, "1") + part("Content-Type: multipart/mixed; boundary=c",
                                         "--c\r\n" + html + "\r\n\r\n2\r\n--c\r\n" + html + "\r\n\r\n3")),
       "1", "2\r\n\r\n3"},
      {"what comes first of related parts",
       multipart("related", part(html, "1") + part(html, "2") + part(plain, "3")), "3", "1"},
      {"but for another start",
       multipart("related; start=\"<a>\"", part(html, "1") + part(html + "\r\nContent-ID: <a>", "2")), "",
       "2"},
      {"attachments only for want of others",
       multipart("alternative", part(html, "1") + part(html + attached, "2") + part(plain + attached, "3")),
       "3", "1"},
      {"related parts without a page", multipart("related", part(plain, "1") + part(html, "2")), "",
       "1\r\n\r\n2"},
      {"no file that is called a text",
       multipart("mixed", part(plain, "1") + part(plain, "%PDF-1.4") + part(html + "; name=a", "%PDF-1.4")),
       "1\r\n\r\n%PDF-1.4", ""},
      {"an encoded blank",
       multipart("mixed", part(plain + "\r\nContent-Transfer-Encoding: base64", "DQo=") + part(plain, "1")),
       "1", ""},
      {"mail for phones", multipart("related", part("Content-Type: text/x-amp-html", "1")), "", "1"},
      {"no mail for phones",
       multipart("alternative", part(plain, "1") + part("Content-Type: text/x-amp-html", "2")), "1", ""},
      {"no attachment", multipart("mixed", part(plain + attached, "1") + part(plain, "2")), "2", ""},
      {"but for want of others",
       multipart("mixed", part("Content-Type: x/plain" + attached, "1") + part(html + attached, "2")), "1",
       ""},
      {"or its HTML", multipart("mixed", part("Content-Type: x/y; name=\"a.htm\"" + attached, "1")), "", "1"},
      {"no attached multipart",
       multipart("mixed", part("Content-Type: multipart/html; boundary=c" + attached,
                               "--c\r\nContent-Type: image/png\r\n\r\n<p>\r\n--c--")),
       "", ""},
      {"no epilogue", multipart("mixed", "--b--\r\n" + plain + "\r\n\r\n1"), "", ""},
      {"text behind a uuencoded line", "A: b\r\n\r\nbegin 644 a\n#86)C\nx", "begin 644 a\n#86)C\nx", ""},
      {"the same in HTML", multipart("alternative", part(plain, "1") + part(html, "begin 644 a\n#86)C\n<b>")),
       "1", "begin 644 a\n#86)C\n<b>"},
      {"an untyped part", multipart("alternative", part("A: b", "1") + part(html, "2")), "1", "2"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestMail mail(c.message);
    EXPECT_EQ(mail->getTextBlock().view(), c.text);
    EXPECT_EQ(mail->getHtmlBlock().view(), c.html);
  }
}

TEST(BlockMsg, JoinsNoMoreThanOneTextMayHold) {
  // Two of these are already 2 bytes over the limit: 51201 twice is 102402.
  const std::string text = part(plain, std::string(kMaxText / 2 + 1, 'x'));
  // The first text whole, 51201, the line ends between them, 4, and 51199 of the second make
  // 102404. So the limit holds for the texts without what joins them, and the third adds nothing.
  EXPECT_EQ(TestMail(multipart("mixed", text + text + text))->getTextBlock().len, kMaxText + 4);
  // With a page behind them the texts go to the HTML block. Uncut they would be 153603 bytes; the
  // block stays at 13 over the limit.
  EXPECT_EQ(TestMail(multipart("mixed", text + text + text + part(html, "2")))->getHtmlBlock().len,
            kMaxText + 13);
}

TEST(BlockMsg, ListsAttachments) {
  TestMail mail(multipart("mixed", part(plain, "1") + part(plain + attached, "2") +
                                       part("Content-Disposition: inline", "3") + "--b--"));
  ASSERT_EQ(mail->attachments.size(), 2u);
  // Last first, so the inline part 2 comes before the attached part 1. Part 0 is neither and isn't
  // listed.
  EXPECT_EQ(mail->attachments[0], &mail.part(2));
  EXPECT_EQ(mail->attachments[1], &mail.part(1));
}

TEST(BlockMsg, ListsAUuencodedFileBesideItsText) {
  TestMail mail("\r\nbegin 644 a.exe\n#86)C\n`\nend\nhello");
  ASSERT_EQ(mail->attachments.size(), 1u);
  BLOCKPART& file = *mail->attachments[0];
  EXPECT_EQ(file.fileName.view(), "a.exe");
  EXPECT_EQ(file.fileKind, fkExe);
  // The # that begins the data line says three bytes; the four characters behind it hold them.
  EXPECT_EQ(file.decodeContent().view(), "abc");
  EXPECT_NE(mail->textPart, &file);
  EXPECT_TRUE(mail->getTextBlock().view().ends_with("hello"));
}

TEST(BlockMsg, ListsUuencodedFilesBehindText) {
  const std::string file = "begin 644 a.exe\n#86)C\n`\nend\n";
  EXPECT_EQ(TestMail("A: b\n\nhello\n" + file + "and\n" + file)->attachments.size(), 2u);
  // A begin line alone makes no file; what follows here are ordinary words.
  EXPECT_TRUE(TestMail("A: b\n\nhello\nbegin 644 words\nof a story\n")->attachments.empty());
  std::string many = "A: b\n\nhello\n";
  for (int i = 0; i < 200; ++i) many += file;
  EXPECT_TRUE(TestMail(many).has(pfOddStructure));
}

TEST(BlockMsg, ReadsTheFirstDeliveryReport) {
  const std::string type = "Content-Type: message/delivery-status";
  TestMail mail(
      multipart("report", part(plain, "1") + part(type, "Status: 5.1.1") + part(type, "Status: 5.2.2")));
  EXPECT_TRUE(mail.has(pfDsn));
  // 511 is from the first report; 522 would mean that the second had replaced it.
  EXPECT_EQ(mail->dsn.statusCode, 511);
  EXPECT_FALSE(TestMail(plain + "\r\n\r\nStatus: 5.1.1").has(pfDsn));
}

TEST(BlockMsg, IsReused) {
  TestMail mail(multipart("report; report-type=x", part(plain, "1") + part(html + attached, "2")));
  const std::string second = plain + "\r\n\r\nagain" + std::string(3, '\0');
  // The message is already parsed, so this must change nothing. A line added to the old one would
  // make 2 below.
  mail->parseHeader(toBlock(second));  // comes too late
  EXPECT_EQ(mail->parts.size(), 2u);
  EXPECT_EQ(mail->headerLines.count(), 1u);

  mail->clear();
  EXPECT_TRUE(mail->parts.empty());
  EXPECT_TRUE(mail->reportType.empty());
  mail->parse(toBlock(second));
  ASSERT_EQ(mail->parts.size(), 1u);
  // clear() keeps the pointer that the constructor set, and a message without other parts lists
  // itself.
  EXPECT_EQ(mail.part(0).message, &mail.part(0));
  EXPECT_EQ(mail->getTextBlock().view(), "again");
  // Eight bytes of body were given; the three zero bytes at the end are cut before parsing.
  EXPECT_EQ(mail->bodyLength, 5u);
  // A pointer left from the first message would lead to a part that clear() has destroyed.
  EXPECT_EQ(mail->htmlPart, nullptr);
  EXPECT_EQ(mail->mediaTypes.count(), 1u);
}

TEST(BlockMsg, ReadsFiles) {
  const TestFolder folder("blockmsg");
  const std::string path = folder / "mail.eml";
  BLOCK text;
  text.add(toBlock("A: b\r\n\r\ntext"));
  ASSERT_TRUE(text.saveTo(path.c_str()));
  BLOCKMSG mail;
  EXPECT_TRUE(mail.parseFromFile(path.c_str()));
  EXPECT_EQ(mail.getTextBlock().view(), "text");
  std::remove(path.c_str());

  // Needed before the second file: a message that is parsed already takes no new header.
  mail.clear();
  EXPECT_FALSE(mail.parseFromFile(path.c_str()));
  EXPECT_TRUE(mail.getTextBlock().empty());
  EXPECT_EQ(mail.parts.size(), 1u);
}

}  // namespace
