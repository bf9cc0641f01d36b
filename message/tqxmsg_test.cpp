/*
 * Takes the message object through a scan's life and checks what it shows: the version text, the
 * values of fields, and the coded form of the product header. Dictionaries come from short source
 * texts. To prove that nothing of an earlier message stays, a used object is bound anew and its
 * fields are compared by name with those of a fresh one.
 */
#include "message/tqxmsg.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/spamcause.h"
#include "dictionary/regexfields.h"
#include "message/testmessage.h"

namespace {

// The text starts as "old", so a version text that was appended instead of replacing it would
// show.
std::string version(const TQXMSG& message) {
  STR text = "old";
  message.getQXVersion(text);
  return text;
}

TEST(MessageObject, TellsItsVersion) {
  const auto dictionary = testDictionary("[#param]\nversion=01.423.15\n");
  const REGEXPOOL pool;
  TQXMSG message;
  message.Init(&pool, dictionary, nullptr);
  EXPECT_EQ(version(message), "Ostrel 01.423.15 AS+AV+AP Profile: <none>; Bailout: 300");
  // Name and threshold count apart: 99, -1 and 0 leave the bailout as it is while "A" and "B" are
  // still noted, and 100 is taken although its empty name adds nothing to the list.
  message.setProfileInfo(99, "A");
  message.setProfileInfo(100, "");
  message.setProfileInfo(-1, "B");
  message.setProfileInfo(0, nullptr);
  EXPECT_EQ(version(message), "Ostrel 01.423.15 AS+AV+AP Profile: A,B; Bailout: 100");
  message.scan.fullCheck = true;
  // Replaces the dictionary but not the one remembered from Init(), so the two differ and the text
  // says that there is no context. The profiles stay.
  message.setDictionary(testDictionary("[#param]\nversion=02.1.0\n"));
  EXPECT_EQ(version(message),
            "Ostrel 02.1.0 (01.423.00) AS+AV+AP (No SpeedupContext) Profile: A,B; Bailout: N/A");

  // Without patterns no context is remembered, even for the same dictionary. The profiles and the
  // full check are gone as well, so the bailout is back at 300.
  message.Init(nullptr, dictionary, nullptr);
  EXPECT_THAT(version(message), testing::HasSubstr("+AP (No SpeedupContext) Profile: <none>; Bailout: 300"));
  message.Init(nullptr, nullptr, nullptr);
  EXPECT_EQ(version(message), "Ostrel 01.423.00 AS+AV+AP (No Dictionnary) Profile: <none>; Bailout: 300");
}

constexpr const char* wholeMail =
    "Received: from a.example (a.example [192.0.2.1]) by b.example with SMTP id x1\r\n"
    "From: John Doe <john@a.example>\r\nTo: c@d.example\r\nSubject: =?utf-8?q?caf=C3=A9?= offer\r\n"
    "Message-ID: <1@a.example>\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n"
    "--b\r\nContent-Type: text/html; charset=utf-8\r\n\r\n<html><body>Call +33 1 23 45 67 89<br>"
    "<a href=\"http://e.example/p?q\">here</a><img src=\"http://f.example/i.gif\" alt=x></body></html>\r\n"
    "--b\r\nContent-Type: application/zip; name=a.zip\r\nContent-ID: <i>\r\n\r\nPK\r\n--b--\r\n";

TEST(MessageObject, KeepsNothingOfTheLastMessage) {
  TestMessage fresh, used;
  // The second round stops after the header, since some facts are taken from other places once a
  // body is parsed.
  for (const bool withBody : {true, false}) {
    used.setParams("inet=192.0.2.1\nmailfrom=a@b.example\nrcptto=c@d.example");
    used.setProfileInfo(500, "P");
    used.load(wholeMail);
    used.parseHeader();
    if (withBody) used.parseBody();
    used.evidence.add(400, "x");
    // Without this the comparison below would also pass if the mail had left no trace at all.
    ASSERT_FALSE(used.field("Subject").empty());
    used.Init(nullptr, used.dico.shared(), nullptr);
    for (const std::string_view name : regexFieldNames)
      EXPECT_EQ(used.field(std::string(name).c_str()), fresh.field(std::string(name).c_str())) << name;
    EXPECT_EQ(used.relays.receivedCount, 0);
    EXPECT_TRUE(used.header.fieldCharset.name.empty());
    EXPECT_EQ(version(used), version(fresh));
  }
}

// One side is coded when compiled, the other by the coder at run time. Were they to differ, the
// cause of an earlier scan would no longer be recognised.
TEST(MessageObject, KnowsItsOwnCauses) {
  STR coded;
  QMSpamCause::Crypt(OstrelHeader, coded);
  EXPECT_EQ(coded.block().view(), EncryptedOstrelHeader.view());
}

TEST(MessageObject, AnEmptyBodyIsOneAfterAnyMessage) {
  TestMessage message;
  for (const char* text : {"Subject: x\r\n\r\n", "Subject: x\r\n\r\ntext\r\n", "Subject: x\r\n\r\n"}) {
    message.clear();
    message.read(text);
    const std::string body = std::string_view(text).ends_with("text\r\n") ? "text" : "";
    // An empty body still gives one value, an empty string, and not an empty list. The third text
    // shows that the body of the second is gone.
    EXPECT_EQ(message.field("SourceText"), std::vector<std::string>{body});
  }
}

}  // namespace
