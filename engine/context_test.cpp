#include "engine/context.h"

#include <filesystem>
#include <fstream>

#include "engine/testhost.h"

namespace {

namespace fs = std::filesystem;

std::string statusOf(RO_CONTEXT* context, uint32_t size = 256) {
  char text[256] = "?";
  QxContextStatus(context, text, size);
  return text;
}

std::string dictionaryOf(const char* version, const char* rule) {
  return std::string("[#param]\nversion=") + version + "\n[^=SpamRegex]\n" + rule + ": (Subject=.)\n";
}

struct ContextTest : testing::Test {
  ContextTest() { fs::create_directory(folder); }
  ~ContextTest() override { fs::remove_all(folder); }
  void write(const char* list, const char* image) { std::ofstream(folder / list) << image << '\n'; }

  const fs::path folder = testing::TempDir() + "context" + std::to_string(getpid());
  const KeywordFile one{dictionaryOf("9.1.1", "<150>one").c_str(), folder.string() + ".one"};
  const KeywordFile two{dictionaryOf("9.2.2", "<200>two").c_str(), folder.string() + ".two"};
};

TEST_F(ContextTest, TakesItsDictionaryFromThePatchLists) {
  const auto image = [](const KeywordFile& file) { return "../" + fs::path(file.path).filename().string(); };
  write("qxpatchonly.list", image(one).c_str());
  TestHost host;
  host.context = QxCreateSpeedupContextWith(folder.c_str());
  ASSERT_NE(host.context, nullptr);
  EXPECT_TRUE(host.context->pdfReady && host.context->officeReady);
  EXPECT_EQ(statusOf(host.context).substr(0, 27), "dictionary_version = 9.1.1 ");
  EXPECT_EQ(host.scan("Subject: x\r\n\r\n"), QX_SPAM);
  EXPECT_EQ(host.record.score, 150);

  write("qxpatch.list", image(two).c_str());
  EXPECT_EQ(QxUpdateSpeedupContextWithConfig(host.context, folder.c_str(), nullptr), host.context);
  host.scan("Subject: x\r\n\r\n");
  EXPECT_EQ(host.record.score, 200);

  // What can't be loaded is passed over.
  write("qxpatch.list", "nothing.dat");
  QxUpdateSpeedupContextWithConfig(host.context, folder.c_str(), nullptr);
  host.scan("Subject: x\r\n\r\n");
  EXPECT_EQ(host.record.score, 150);
  EXPECT_EQ(statusOf(host.context, 1), "");
  EXPECT_EQ(statusOf(host.context, 11), "dictionary");
  QxReleaseSpeedupContext(host.context);
  QxReleaseSpeedupContext(nullptr);
}

TEST_F(ContextTest, GivesItsConfigurationToEveryScan) {
  TestHost host;
  host.context = QxCreateSpeedupContextWithConfig(nullptr, "OUT\n[from]\n*@b.example\n");
  host.message = QxCreateMessageContext();
  EXPECT_EQ(host.scan("From: a@b.example\r\n\r\n"), QX_SPAM);
  EXPECT_EQ(host.record.score, 2009);
  EXPECT_NE(std::string(host.version).find("Profile: OUT;"), std::string::npos) << host.version;
  EXPECT_EQ(std::string(host.version).find("SpeedupContext"), std::string::npos) << host.version;

  RO_CONTEXT* const context = std::exchange(host.context, nullptr);
  host.record.keywordFile = one.path.c_str();
  EXPECT_EQ(host.scan("From: a@b.example\r\n\r\n"), QX_CLEAN);
  EXPECT_NE(std::string(host.version).find("(No SpeedupContext)"), std::string::npos) << host.version;
  QxReleaseMessageContext(host.message);
  QxReleaseSpeedupContext(context);
}

}  // namespace
