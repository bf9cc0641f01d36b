/*
 * Pins the answers of the four address checks with tables of display name, address and expected
 * result. Each row becomes a TMAILBOX through mailbox() and is judged alone, so the order of rows
 * doesn't matter. The forgery test also gives its box the full text and a shape in adn. Near
 * misses stand beside the hits and mark where a rule ends.
 */
#include "shapes/emailscheme.h"

#include <gtest/gtest.h>

#include <string>

#include "shapes/testmailbox.h"

namespace {

TEST(CheckCommonEmail, KnowsRoles) {
  // A role counts in either case, with digits or a dot behind it, and without a host.
  for (const char* s : {"info2@x.example", "Sales.@x.example", "newsletter@x.example", "mailer-daemon"})
    EXPECT_TRUE(CheckCommonEmail(mailbox("", s))) << s;
  // jinfo shows that the role has to begin the address, and @info.example that the host isn't
  // searched.
  for (const char* s : {"john@x.example", "jinfo@x.example", "2024@x.example", "@info.example", ""})
    EXPECT_FALSE(CheckCommonEmail(mailbox("", s))) << s;
}

TEST(CheckEmailScheme, RelatesNameAndAddress) {
  // In johnxxsmithxx the filler xx stands between and behind the words, hence -1; with yy at the
  // end the fillers differ and the answer is 1. The repeated 4x of john4xsmith4x holds a digit and
  // gives 1 too.
  const struct {
    const char *name, *address;
    int scheme;
  } cases[] = {
      {"John Smith", "john.smith", 1},
      {"John Smith", "JSmith@x.example", 1},
      {"John Smith", "johns", 1},
      {"John Smith", "smithj42", 1},
      {"John Smith", "jsh", 1},
      {"John Smith", "xsh", 0},
      {"John Smith", "sjo", 1},
      {"John Smith", "smijoh", 1},
      {"John Smith", "qzsmit", 0},
      {"John Smith", "johnson", 1},
      {"John Smith", "qzxw", 0},
      {"John Smith", "johnxxsmithxx", -1},
      {"John Smith", "johnxxsmithyy", 1},
      {"John Smith", "john42smith42x", 1},
      {"John Smith", "john4xsmith4x", 1},
      {"John Smith", "2024@x.example", 1},
      {"Acme", "acme2", 1},
      {"Acme", "acm", 1},
      {"Acme", "theacme", 1},
      {"Acme", "other", 0},
      {"Ann", "annie", 1},
      {"0123456789", "qzxw", 1},
      {"(01) 23 45 67", "qzxw", 0},
      {"x.example Team", "qzxw@x.example", 1},
      {"Best Xylophone Offers", "bsxo", 1},
      {"", "2024@x.example", 0},
      {"John Smith", "", 0},
  };
  for (const auto& c : cases)
    EXPECT_EQ(CheckEmailScheme(mailbox(c.name, c.address)), c.scheme) << c.name << " <" << c.address << ">";
}

TEST(CheckEmailScheme, TakesLinearTime) {
  // Long runs of one letter nearly match at every position, so a scan that restarts each time
  // would need some 500000 * 500000 steps. No time is measured; such a scan shows as a test that
  // hardly ends.
  std::string words, letters(500000, 'a');
  for (int i = 0; i < 250000; ++i) words += "a ";
  CheckEmailScheme(mailbox(words, letters + "b"));
  CheckEmailScheme(mailbox(letters + "b " + letters + "c", letters + "d"));
  EXPECT_EQ(CheckEmailScheme(mailbox(letters + "b", "b" + letters)), 0);
}

TEST(CheckForgedMailBox, TellsWhy) {
  // The two Ann Qzxwvkp rows differ in the shape alone: qccb gives 4, ccb gives 0.
  const struct {
    const char *name, *address, *shape;
    int reason;
  } cases[] = {
      {"John Smith", "qzxwv", "", 0},          // too short to tell
      {"John Smith", "cmecfhelpdesk", "", 0},  // of an office
      {"John Smith", "qzxwvkjq9", "", 0},
      {"John Smith", "qzxwv.kjq", "", 0},
      {"John Smith", "webqzxwvk", "", 0},
      {"John Smith", "infoqzxwvk", "", 0},
      {"John Smith", "johnxxsmithxx", "", 1},
      {"John Smith", "qzxwvkjq", "", 2},
      {"John Smith", "qzxwva", "", 2},
      {"John Smith", "qzxwen", "", 0},
      {"qzxwvkjq", "qzxwvkjq", "", 3},
      {"John Smith", "jsmith", "", 0},
      {"John Smith", "oranges", "qccb", 0},
      {"Ann Qzxwvkp", "oranges", "qccb", 4},
      {"Ann Qzxwv", "oranges", "qccb", 0},
      {"Ann Qzxwvkp", "oranges", "ccb", 0},
      {"ann qzxwvk", "orangezx", "qllb", 5},
      {"ann qzxw", "orangezx", "qllb", 0},  // three different trigrams
  };
  for (const auto& c : cases) {
    const std::string text = std::string("\"") + c.name + "\" <" + c.address + "@x.example>";
    TMAILBOX box = mailbox(c.name, c.address);
    box.text = toBlock(text);
    // std::string::copy writes no terminator, and the count leaves the last byte of adn as
    // mailbox() set it.
    std::string(c.shape).copy(box.adn, sizeof(box.adn) - 1);
    EXPECT_EQ(CheckForgedMailBox(box), c.reason) << text << c.shape;
  }
}

TEST(GetFallScheme, FindsRandomEnds) {
  // The ending must be two small letters that the name doesn't explain: x, xyz and XY give 0, and
  // so does jo, the start of John. For J Smith the initial is the whole first name, so jsmithqz is
  // 'B' and not 'E'.
  const struct {
    const char *name, *address;
    int scheme;
  } cases[] = {
      {"John Smith", "smithab@x.example", 'A'},
      {"John Smith", "johnsmithxy", 'B'},
      {"John Smith", "john.smithxy", 'C'},
      {"John Smith", "john_smithxy", 'D'},
      {"John Smith", "jsmithqz", 'E'},
      {"John Smith", "j.smithqz", 'F'},
      {"John Smith", "john.smith_xy", 'c'},
      {"John Smith", "john.smith", 0},
      {"John Smith", "john.smithx", 0},
      {"John Smith", "john.smithxyz", 0},
      {"John Smith", "john.smithXY", 0},
      {"John Smith", "smithjo", 0},
      {"John Paul Smith", "john.p.smithzz", 'H'},
      {"John Paul Smith", "jp.smithzz", 'M'},
      {"John Paul Smith", "j.psmith_zz", 'p'},
      {"John Paul Smith", "smithjp", 0},
      {"john Smith", "smithab", 0},
      {"JOHN Smith", "smithab", 0},
      {"J Smith", "jsmithqz", 'B'},
      {"John", "johnab", 0},
      {"John Newson", "newsonab", -1},
      {"John Smith", "infoab", -1},
      {"", "smithab", 0},
  };
  for (const auto& c : cases)
    EXPECT_EQ(GetFallScheme(mailbox(c.name, c.address)), c.scheme) << c.name << " <" << c.address << ">";
}

}  // namespace
