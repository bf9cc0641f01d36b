/*
 * Builds mails that hold the same message as plain text and as a web page, and checks whether the
 * text is found to say more than the page. The page is the last part and becomes the main text,
 * the plain one the only other reading.
 */
#include "message/readings.h"

#include "message/testmessage.h"

namespace {

TEST(Readings, HonestAlternativesSayTheSame) {
  const std::string ten = "Ann Ann Ann Ann Ann Ann Ann Ann Ann Ann ";
  // The last three cases probe the distance between new words. "buy" is word 11 and "pills" 33, 35
  // or 36, so they lie 22, 24 or 25 apart, and only less than 25 counts.
  const struct {
    std::string page, text;
    bool saysMore;
  } cases[] = {
      {"<p>Dear <b>Ann</b>,<br>see you <i>tomorrow</i>", "Dear Ann,\r\n\r\nSEE you tomorrow", false},
      {"See <a href='http://www.shop.com/sale'>here</a>", "See here\r\n<http://www.shop.com/other/long/path>",
       false},
      {"See <a href='http://www.shop.com/sale'>here</a>", "See here: http://cheap.pills.example/", true},
      {"Dear Ann", "Dear Ann, cheap pills online", true},
      {"Dear Ann, see you tomorrow", "Dear Ann, see you tomorrow. All rights reserved", false},
      {"Dear Ann, see you tomorrow. Give my best wishes to the others",
       "Dear Ann, see you tomorrow, the 5th of May. Give my best wishes to all the others", false},
      {"Dear Ann", ten + "buy " + ten + "cheap " + ten + "pills " + ten, true},
      {"Dear Ann", ten + "buy " + ten + "cheap Ann Ann " + ten + "pills " + ten, true},
      {"Dear Ann", ten + "buy " + ten + "cheap Ann Ann Ann " + ten + "pills " + ten, false},
  };
  for (const auto& c : cases) {
    TestMessage message("[$TLD]\ncom\nexample\n");
    message.read("Content-Type: multipart/alternative; boundary=b\r\n\r\n--b\r\n\r\n" + c.text +
                 "\r\n--b\r\nContent-Type: text/html\r\n\r\n" + c.page);
    ASSERT_EQ(message.msg.otherReadings.size(), 1u);
    EXPECT_EQ(saysMore(message, message.msg.otherReadings[0]), c.saysMore) << c.text;
  }
}

}  // namespace
