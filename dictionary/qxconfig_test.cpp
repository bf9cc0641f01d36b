#include "dictionary/qxconfig.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

// Configuration files are also looked for in the working directory.
class QxConfigTest : public testing::Test {
 protected:
  QxConfigTest() : before_(std::filesystem::current_path()) {
    std::string name = (std::filesystem::temp_directory_path() / "ostrel-config-XXXXXX").string();
    dir_ = mkdtemp(name.data());
    std::filesystem::current_path(dir_);
  }
  ~QxConfigTest() override {
    std::filesystem::current_path(before_);
    std::filesystem::remove_all(dir_);
  }
  std::filesystem::path before_, dir_;
};

TEST_F(QxConfigTest, ReadsProfilesAndCommonKeys) {
  const QxConfig config(
      "CheckCE\r\n  # note\n\n CheckTR \n[Common]\nrealtime = Disable\nlivelist_dir=/old\n"
      "livelist_dir = /a=b "
      "\ninternal_compile_log=/log\ninternal_compile_log=\nother=1\nopenssl_certs=/certs");
  EXPECT_EQ(config.profiles, "CheckCE,CheckTR");
  EXPECT_FALSE(config.realtime);
  EXPECT_EQ(config.livelistDir, "/a=b");
  EXPECT_EQ(config.internalCompileLog, "");
  EXPECT_EQ(config.opensslCerts, "/certs");
  EXPECT_EQ(config.lineCount, 9u);
}

TEST_F(QxConfigTest, SortsItemsIntoBlackAndWhiteLists) {
  const QxConfig config(
      "[Domain]\nSpam.Sample\n[whitedomain]\ngood.sample\n[ip]\n10.0.0.1\n10.0.0.1\n[QXPattern]\nAb\n"
      "[blackurl]\nhttp://a\n[whitesubject]\nhello\n[unknown]\nx");
  EXPECT_GE(config.blackDomains.findKey(toBlock("spam.SAMPLE")), 0);
  EXPECT_LT(config.blackDomains.findKey(toBlock("good.sample")), 0);
  EXPECT_GE(config.whiteDomains.findKey(toBlock("good.sample")), 0);
  EXPECT_GE(config.blackPatterns.findKey(toBlock("Ab")), 0);
  EXPECT_LT(config.blackPatterns.findKey(toBlock("ab")), 0);
  EXPECT_EQ(config.blackIps.count(), 2u);
  EXPECT_EQ(config.blackUrls[0].view(), "http://a");
  EXPECT_EQ(config.whiteSubjects[0].view(), "hello");
  EXPECT_EQ(config.lineCount, 8u);
  EXPECT_EQ(config.problems, std::vector<std::string>{"configuration: no list has the name [unknown]"});
}

TEST_F(QxConfigTest, LayersFilesBeforeTheCallersText) {
  std::ofstream("profile") << "A\n[from]\nx@a";
  std::ofstream("current.conf") << "y@b\n[common]";
  QxConfig config("realtime=disable");
  EXPECT_EQ(config.profiles, "A");
  EXPECT_EQ(config.blackFroms.count(), 2u);
  EXPECT_FALSE(config.realtime);

  std::filesystem::remove("profile");
  std::filesystem::remove("current.conf");
  config.Init("B");
  EXPECT_EQ(config.profiles, "B");
  EXPECT_EQ(config.blackFroms.count(), 0u);
  EXPECT_TRUE(config.realtime);
}

}  // namespace
