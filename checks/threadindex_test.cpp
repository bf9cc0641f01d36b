/*
 * Joins header fields and bodies into messages and checks which of them excuse a forged thread
 * index.
 */
#include "checks/testcheck.h"

namespace {

TEST(ThreadIndex, IsBuiltFromTheClock) {
  const std::string date = "Date: Mon, 1 Jan 2024 10:00:00 +0000\r\n",
                    ole = "X-MimeOLE: Produced By V6.00\r\n",
                    sound = "Thread-Index: Ado8mUg10AAAAAAAAACAAAAAAAAAAA==\r\n",
                    forged = "Thread-Index: AdpM\r\n";
  const struct {
    std::string fields;
    const char *body, *causes;
  } cases[] = {
      {sound + ole, "Hello\r\n", ""},
      {forged + ole, "Hello\r\n", "Forged thid (20)"},
      {forged, "Hello\r\n", ""},
      {forged + "X-MimeOLE: Produced By V6.00.2900.16545\r\n", "Hello\r\n", ""},
      {forged + ole + "User-Agent: Microsoft-Entourage/11\r\n", "Hello\r\n", ""},
      {forged + ole, "", ""},
      {forged + ole, "-----Original Message-----\r\nHello\r\n", ""},
      {forged + ole + "In-Reply-To: <1@a.example>\r\n", "Hello\r\n", ""},
      {forged + ole + "In-Reply-To: <0123456789$0123$zz@a.example>\r\n", "Hello\r\n", "Forged thid (20)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkThreadIndex, date + c.fields + "\r\n" + c.body), c.causes) << c.fields << c.body;
}

}  // namespace
