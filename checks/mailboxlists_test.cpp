/*
 * Writes lists for one mailbox into a temporary folder and asks whether senders are accepted,
 * first by reading a list, then by the lookup, and at last through the whole check of a message.
 * The fixture points the global mailboxFolder to its folder and back again, so that later tests
 * don't see it.
 */
#include "checks/mailboxlists.h"

#include <gmock/gmock.h>

#include <fstream>

#include "checks/testcheck.h"
#include "checks/verdict.h"

namespace {

// Gives Joe's mailbox lists in a folder of its own.
class MailboxLists : public testing::Test {
 protected:
  MailboxLists() {
    std::filesystem::create_directories(folder_ / "b.com/joe");
    mailboxFolder = folder_.c_str();
  }
  ~MailboxLists() override { mailboxFolder = before_; }
  void write(const char* file, const std::string& text) {
    std::ofstream(folder_ / "b.com/joe" / file) << text;
  }
  static bool isWhite(const char* sender, const char* mailbox) {
    TestMessage message;
    message.read(std::string("From: ") + sender + "\r\n\r\n");
    return checkMailboxLists(message, mailbox);
  }

 private:
  const TestFolder folder_{"mailboxes"};
  // Set before the constructor's body changes the global, so it keeps the old folder for the
  // destructor.
  const char* const before_ = mailboxFolder;
};

TEST_F(MailboxLists, AreReadSortedInSmallLetters) {
  // A line of 4095 letters is one more than a read takes, so its "y" becomes an entry. "B.com" and
  // "b.COM" become one, and the last line counts without a line end.
  write("whitedomains", "  B.com \r\n\n" + std::string(4094, 'x') + "y\na.com\nb.COM");
  STRVECT list;
  list.append(STR("old"));
  readClientListFile(list, "b.com", "joe", "whitedomains");
  EXPECT_THAT(std::vector<std::string>(list.begin(), list.end()),
              testing::ElementsAre("a.com", "b.com", std::string(4094, 'x'), "y"));
  readClientListFile(list, "b.com", "joe", "none");
  EXPECT_TRUE(list.isEmpty());
}

TEST_F(MailboxLists, NameDomainsAndAddresses) {
  write("whitedomains", "\xEF\xBB\xBF A.COM \n");
  // d.com is listed among the addresses, so it lets nobody from that domain in.
  write("whiteaddresses", "ann@c.com\nd.com\n");
  EXPECT_TRUE(isWhite("ann@a.com", "joe@b.com"));
  EXPECT_TRUE(isWhite("Ann@C.com", "<joe@b.com>"));
  EXPECT_TRUE(isWhite("ann@a.com, ann@c.com", "joe@b.com"));
  EXPECT_FALSE(isWhite("ann@a.com, tom@c.com", "joe@b.com"));
  EXPECT_FALSE(isWhite("tom@c.com", "joe@b.com"));
  EXPECT_FALSE(isWhite("ann@d.com", "joe@b.com"));
  EXPECT_FALSE(isWhite("ann@a.com", "tom@b.com"));
  // Names without a user or a domain, and names that would leave the folder or hold a control
  // character.
  for (const char* mailbox : {"", "joe", "joe@", "@b.com", "../b.com/joe@.", "joe@../b.com", "joe@x/../b.com",
                              "..@b.com", "joe/../joe@b.com", "joe\n@b.com"})
    EXPECT_FALSE(isWhite("ann@a.com", mailbox)) << mailbox;
  EXPECT_FALSE(isWhite("ann@a.com", nullptr));
}

TEST_F(MailboxLists, EndTheChecks) {
  write("whitedomains", "a.com\n");
  // The same message twice: Joe has the list and gets it as clean with 0, Tom has none and the
  // rule's 150 make it spam.
  for (const bool listed : {true, false}) {
    TestMessage message("[^=SpamRegex]\n<150>Pills: Subject=pills\n");
    message.load("From: ann@a.com\r\nSubject: pills\r\n\r\nHello");
    checkMessage(message, {}, {}, listed ? "joe@b.com" : "tom@b.com");
    EXPECT_EQ(message.evidence.spamState, listed ? QX_CLEAN : QX_SPAM);
    EXPECT_EQ(message.evidence.score, listed ? 0 : 150);
  }
}

}  // namespace
