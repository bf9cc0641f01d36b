/*
 * Checks by a table of dictionaries and messages when a mail is taken for a notification, and with
 * how many points. causesIn() parses a message, plants a cause in its evidence and runs
 * checkNotification(): if the mail is a notification, that cause must be gone, otherwise it must
 * be the only one. withPart() builds the mails with attachments. The cases follow the steps of the
 * check, from the sender down to the attachments, and show which hit wins when several fit.
 */
#include "checks/testcheck.h"
#include "checks/verdict.h"
#include "toolkit/testzip.h"

namespace {

std::string causesIn(const std::string& text, const std::string& dictionary,
                     int32_t switches = QX_CHECK_NOTIFICATION) {
  TestMessage message(dictionary);
  // The check is switched for the whole program and for the user; both get the same value here.
  message.scan.global.switches = message.scan.user.switches = switches;
  message.load(text);
  message.parse();
  // This shows whether the evidence was cleared: "before (40)" is left only if the check did
  // nothing.
  message.evidence.add(40, "before");
  checkNotification(message, message.evidence);
  // State and causes must change together, whatever the case expects.
  EXPECT_EQ(message.evidence.spamState == QX_NOTIFICATION, message.causes() != "before (40)");
  return message.causes();
}

// The part starts right behind its boundary line, so it has to bring its own fields, the empty
// line and the content.
std::string withPart(const std::string& part) {
  return "From: x@a.com\r\nTo: joe@b.com\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n"
         "--b\r\nContent-Type: text/plain\r\n\r\nHello\r\n--b\r\n" +
         part + "\r\n--b--\r\n";
}

TEST(Notification, IsToldByTheDictionary) {
  constexpr char header[] = "From: Mailer <mailer@a.com>\r\nTo: joe@b.com\r\nSubject: mail came back\r\n\r\n";
  // The same mail from the recipient's own address: the steps for sender and Subject skip it, but
  // rules still count.
  constexpr char toSelf[] = "From: Mailer <joe@b.com>\r\nTo: joe@b.com\r\nSubject: mail came back\r\n\r\n";
  const std::string text = std::string(header) + "It could not be delivered";
  const std::string html = "Content-Type: text/html\r\n" + std::string(header) +
                           "<html><body><table><tr><td>x</table></body></html>";
  // Its one line fits none of the mails. It is there because attachments are looked at only if the
  // section exists.
  const std::string onAttachments = "[#NOTIFICATION-ATTACH-HEADER]\n<50>X=never\n";
  // X-Empty is there for the pattern "X-Empty=", which must fit an empty field but not a missing
  // one.
  const std::string file = withPart(
      "Content-Type: application/x\r\nContent-Disposition: attachment; filename=r.txt\r\n"
      "X-Empty:\r\n\r\nReport for joe");
  // Two lines can fit the same sender, and the first wins with 5 though the second has 7. The long
  // report has 14 + 4090 = 4104 characters, above the limit of 4095, so its content isn't
  // searched. The zip file has the name sought in the middle, so the search must get past the
  // first one.
  const struct {
    std::string dictionary, text;
    const char* causes;
  } cases[] = {
      {"", text, "before (40)"},
      {"[#NOTIFICATION-FROM]\n<5>Mail*\n<7>mailer@*\n", text, "Notification (5)"},
      {"[#NOTIFICATION-FROM]\n<5>x@*\n<7>mailer@*\n", text, "Notification (7)"},
      {"[#NOTIFICATION-FROM]\n<5>Mail*\n", toSelf, "before (40)"},
      {"[^NOTIFICATION-REGEX]\n<10>x: To=tom\n<20>y: To=joe\n", toSelf, "Notification (20)"},
      {"[^NOTIFICATION-REGEX]\n<20>y: To=joe\n[#NOTIFICATION-FROM]\n<7>mailer@*\n", text,
       "Notification (27)"},
      {"[NOTIFICATION-SUBJECT]\n<10>came\n", text, "Notification (10)"},
      {"[NOTIFICATION-SUBJECT]\n<10>came\n", toSelf, "before (40)"},
      {"[NOTIFICATION-SUBJECT-BEGIN]\n<10>mail came\n", text, "Notification (10)"},
      {"[NOTIFICATION-SUBJECT-BEGIN]\n<10>came\n", text, "before (40)"},
      {"[NOTIFICATION-BODY]\n<-20>not be delivered\n", text, "Notification (-20)"},
      {"[!NOTIFICATION-HTML]\n<30>^/HT/BO\n", html, "Notification (30)"},
      // The last one counts, until one is sure.
      {"[NOTIFICATION-SUBJECT]\n<99>came\n[NOTIFICATION-BODY]\n<1>delivered\n", text, "Notification (1)"},
      {"[NOTIFICATION-SUBJECT]\n<100>came\n[NOTIFICATION-SUBJECT-BEGIN]\n<2>mail\n"
       "[NOTIFICATION-BODY]\n<1>delivered\n",
       text, "Notification (100)"},
      {"[NOTIFICATION-SUBJECT]\n<100>came\n[^No-Notification]\nx: Subject=came\n", text, "before (40)"},
      {"[#NOTIFICATION-ATTACH-HEADER]\n<50>Content-Type=appl*x\n", file, "Notification (50)"},
      {"[#NOTIFICATION-ATTACH-HEADER]\n<50>Content-Type=text*\n", file, "before (40)"},
      {"[#NOTIFICATION-ATTACH-HEADER]\n<50>X-Empty=\n", file, "Notification (50)"},
      {"[#NOTIFICATION-ATTACH-HEADER]\n<50>X-None=\n", file, "before (40)"},
      {onAttachments + "[#NOTIFICATION-ATTACH-NAME]\n<60>r.txt\n", file, "Notification (60)"},
      {"[#NOTIFICATION-ATTACH-NAME]\n<60>r.txt\n", file, "before (40)"},
      {onAttachments + "[#NOTIFICATION-ATTACH-CONTENT]\n<70>report for*\n", file, "Notification (70)"},
      {onAttachments + "[#NOTIFICATION-ATTACH-CONTENT]\n<70>report for*\n",
       withPart("Content-Type: application/x\r\n\r\nReport for joe" + std::string(4090, '.')), "before (40)"},
      {onAttachments + "[#NOTIFICATION-ATTACH-NAME]\n<80>*mail.eml\n",
       withPart("Content-Type: application/zip; name=r.zip\r\n\r\n" +
                testZip({{"a.txt", "x"}, {"mail.eml", "x"}, {"b.txt", "x"}}).bytes),
       "Notification (80)"},
      {"",
       withPart("Content-Type: message/delivery-status\r\n\r\nReporting-MTA: dns; a.com\r\n\r\n"
                "Final-Recipient: rfc822; tom@a.com\r\nAction: failed\r\nStatus: 5.1.1\r\n"),
       "Notification (10000)"},
  };
  for (const auto& c : cases) EXPECT_EQ(causesIn(c.text, c.dictionary), c.causes) << c.dictionary << c.text;
  // All switches but the one of this check are on, so a Subject that scores 10 above changes
  // nothing.
  EXPECT_EQ(causesIn(text, "[NOTIFICATION-SUBJECT]\n<10>came\n", ~QX_CHECK_NOTIFICATION), "before (40)");
}

}  // namespace
