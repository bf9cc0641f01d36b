/*
 * Checks how QxConfig sorts, layers and reports lines, using real files. The fixture moves the
 * process into a new temporary folder for each test, where relative names such as "profile" and
 * "current.conf" are then found. Reading happens in the constructor or in Init, so a file must be
 * written before that. The absolute paths under /etc are tried as well, so the exact expectations
 * need a host without such files.
 */
#include "dictionary/qxconfig.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

// Configuration files are also looked for in the working directory.
class QxConfigTest : public testing::Test {
 protected:
  QxConfigTest() : before_(std::filesystem::current_path()) {
    // mkdtemp writes the final name over the six X in place, so it needs a string that may be
    // changed.
    std::string name = (std::filesystem::temp_directory_path() / "ostrel-config-XXXXXX").string();
    dir_ = mkdtemp(name.data());
    std::filesystem::current_path(dir_);
  }
  ~QxConfigTest() override {
    // The process leaves the folder before it is deleted; otherwise it would stand in a directory
    // that no longer exists.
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
  // The second, empty value replaces "/log".
  EXPECT_EQ(config.internalCompileLog, "");
  EXPECT_EQ(config.opensslCerts, "/certs");
  // Two profile words and seven settings, among them "other", which no setting is called. The
  // heading, the note and the blank line don't count.
  EXPECT_EQ(config.lineCount, 9u);
}

TEST_F(QxConfigTest, SortsItemsIntoBlackAndWhiteLists) {
  const QxConfig config(
      "[Domain]\nSpam.Sample\n[whitedomain]\ngood.sample\n[ip]\n10.0.0.1\n10.0.0.1\n[QXPattern]\nAb\n"
      "[blackurl]\nhttp://a\n[whitesubject]\nhello \xC2\xA0\nT\xC2 \n[unknown]\nx");
  EXPECT_GE(config.blackDomains.findKey(toBlock("spam.SAMPLE")), 0);
  EXPECT_LT(config.blackDomains.findKey(toBlock("good.sample")), 0);
  EXPECT_GE(config.whiteDomains.findKey(toBlock("good.sample")), 0);
  EXPECT_GE(config.blackPatterns.findKey(toBlock("Ab")), 0);
  EXPECT_LT(config.blackPatterns.findKey(toBlock("ab")), 0);
  // A pattern list keeps duplicates: the same address was given twice.
  EXPECT_EQ(config.blackIps.count(), 2u);
  EXPECT_EQ(config.blackUrls[0].view(), "http://a");
  // The blank and the no-break space behind the word are both gone, while the C2 in the next entry
  // has a plain blank after it and stays.
  EXPECT_EQ(config.whiteSubjects[0].view(), "hello");
  EXPECT_EQ(config.whiteSubjects[1].view(), "T\xC2");  // a letter of Latin-1
  EXPECT_EQ(config.lineCount, 9u);
  ASSERT_EQ(config.problems.size(), 1u);
  // The heading is the fifteenth line of the text. The x below it is dropped without a message of
  // its own, though it is one of the nine lines counted.
  EXPECT_TRUE(config.problems[0].starts_with("configuration:15: [unknown]: no list has this name"));
}

TEST_F(QxConfigTest, LayersFilesBeforeTheCallersText) {
  // The temporary stream is closed at the end of the statement, so the text is on disk before the
  // configuration reads it.
  std::ofstream("profile") << "A\n[from]\nx@a";
  // The three bytes of the UTF-8 mark must be skipped, or the first line wouldn't start with a
  // bracket and would count as a profile word.
  std::ofstream("current.conf") << "\xEF\xBB\xBF[from]\r\ny@b\r\n";
  QxConfig config("B\n[common]\nrealtime=disable");  // whatever list the files end in
  EXPECT_EQ(config.profiles, "A,B");
  EXPECT_EQ(config.blackFroms.count(), 2u);
  EXPECT_FALSE(config.realtime);
  EXPECT_THAT(config.problems, testing::IsEmpty());

  std::filesystem::remove("profile");
  std::filesystem::remove("current.conf");
  // The same object is filled again: nothing of the first reading may remain, and realtime must
  // return to its default.
  config.Init("B");
  EXPECT_EQ(config.profiles, "B");
  EXPECT_EQ(config.blackFroms.count(), 0u);
  EXPECT_TRUE(config.realtime);
}

TEST_F(QxConfigTest, TriesAFolderInPlaceOfTheHostsOwn) {
  std::ofstream("profile") << "A\n";
  std::filesystem::create_directory("new");
  std::ofstream("new/profile") << "B\n";
  std::ofstream("new/current.conf") << "[from]\nx@a\n";
  // The "A" in the working directory's own profile must not show up, since a folder is given.
  const QxConfig config(nullptr, {}, "new");
  EXPECT_EQ(config.profiles, "B");
  EXPECT_EQ(config.blackFroms.count(), 1u);
}

TEST_F(QxConfigTest, TellsWhatIsNotUsed) {
  const struct {
    const char *file, *text, *profiles;
    std::vector<std::string> problems;
  } cases[] = {
      {"profile", "CheckCE, CheckTR\n\n# note\nv=1\n", "CheckCE, CheckTR,v=1", {}},
      {"profile",
       "acme.example\nCaf\xE9 (Nord) $5\nops@b.example/eu\n",
       "acme.example,Caf\xE9 (Nord) $5,ops@b.example/eu",
       {}},
      {"profile",
       "CheckCE CheckTR\nA,B_1 # note\nA;B\n",
       "CheckCE CheckTR,A,B_1 # note,A;B",
       {"profile:1: CheckCE CheckTR: counts as one word; each, and each remark, needs its own line",
        "profile:2: A,B_1 # note: counts as one word; each, and each remark, needs its own line",
        "profile:3: A;B: counts as one word; each, and each remark, needs its own line"}},
      // The shell's: a host may be started in /etc.
      {"profile",
       "# sh\nPATH\nif [ $PS1 ]; then\nfi\n",
       "",
       {"profile:3: a script, so nothing of this file is used"}},
      {"profile",
       "\xFF\xFE"
       "A\0\n",
       "",
       {"profile: isn't used, since it is in UTF-16, not in UTF-8"}},
      {"current.conf",
       "*@b.example\nA\n[from]\nx@a\n",
       "*@b.example,A",
       {"current.conf:1: no list's name stands above this line: it counts as a profile word",
        "current.conf:2: no list's name stands above this line: it counts as a profile word"}},
      {"current.conf", "# note\r[from]\rx@a\r", "", {"current.conf:1: lines end in CR alone, not in LF"}},
      {"current.conf",
       "[common]\nrealtime=off\nlivelist-dir=/x\n[from\n",
       "",
       {"current.conf:2: realtime is enable or disable",
        "current.conf:3: livelist-dir: no setting has this name; there are realtime livelist_proxy "
        "livelist_dir "
        "openssl_certs internal_compile_log qxgni_mixing",
        "current.conf:4: [from: no list, so what follows isn't used; an entry needs a star in place of the "
        "bracket"}},
  };
  for (const auto& c : cases) {
    // Written as a C string, so the UTF-16 case stops at its zero byte and leaves a file of three
    // bytes: FF, FE and 41.
    std::ofstream(c.file) << c.text;
    const QxConfig config;
    EXPECT_EQ(config.profiles, c.profiles) << c.text;
    EXPECT_EQ(config.problems, c.problems) << c.text;
    // Cases use two file names, and one left behind would be read in the next case, too.
    std::filesystem::remove(c.file);
  }
  std::ofstream("current.conf") << std::string(1000, '\n') + "[from]\n" + "a\nb\n";
  const QxConfig config("[ip]\n1\n", [](ListKind kind, TBLOCK entry) {
    return kind == ListKind::ip || entry.front() == 'b' ? "no" : "";
  });
  // Problems stand in the order of reading, files first, and line numbers start anew for the
  // caller's text.
  EXPECT_EQ(config.problems,
            (std::vector<std::string>{"current.conf:1003: b: no", "configuration:2: 1: no"}));
}

}  // namespace
