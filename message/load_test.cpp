#include <fstream>

#include "core/scanlimits.h"
#include "message/testmessage.h"

namespace {

constexpr uint32_t kMiB = ScanLimits::analysedBody;

TEST(Load, UndoesTheFormThatSmtpGives) {
  const struct {
    const char *params, *text, *source;
  } cases[] = {
      {"mode=proxy", "A: b\r\n\r\n..one\r\n....two\r\nx..y\r\n.\r\n",
       "A: b\r\n\r\n.one\r\n...two\r\nx..y\r\n"},
      {"MODE=PROXY", "\r\n..\r\n..\r\n.\r\n", "\r\n.\r\n.\r\n"},
      {"mode=proxy", "A: b\r\n\r\n..no end mark\r\n", "A: b\r\n\r\n..no end mark\r\n"},
      {"mode=proxy2", "A: b\r\n\r\n..x\r\n.\r\n", "A: b\r\n\r\n..x\r\n.\r\n"},
  };
  const std::string path = testing::TempDir() + "load" + std::to_string(getpid());
  for (const auto& c : cases)
    for (const bool fromFile : {false, true}) {
      TestMessage message;
      message.setParams(c.params);
      const std::string text = c.text;
      if (fromFile) {
        std::ofstream(path, std::ios::binary) << text;
        ASSERT_TRUE(message.loadFromFile(path.c_str()));
      } else {
        message.loadFromBlock(toBlock(text));
      }
      EXPECT_EQ(message.input.source.view(), c.source);
      EXPECT_EQ(text, c.text);
    }
  std::remove(path.c_str());
  EXPECT_FALSE(TestMessage().loadFromFile(path.c_str()));
}

TEST(Load, LimitsTheBodyThatIsLookedAt) {
  const std::string header = "A: b", body(3 * kMiB, 'x');  // the line end belongs to the empty line
  const struct {
    const char *params, *separator;
    uint32_t analysed;
  } cases[] = {
      {"", "\r\n\r\n", 5 + kMiB},
      {"", "\n\n", 4 + kMiB},
      {"", "", kMiB},
      {"maxmsgsize=0", "\r\n\r\n", 5},
      {"MaxMsgSize= +100 bytes", "\r\n\r\n", 105},
      {"maxmsgsize=none", "\r\n\r\n", 5 + kMiB},
      {"maxmsgsize=-7", "\r\n\r\n", 0},
      {"maxmsgsize=4294967296", "\r\n\r\n", 8 + 3 * kMiB},
      {"maxmsgsize=9223372036854775807", "\r\n\r\n", 8 + 3 * kMiB},
      {"maxmsgsize=99999999999999999999", "\r\n\r\n", 8 + 3 * kMiB},
      {"maxmsgsize=-99999999999999999999", "\r\n\r\n", 0},
  };
  for (const auto& c : cases) {
    TestMessage message;
    message.setParams(c.params);
    const std::string text = header + c.separator + body;
    message.loadFromBlock(toBlock(text));
    EXPECT_EQ(message.input.analysed.len, c.analysed) << c.params;
    EXPECT_EQ(message.input.messageCut, c.analysed < text.size()) << c.params;
  }
}

}  // namespace
