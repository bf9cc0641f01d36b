/*
 * Checks what a message holds right after loading, and that a second reading takes nothing from
 * the first one's body. Host parameters are set before loading, because loading reads them to undo
 * the SMTP form and to limit the body. The last test parses one message with its body and once
 * more without, then gives both the same texts; the two readings must agree.
 */
#include <fstream>

#include "core/scanlimits.h"
#include "dictionary/regexfields.h"
#include "message/testmessage.h"

namespace {

constexpr uint32_t kMiB = ScanLimits::analysedBody;

TEST(Load, UndoesTheFormThatSmtpGives) {
  // Only one dot goes from each line, so "....two" keeps three, and "x..y" has its dots inside a
  // line and keeps both. In the second case the line end behind one pair of dots also begins the
  // next match, so it must stay searchable. Without the end mark, or with "proxy2", which isn't
  // the whole option word, nothing changes.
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
      // The dots are taken out in a buffer of the message's own, so the caller's text must stay as
      // it was.
      EXPECT_EQ(text, c.text);
    }
  std::remove(path.c_str());
  EXPECT_FALSE(TestMessage().loadFromFile(path.c_str()));
}

TEST(Load, LimitsTheBodyThatIsLookedAt) {
  const std::string header = "A: b", body(3 * kMiB, 'x');  // the line end belongs to the empty line
  // The limit counts from headerEnd, which is 5 for "A: b\r\n\r\n": "+100 bytes" gives 105, and -7
  // gives -2, which is clamped to 0. Numbers beyond 32 bits count as the largest one and so end at
  // the whole message, 4 + 4 + 3 * kMiB bytes. A value without digits falls back to the default.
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

TEST(Load, NothingOfTheBodyIsInTheHeaderOfAnotherReading) {
  const std::string dictionary =
      "[#HdrFieldNames]\nF:From\nS:Subject\nT:To\nD:Date\n[:HdrCharset]\nu:^utf\n"
      "[^Profils]\nOWN: (Emails=a@a.example)\n";
  const std::string text =
      "Received: from a (a [2001:DB8:0:0:0:0:0:1]) by b with SMTP id x1; Tue, 12 Mar 2024 12:00:00 +0000\r\n"
      "From: =?utf-8?q?J=C3=B6?= <a@a.example>, B <b@b.example>\r\nTo: c@d.example\r\n"
      "Subject: =?utf-8?b?0L/RgNC40LLQtdGC?= http://c.example\r\nDate: Tue, 12 Mar 2024 12:00:00 +0000\r\n"
      "List-Unsubscribe: <mailto:e@f.example>\r\nContent-Type: multipart/alternative; boundary=b\r\n\r\n"
      "--b\r\nContent-Type: text/plain; charset=utf-8\r\n\r\nread this\r\n"
      "--b\r\nContent-Type: text/html; charset=utf-8\r\n\r\n<a href=mailto:x@y.example>page</a>\r\n--b--\r\n";
  TestMessage whole(dictionary), onlyHeader(dictionary), reading(dictionary), expected(dictionary);
  for (TestMessage* const message : {&whole, &onlyHeader}) {
    message->setParams("inet=2001:DB8:0:0:0:0:0:2\nmailfrom=a@a.example\nrcptto=c@d.example");
    message->load(text);
    message->parseHeader();
  }
  whole.parseBody();
  // Can be read only after whole.parseBody(), which finds the plain text that the HTML alternative
  // displaced.
  const ShownTexts& texts = whole.msg.otherReadings.front();
  reading.loadReading(whole, texts);
  expected.loadReading(onlyHeader, texts);
  const auto compare = [&] {
    for (const std::string_view view : regexFieldNames) {
      const std::string name(view);
      EXPECT_EQ(reading.field(name.c_str()), expected.field(name.c_str())) << name;
    }
    EXPECT_EQ(reading.header.subjectCharset.foreign, expected.header.subjectCharset.foreign);
  };
  // Compared before the bodies of the readings are parsed and again afterwards, so that later
  // stages can't hide a difference.
  compare();
  reading.parseBody();
  expected.parseBody();
  compare();
  EXPECT_EQ(reading.field("Content"), std::vector<std::string>{"read this"});
  EXPECT_EQ(reading.field("Hdr"), whole.field("Hdr"));
}

}  // namespace
