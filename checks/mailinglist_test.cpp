/*
 * Tests how mail from a list manager is told: first the match of a single address with a List-Id,
 * then whole headers in which fields are left out or changed one by one.
 */
#include "checks/testcheck.h"

namespace {

TEST(MailingList, HasItsOwnAddressForBounces) {
  // The name in front of "-bounces" must occur in the List-Id, and the host must stand right
  // before its closing bracket. "talk-bounces+joe=b.com" is cut to "talk" and fits; an Id without
  // brackets never does.
  const struct {
    const char *address, *list;
    bool fits;
  } cases[] = {
      {"Talk-bounces@lists.a.com", "All about it <talk.lists.a.com>", true},
      {"talk@lists.a.com", "<talk.lists.a.com>", true},
      {"talk-bounces+joe=b.com@lists.a.com", "<talk.lists.a.com>", true},
      {"talk-bounces@b.com", "<talk.lists.a.com>", false},
      {"news-bounces@lists.a.com", "<talk.lists.a.com>", false},
      {"-bounces@lists.a.com", "<talk.lists.a.com>", false},
      {"talk-bounces@lists.a.com", "talk.lists.a.com", false},
      {"", "<talk.lists.a.com>", false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(IsListBounceAddress(toBlock(c.address), toBlock(c.list)), c.fits) << c.address << c.list;
}

TEST(MailingList, IsToldByItsFields) {
  // Precedence is needed in either case. Then X-Sequence with a fitting X-Loop is enough, or
  // List-Unsubscribe with a fitting Sender, Reply-To or X-BeenThere.
  const struct {
    const char* fields;
    bool found;
  } cases[] = {
      {"Precedence: list\r\nList-Unsubscribe: <x>\r\nSender: talk-bounces@a.com\r\n", true},
      {"Precedence: list\r\nList-Unsubscribe: <x>\r\nSender: b@b.com\r\nReply-To: talk@a.com\r\n", true},
      {"Precedence: list\r\nList-Unsubscribe: <x>\r\nX-BeenThere: talk@a.com\r\n", true},
      {"Precedence: list\r\nList-Unsubscribe: <x>\r\nX-BeenThere: talk@b.com\r\n", false},
      {"List-Unsubscribe: <x>\r\nSender: talk-bounces@a.com\r\n", false},
      {"Precedence: list\r\nSender: talk-bounces@a.com\r\n", false},
      {"Precedence: list\r\nX-Sequence: 7\r\nX-Loop: talk@a.com\r\n", true},
      {"Precedence: list\r\nX-Loop: talk@a.com\r\n", false},
  };
  for (const auto& c : cases) {
    TestMessage message;
    message.read(std::string("List-Id: <talk.a.com>\r\n") + c.fields + "\r\n");
    EXPECT_EQ(checkMailingList(message), c.found) << c.fields;
  }
}

}  // namespace
