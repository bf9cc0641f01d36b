/*
 * Feeds small raw messages to checkMsgStructure, mostly through causesOf, and compares the joined
 * causes; an empty string means that nothing was found.
 */
#include "checks/testcheck.h"

namespace {

TEST(Structure, IsThatOfAMailProgram) {
  const std::string alternative = "Content-Type: multipart/alternative; boundary=b\r\n\r\n",
                    text = "--b\r\nContent-Type: text/plain\r\n\r\nHello\r\n",
                    html = "--b\r\nContent-Type: text/html\r\n\r\n<p>Hello</p>\r\n";
  EXPECT_EQ(causesOf(checkMsgStructure, alternative + text + html + "--b--\r\n"), "");
  EXPECT_EQ(causesOf(checkMsgStructure, alternative + html + "--b--\r\n"), "Only one part (51)");
  // The HTML part that is too little for multipart/alternative is enough for multipart/mixed.
  EXPECT_EQ(
      causesOf(checkMsgStructure, "Content-Type: multipart/mixed; boundary=b\r\n\r\n" + html + "--b--\r\n"),
      "");
  EXPECT_EQ(causesOf(checkMsgStructure, "Subject: Hello\r\n\r\n"), "Empty body (50)");
  EXPECT_EQ(causesOf(checkMsgStructure, alternative + text +
                                            "--b\r\nContent-Type: multipart/alternative; boundary=c\r\n\r\n"
                                            "--c\r\n\r\nHello\r\n--c--\r\n--b--\r\n"),
            "Multipart error (30)");
  // No closing "--b--" follows the 6000 parts, and both causes are expected, in this order.
  std::string parts;
  for (int i = 0; i < 6000; ++i) parts += "--b\n\nx\n";
  EXPECT_EQ(causesOf(checkMsgStructure, "Content-Type: multipart/mixed; boundary=b\n\n" + parts),
            "Too many parts (200);Multipart error (30)");

  // causesOf can't set scan flags, so this message is built by hand. The text that gave "Empty
  // body (50)" above gives nothing when headerOnly is set.
  TestMessage message;
  message.scan.headerOnly = true;
  message.read("Subject: Hello\r\n\r\n");
  checkMsgStructure(message, message.evidence);
  EXPECT_EQ(message.causes(), "");
}

}  // namespace
