/*
 * Creates, updates and releases contexts through the Qx functions and judges them by the scores of
 * small scans, the status text and the log. The fixture supplies a temporary folder and, beside
 * it, two keyword files whose versions and scores tell which dictionary is in force. A test writes
 * its lists first, since a context reads them when it is created or updated; then it scans through
 * a TestHost and releases the context itself.
 */
#include "engine/context.h"

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "checks/mailboxlists.h"
#include "core/testing.h"
#include "engine/context.h"
#include "engine/testhost.h"

namespace {

namespace fs = std::filesystem;

// A size below 256 shows where the text is cut. It counts the closing null: 11 leaves the ten
// letters of `dictionary`, 1 leaves an empty text. It must not exceed the buffer.
std::string statusOf(RO_CONTEXT* context, uint32_t size = 256) {
  char text[256] = "?";
  QxContextStatus(context, text, size);
  return text;
}

// The number in front of the rule's name becomes the score of a mail that has a subject:
// `<150>one` gives `Subject: x` 150.
std::string dictionaryOf(const char* version, const char* rule) {
  return std::string("[#param]\nversion=") + version + "\n[^=SpamRegex]\n" + rule + ": (Subject=.)\n";
}

struct ContextTest : testing::Test {
  void write(const char* list, const char* image) { std::ofstream(folder / list) << image << '\n'; }

