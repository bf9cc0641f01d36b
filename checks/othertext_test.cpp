/*
 * Asks mayCondemn about messages whose HTML part says only "Dear Ann", while the plain part, which
 * is the other reading, varies together with the dictionary.
 */
#include "checks/othertext.h"

#include "checks/testcheck.h"

namespace {

TEST(OtherText, CondemnsByWhatItAddsAlone) {
  const std::string group = "[&BlackWordGroups]\n<150>G\n[G-Group]\n<80>pills\n<5>minutes\n[$TLD]\nexample\n";
  // A line of 80 points lets pills count even in a short text; minutes has only 5. With minutes
  // the answer turns once a rule on Content, asked for by name, or a list of hosts comes in, but
  // not for a rule on Subject.
  const struct {
    std::string text, dictionary;
    bool may;
  } cases[] = {
      {"Dear Ann", group, false},
      {"Read our new minutes online", group, false},
      {"Read our new pills online", group, true},
      {"Dear Ann: pills", group, true},
      {"Dear Ann: minutes", group, false},
      {"Read our new minutes online",
       group + "[^Texts]\nours: Content=our\n[^=SpamRegex]\n<100>A: Texts$=ours\n", true},
      {"Read our new minutes online", group + "[^=SpamRegex]\n<100>A: Subject=our\n", false},
      {"Read our new minutes on http://shop.example", group, false},
      {"Read our new minutes on http://shop.example", group + "[$BlackHost]\n<100>shop.example\n", true},
  };
  for (const auto& c : cases) {
    TestMessage message(c.dictionary);
    message.read("Content-Type: multipart/alternative; boundary=b\r\n\r\n--b\r\n\r\n" + c.text +
                 "\r\n--b\r\nContent-Type: text/html\r\n\r\n<a href='http://own.example'>Dear Ann");
    // The next line takes the first reading, so a wrong count must end the test here.
    ASSERT_EQ(message.msg.otherReadings.size(), 1u);
    EXPECT_EQ(mayCondemn(message, message.evidence, message.msg.otherReadings[0]), c.may) << c.text << '\n'
                                                                                          << c.dictionary;
  }
}

}  // namespace
