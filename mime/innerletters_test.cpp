/*
 * Feeds whole messages to TestMail and compares the readings found beside the main text, each
 * flattened to a string by readingsOf. inner() and multipart() build the parts, while ber() and
 * signedData() build the wrapping of signed texts byte by byte. The first test goes through a
 * table of cases, the second wraps, splits and cuts off a signed text, and the last one nests
 * letters and repeats fields to see that the work stays bounded.
 */
#include "mime/innerletters.h"

#include <gmock/gmock.h>

#include "core/testing.h"
#include "mime/testmail.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using namespace std::string_literals;

namespace {

// Opens with the delimiter "--b" but doesn't close the multipart, so that several results can be
// joined with +.
std::string inner(const std::string& fields, const std::string& body) {
  return "--b\r\n" + fields + "\r\n\r\n" + body + "\r\n";
}

const std::string plainType = "Content-Type: text/plain", htmlType = "Content-Type: text/html",
                  letter = "Content-Type: message/rfc822";

std::vector<std::string> readingsOf(const std::string& message) {
  // Indexed by the kind of a reading, so their order has to follow the values of that kind.
  constexpr const char* prefixes[] = {"", "files:", "letters:"};
  std::vector<std::string> texts;
  TestMail mail(message);
  for (const ShownTexts& reading : mail->otherReadings) {
    std::string& text = texts.emplace_back(prefixes[reading.kind]);
    // Behind a prefix the text isn't empty any more, so the bar also stands before the first
    // document: "files:|html 2", but just "html 2" without a prefix.
    for (const HtmlDocument& document : reading.documents)
      text +=
          (text.empty() ? "" : "|") + (document.isPlain ? "" : "html "s) + std::string(document.text.view());
  }
  return texts;
}

// An element of BER; without a length when `isOpen`.
std::string ber(char tag, const std::string& content, bool isOpen = false) {
  // The byte \x80 stands for a length left open; two zero bytes then end the content.
  if (isOpen) return tag + "\x80"s + content + "\0\0"s;
  // \x82 says that two bytes of length follow, the high one first: 300 bytes give \x01\x2C.
  // Content has to be shorter than 65536 bytes.
  return std::string{tag, '\x82', static_cast<char>(content.size() >> 8), static_cast<char>(content.size())} +
         content;
}

std::string signedData(const std::string& octets, bool isOpen) {
  // The two identifiers differ just in their last byte: \2 for the whole, \1 for the text within
  // it.
  const auto oid = [](char last) { return "\x06\x09\x2A\x86\x48\x86\xF7\x0D\x01\x07"s + last; };
  const std::string text = ber('\x30', oid('\1') + ber('\xA0', octets, isOpen), isOpen);
  return ber('\x30', oid('\2') + ber('\xA0', ber('\x30', "\2\1\1\x31\0"s + text + "\x31\0"s, isOpen), isOpen),
             isOpen);
}

// The main text itself isn't listed: of two alternatives the page is taken, which leaves "1".
// Letters within letters give their heads first, the Subject "2" of the outer and the From "3" of
// the inner one, and then the text "4". Of two files with the same text in windows-1251 one is
// listed. Behind the closing delimiter, a footer without another delimiter gives no reading.
TEST(OtherReadings, HaveWhatTheMainTextLacks) {
  const struct {
    const char* what;
    std::string message;
    std::vector<std::string> readings;
  } cases[] = {
      {"a text", plainType + "\r\n\r\n1", {}},
      {"all texts below each other", multipart("mixed", inner(plainType, "1") + inner(htmlType, "2")), {}},
      {"a file",
       multipart("mixed", inner(plainType, "1") + inner("Content-Type: x/y; name=a.txt.exe", "2")),
       {}},
      {"alternatives", multipart("alternative", inner(plainType, "1") + inner(htmlType, "2")), {"1"}},
      {"the last one",
       multipart("alternative",
                 inner(plainType, "1") + inner(htmlType, "2") + inner("Content-Type: text/x", "3")),
       {"3", "1"}},
      {"related parts", multipart("related", inner(htmlType, "1") + inner(plainType, "2")), {"2"}},
      {"letters within letters",
       multipart("mixed", inner(plainType, "1") +
                              inner(letter, "Subject: 2\r\n" + letter + "\r\n\r\nFrom: 3\r\n\r\n4")),
       {"letters:|2|3", "letters:|4"}},
      {"an attached letter with alternatives",
       multipart("mixed", inner(plainType, "1") +
                              inner(letter + "\r\nContent-Disposition: attachment",
                                    "Content-Type: multipart/alternative; boundary=c\r\n\r\n--c\r\n" +
                                        htmlType + "\r\n\r\n2\r\n--c\r\n" + plainType + "\r\n\r\n3")),
       {"letters:|html 2", "letters:|3"}},
      {"an unknown kind of message", "Content-Type: message/x; charset=utf-8\r\n\r\n\xC3\xA9", {"\xE9"}},
      {"a page sent as a file",
       multipart("mixed",
                 inner(plainType, "1") + inner("Content-Type: application/octet-stream; name=a.html", "2")),
       {"files:|html 2"}},
      {"a text in another script sent as a file",
       multipart("mixed",
                 inner(plainType + "; name=a.txt; charset=windows-1251", std::string(20, '\xC6')) +
                     inner(plainType + "; name=b.txt; charset=windows-1251", std::string(20, '\xC6')) +
                     inner(plainType + "; name=c.txt", "1")),
       {"files:|" + std::string(20, '\x81')}},
      {"the same above the letter",
       multipart("mixed", inner(plainType + "; name=a.txt; charset=windows-1251", std::string(20, '\xC6')) +
                              inner(plainType, "1")),
       {"files:|" + std::string(20, '\x81')}},
      {"tables, but none in another script",
       multipart("mixed", inner(plainType, "1") +
                              inner("Content-Type: text/csv; name=a.csv; charset=windows-1251",
                                    std::string(20, '\xC6')) +
                              inner("Content-Type: text/csv; name=b.csv", "2")),
       {"2"}},
      {"an invitation sent as a file",
       multipart("mixed",
                 inner(plainType, "1") + inner("Content-Type: text/calendar; name=a.ics", "SUMMARY:2")),
       {"files:|2"}},
      {"attached texts",
       multipart("mixed",
                 inner(plainType, "1") + inner(htmlType + "\r\nContent-Disposition: attachment", "2") +
                     inner(plainType + "\r\nContent-Disposition: attachment; filename=a.txt", "3") +
                     inner("Content-Type: text/csv\r\nContent-Disposition: attachment", "4") +
                     inner("Content-Type: x/y\r\nContent-Disposition: attachment; filename=a.htm", "5")),
       {"files:|html 2|3|html 5"}},
      {"a text that begins like a file", htmlType + "; name=a.html\r\n\r\n%PDF-1 x", {"html %PDF-1 x"}},
      {"marked-up text", "Content-Type: text/enriched\r\n\r\n<b>1", {"html <b>1"}},
      {"text that looks like a page", plainType + "\r\n\r\n<html><!-- 1", {"<html><!-- 1"}},
      {"an invitation",
       multipart("alternative",
                 inner(plainType, "1") +
                     inner("Content-Type: text/calendar; charset=utf-8",
                           "UID:2\r\nDESCRIPTION;X=\"a:b\":3\\, \xC3\r\n \xA9\\nx\r\nSUMMARY:4")),
       {"3, \xE9\nx\n4"}},
      {"with a page of its own",
       "Content-Type: text/calendar\r\n\r\nSUMMARY:<1\r\nX-ALT-DESC;FMTTYPE=text/html:<b>2",
       {"html &lt;1<br><b>2"}},
      {"an old calendar",
       "Content-Type: text/x-vcalendar; "
       "charset=utf-8\r\n\r\nSUMMARY;ENCODING=QUOTED-PRINTABLE:1=C3=\r\n=A9\r\n"
       "LOCATION:2",
       {"1\xE9\n2"}},
      {"parts behind the end",
       multipart("mixed", inner(plainType, "1") + "--b--\r\n" + inner(plainType, "2")),
       {"2"}},
      {"a footer there", multipart("mixed", inner(plainType, "1") + "--b--\r\n2"), {}},
  };
  for (const auto& c : cases) EXPECT_THAT(readingsOf(c.message), ElementsAreArray(c.readings)) << c.what;
}

TEST(OtherReadings, HaveSignedTexts) {
  const std::string type = "Content-Type: application/pkcs7-mime\r\n\r\n", text = plainType + "\r\n\r\nhello";
  // The cut after 9 bytes falls within the field's name, "Content-T", so the type is readable only
  // when both pieces are joined.
  const std::string pieces = ber('\4', text.substr(0, 9)) + ber('\4', text.substr(9));
  for (const bool isOpen : {false, true}) {
    EXPECT_THAT(readingsOf(type + signedData(ber('\4', text), isOpen)), ElementsAre("hello"));
    // \x24 marks an octet string made of pieces, \4 one that has its bytes itself.
    EXPECT_THAT(readingsOf(type + signedData(ber('\x24', pieces, isOpen), isOpen)), ElementsAre("hello"));
  }
  // Its files are those of the message, those of a letter in it are that letter's.
  const std::string file = "Content-Type: x/y; name=",
                    around = multipart("mixed", inner(plainType, "1") + inner(file + "a.doc", "2") +
                                                    inner(letter, file + "b.doc\r\n\r\n3"));
  TestMail mail(type + signedData(ber('\4', around), false));
  ASSERT_EQ(mail->parts.size(), 3u);
  EXPECT_EQ(mail.part(1).fileName.view(), "a.doc");
  EXPECT_EQ(mail.part(2).mimeType.view(), "message/rfc822");

  // What is cut off or no signed text at all.
  const std::string whole = signedData(ber('\4', text), false);
  // Behind the text there are 2 more bytes, so it starts at whole.size() - text.size() - 2. With
  // 86 bytes in all and 33 of text that is 51, and the prefixes of 0 to 50 bytes end before any of
  // it.
  for (size_t n = 0; n < whole.size() - text.size() - 2; ++n)
    EXPECT_THAT(readingsOf(type + whole.substr(0, n)), ElementsAre()) << n;
}

TEST(OtherReadings, AreBounded) {
  std::string nested = "Subject: x\r\n\r\ntext";
  // Each turn wraps the message in one more letter. Through 300 of them the innermost Subject and
  // text must still be found, without pfOddStructure.
  for (int i = 0; i < 300; ++i) nested.insert(0, letter + "\r\n\r\n");
  EXPECT_THAT(readingsOf(nested), ElementsAre("letters:|x", "letters:|text"));
  EXPECT_FALSE(TestMail(nested).has(pfOddStructure));
  // Now there are 2300 levels, which is beyond the limits and has to be reported.
  for (int i = 0; i < 2000; ++i) nested.insert(0, letter + "\r\n\r\n");
  EXPECT_TRUE(TestMail(nested).has(pfOddStructure));

  // Each is searched for a boundary that isn't there.
  for (const char* const line : {"-", "\r\n"})
    EXPECT_LT(secondsFor([&] {
                // A full search of 2,000,000 bytes for each of 50,000 messages would read
                // 100,000,000,000 bytes, far too many for five seconds. Dashes look like the start
                // of a delimiter at every place, and line ends like the place for one.
                const TestMail mail(
                    letter + "\r\n\r\n" +
                    repeated("Content-Type: multipart/mixed; boundary=c; name=a.eml\r\n\r\n", 50'000) +
                    repeated(line, 2'000'000));
                EXPECT_TRUE(mail.has(pfOddStructure));
              }),
              5);
}

}  // namespace