  // Declared first because the keyword files take their paths from it. They lie beside the folder,
  // so lists in it name them with `../`.
  const TestFolder folder{"context"};
  const KeywordFile one{dictionaryOf("9.1.1", "<150>one").c_str(), folder.string() + ".one"};
  const KeywordFile two{dictionaryOf("9.2.2", "<200>two").c_str(), folder.string() + ".two"};
};

// qxpatchonly.list serves until there is a qxpatch.list, which then takes its place: 150 becomes
// 200. When that one names a file that isn't there, the first serves again and the score is back
// at 150.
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

TEST_F(ContextTest, TellsWhatCouldNotBeUsed) {
  const KeywordFile misfit("[patch $Nowhere]\n+x\n", folder.string() + "/misfit.dat");
  const std::string log = folder.string() + "/log";
  write("qxpatch.list", "misfit.dat\nmissing.dat");
  RO_CONTEXT* const context =
      QxCreateSpeedupContextWithConfig(folder.c_str(), ("[common]\ninternal_compile_log=" + log).c_str());
  // Read while the context still exists, so the warnings must have reached the file by then.
  std::ifstream file(log);
  const std::string logged(std::istreambuf_iterator<char>(file), {});
  char status[2048];
  QxContextStatus(context, status, sizeof status);
  for (const char* name :
       {"misfit.dat: ", "missing.dat: can't be read", "qxpatch.list: makes no dictionary"}) {
    EXPECT_NE(logged.find("Warning : " + folder.string() + '/' + name), logged.npos) << logged;
    EXPECT_NE(std::string(status).find("warning = " + folder.string() + '/' + name), std::string::npos)
        << status;
  }
  QxReleaseSpeedupContext(context);
}

TEST_F(ContextTest, TellsWhatLeadsToNoProxy) {
  const struct {
    std::string proxy;
    bool isTold;
  } cases[] = {{"proxy", true},       {"https://proxy:3128", true}, {"http://", true},
               {"proxy:3128", false}, {"http://proxy", false},      {"", false}};
  for (const auto& c : cases) {
    RO_CONTEXT* const context =
        QxCreateSpeedupContextWithConfig(folder.c_str(), ("[common]\nlivelist_proxy=" + c.proxy).c_str());
    EXPECT_EQ(statusOf(context).find("warning = livelist_proxy=" + c.proxy + ':') != std::string::npos,
              c.isTold)
        << c.proxy;
    QxReleaseSpeedupContext(context);
  }
}

TEST_F(ContextTest, ScansAskTheLiveLists) {
  const std::string attributes =
      "url=http://127.0.0.1:0/l variable=Subject spamstate=1 spamscore=300";  // no server
  const KeywordFile lists(("[#LiveList]\n" + attributes).c_str(), folder / "lists.dat");
  // The answer comes from this cache file. Its path follows from the attributes and the directory,
  // so both must match what the dictionary and the settings give the context below.
  std::ofstream(QXRT_list(toBlock(attributes), folder.string(), 0).cachePath) << "hello\n.";
  write("qxpatch.list", "lists.dat");
  const std::string settings = "[common]\nlivelist_dir=" + folder.string();
  const std::string mail = "From: ann@a.example\r\nSubject: hello\r\n\r\n";

  TestHost host;
  EXPECT_EQ(QxStartLiveLists(nullptr), QX_ERROR);
  host.context = QxCreateSpeedupContext();
  EXPECT_EQ(QxStartLiveLists(host.context), 0);
  // The lists were started while there were none. The first update brings one in, the second
  // replaces it, and neither needs another start.
  for (int updates = 0; updates < 2; ++updates) {
    QxUpdateSpeedupContextWithConfig(host.context, folder.c_str(), settings.c_str());
    while (host.scan(mail) != QX_SPAM) continue;  // a busy machine may take too long to answer
    EXPECT_EQ(host.record.score, 300);
  }
  EXPECT_EQ(QxStartLiveLists(host.context), 1);

  // A child has no threads for them until it asks for its own.
  const pid_t child = fork();
  // fork copies the calling thread alone, so the child's first scan gets no answer. _exit runs no
  // destructors and no exit handlers, which belong to the parent.
  if (!child) {
    const bool isClean = host.scan(mail) == QX_CLEAN;
    const bool isStarted = QxStartLiveLists(host.context) == 1;
    while (host.scan(mail) != QX_SPAM) continue;
    QxReleaseSpeedupContext(host.context);
    _exit(isClean && isStarted ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);

  // Nothing changes what the recipient's own lists say.
  const char* const usualFolder = std::exchange(mailboxFolder, folder.c_str());
  fs::create_directories(folder / "b.example/jo");
  std::ofstream(folder / "b.example/jo/whitedomains") << "a.example\n";
  host.record.mailbox = "jo@b.example";
  // Repeated because the live list may or may not answer in time; the recipient's white domain has
  // to win either way.
  for (int i = 0; i < 9; ++i) EXPECT_EQ(host.scan(mail), QX_CLEAN);
  mailboxFolder = usualFolder;
  QxReleaseSpeedupContext(host.context);
}

// Anybody may be able to create files in the working directory.
TEST_F(ContextTest, PassesOverWhatOthersMayHaveWrittenInTheWorkingDirectory) {
  const fs::path before = fs::current_path();
  fs::current_path(folder);
  write("qxpatch.list", ("../" + fs::path(one.path).filename().string()).c_str());
  write("current.conf", "[whitefrom]\n*");
  // Lets others write to the given files, scans with a context that finds its files in the working
  // directory, and takes the right back, so that one call doesn't affect the next.
  const auto scoreWith = [](std::initializer_list<std::string> shared) {
    for (const std::string& path : shared)
      fs::permissions(path, fs::perms::others_write, fs::perm_options::add);
    TestHost host;
    host.context = QxCreateSpeedupContext();
    host.scan("From: a@b.example\r\nSubject: x\r\n\r\n");
    const std::string status = statusOf(host.context);
    QxReleaseSpeedupContext(host.context);
    for (const std::string& path : shared) {
      EXPECT_NE(status.find(path + ": isn't used"), std::string::npos) << status;
      fs::permissions(path, fs::perms::others_write, fs::perm_options::remove);
    }
    return host.record.score;
  };
  // -2009 comes from the white list in current.conf, 150 from the patched dictionary. Refusing the
  // patch list or the keyword file it names leaves less than 150.
  EXPECT_EQ(scoreWith({}), -2009);
  EXPECT_EQ(scoreWith({"current.conf"}), 150);
  EXPECT_LT(scoreWith({"current.conf", "qxpatch.list"}), 150);
  EXPECT_LT(scoreWith({"current.conf", "../" + fs::path(one.path).filename().string()}), 150);
  fs::current_path(before);
}

TEST_F(ContextTest, GivesItsConfigurationToEveryScan) {
  TestHost host;
  host.context = QxCreateSpeedupContextWithConfig(nullptr, "OUT\n[from]\n*@b.example\n");
  host.message = QxCreateMessageContext();
  EXPECT_EQ(host.scan("From: a@b.example\r\n\r\n"), QX_SPAM);
  EXPECT_EQ(host.record.score, 2009);
  EXPECT_NE(std::string(host.version).find("Profile: OUT;"), std::string::npos) << host.version;
  EXPECT_EQ(std::string(host.version).find("SpeedupContext"), std::string::npos) << host.version;

  // Taken from the host but not released, as the message context has scanned with it. The next
  // scan must owe it nothing: the sender's score is gone, and the keyword file's rule needs a
  // subject, which this mail lacks.
  RO_CONTEXT* const context = std::exchange(host.context, nullptr);
  host.record.keywordFile = one.path.c_str();
  EXPECT_EQ(host.scan("From: a@b.example\r\n\r\n"), QX_CLEAN);
  EXPECT_NE(std::string(host.version).find("(No SpeedupContext)"), std::string::npos) << host.version;
  QxReleaseMessageContext(host.message);
  QxReleaseSpeedupContext(context);
}

}  // namespace
