#include "message/tqxmsg.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/spamcause.h"
#include "dictionary/regexfields.h"
#include "message/testmessage.h"

namespace {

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
  message.setProfileInfo(99, "A");
  message.setProfileInfo(100, "");
  message.setProfileInfo(-1, "B");
  message.setProfileInfo(0, nullptr);
  EXPECT_EQ(version(message), "Ostrel 01.423.15 AS+AV+AP Profile: A,B; Bailout: 100");
  message.fullCheck = true;
  message.setDictionary(testDictionary("[#param]\nversion=02.1.0\n"));
  EXPECT_EQ(version(message),
            "Ostrel 02.1.0 (01.423.00) AS+AV+AP (No SpeedupContext) Profile: A,B; Bailout: N/A");

  message.Init(nullptr, dictionary, nullptr);
  EXPECT_THAT(version(message), testing::HasSubstr("+AP (No SpeedupContext) Profile: <none>; Bailout: 300"));
  message.Init(nullptr, nullptr, nullptr);
  EXPECT_EQ(version(message), "Ostrel 01.423.00 AS+AV+AP (No Dictionnary) Profile: <none>; Bailout: 300");
}

TEST(MessageObject, KnowsItsOwnCauses) {
  STR coded;
  QMSpamCause::Crypt(OstrelHeader, coded);
  EXPECT_EQ(coded.block().view(), EncryptedOstrelHeader.view());
}

}  // namespace
