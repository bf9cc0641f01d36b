/*
 * Checks how texts are reduced to shapes, in which letters stand for kinds of characters or words.
 * The fixture is itself the message: one test hands texts straight to the shape function of a
 * named field, after setting the received time and first recipient that some shapes depend on. The
 * other loads whole headers and reads the recipient shape that parsing leaves.
 */
#include <gtest/gtest.h>

#include "message/testmessage.h"

namespace {

struct FieldShapes : testing::Test, TestMessage {
  FieldShapes() : TestMessage("[$Tld]\ncom\norg\n[:AdnHtmlMacros]\nb:/B+\n") {}
  std::string shape(const char* name, const std::string& text) {
    TBLOCK b = toBlock(name);
    // Starts filled, so that "Hdr", which gets no shape here, must come back emptied and not just
    // untouched.
    STR result("old");
    getAdnFromBlock(HSTUFF::getRegexField(b), toBlock(text), result);
    return result;
  }
};

TEST_F(FieldShapes, DependOnTheField) {
  relays.receivedTime = 1710244800;  // 2024-03-12 12:00 UTC
  mailboxes.firstRecipient.address = toBlock("li.po@a.com");
  // The ten digits of the received time become "b" in a Message-ID and the eight of its day "f" in
  // a Content-ID, but in a boundary the same time is plain "d". "li.po" in the file name becomes
  // "0" because it is the first recipient's local part.
  const struct {
    const char *field, *text, *shape;
  } cases[] = {
      {"AdnId", "ab.JavaMail.1710244800@c@d", "ll.javamail.bbbbbbbbbb@l@"},
      {"AdnId", "ab", "ll"},
      {"AdnCid", "part1.20240312@a", "lllld.ffffffff@l"},
      {"AdnBound", "=_NextPart_1710244800", "=_nextpart_dddddddddd"},
      {"AdnHtml", "/HE/BO/BBB/P", "/bO/b/P"},
      {"AdnHtml", "/HE/P", "/HE/P"},
      {"AdnText", "Go to www.a.com or bo@ab.com", "alwl@"},
      {"AdnThid", "localhost 1.2.3.4 abc", "localhost i l"},
      {"AdnById", "1710244800", "bbbbbbbbbb"},
      {"AdnFilename", "li.po-photo.jpg", "0-lllll.jpg"},
      {"AdnSubject", "Re: Fwd: hello", "RE: FWD: lllll"},
      {"AdnRcvdFrom", "localhost [1.2.3.4]", "localhost [i]"},
      {"AdnRcvdBy", "localhost 1.2.3.4", "l i"},
      {"AdnRcvdWith", "esmtps (Postfix)", "ESMTPS (c)"},
      {"Hdr", "abc", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(shape(c.field, c.text), c.shape) << c.field << ' ' << c.text;
  EXPECT_EQ(shape("AdnTable", std::string(60, 'T')), std::string(50, 'T'));
  // 2047 dots and "a" make 2048 characters; the " b" behind them leaves no trace.
  EXPECT_EQ(shape("AdnText", std::string(2047, '.') + "a b"), std::string(2047, '.') + "l");
  mailboxes.firstRecipient.address = toBlock("-@a.com");
  EXPECT_EQ(shape("AdnFilename", "-a"), "-l");
}

TEST_F(FieldShapes, RecipientsAndTheirRelationToTheSender) {
  const struct {
    const char *header, *letters;
  } cases[] = {
      {"From: zq@a.com", ""},
      {"From: zq@a.com\r\nTo: ZQ@a.com", "FI"},
      {"From: zq@a.com\r\nTo: x@b.com", ""},
      {"From: zq@a.com\r\nTo: x@b.com, y@b.com", "D"},
      {"From: zq@a.com\r\nTo: x@b.com\r\nCc: y@c.com", ""},
      {"From: zq@a.com\r\nTo: x@m.a.com\r\nCc: y@n.a.com", "I"},
      {"From: N <zq@a.com>\r\nReply-To: n <zr@a.com>", "R"},
      {"From: N <zq@a.com>\r\nReply-To: M <zq@a.com>", "U"},
      {"From: N <zq@a.com>\r\nReply-To: zr@a.com", ""},
      {"From: info@a.com", "E"},
      {"From: zq@a.com\r\nTo: Jean Martin <jean.martin@b.com>", ""},
      {"From: zq@a.com\r\nTo: x@c.com, Jean Martin <jean.martin@b.com>", "S"},
  };
  for (const auto& c : cases) {
    clear();
    load(c.header + std::string("\r\n\r\n"));
    parseHeader();
    // Without a "/" rfind gives npos, and npos + 1 is 0, so the whole shape is compared.
    EXPECT_EQ(shapes.adnRecip.substr(shapes.adnRecip.rfind('/') + 1), c.letters) << c.header;
  }
  clear();
  load("From: Abc <x@a.com>\r\nTo: x@b.com, Abc <x@b.com>\r\nCc: x@b.com\r\n\r\n");
  parseHeader();
  // The sender comes before "=", the To entries after it, the Cc entries after "#". The sender's
  // shape equals that of the named recipient, as both are a name with an address of the same form.
  const std::string plain = mailboxes.recipients.get(0).adn, named = mailboxes.recipients.get(1).adn;
  EXPECT_EQ(shapes.adnRecip, named + "=" + plain + "," + named + "#" + plain + "/D");
}

}  // namespace
