/*
 * Checks from a host's side what the exported scan functions return and what they write into the
 * caller's record and buffers. A KeywordFile holds the few rules that a test needs, so that scores
 * such as 300 come from the test's own text, and TestHost.scan hands record, context and message
 * object on together. A TestHost keeps its record from scan to scan, so later steps of a test
 * build on the flags, sizes and buffer contents that earlier ones left. The last test uses the
 * standalone functions instead, which take neither record nor context.
 */
#include "engine/scan.h"

#include <cstring>
#include <future>

#include "core/spamcause.h"
#include "engine/testhost.h"

namespace {

// The first rule gives 300 to the subject below. The second section leaves the cause readable
// while the profile is "plain"; without that profile it comes coded.
constexpr const char* pills =
    "[^=SpamRegexBeforeWhite]\n<300>hello: (Subject=cheap pills)\n[^No-CryptSpamCause]\non: (Profil=plain)\n";
constexpr const char* message = "From: a@b.example\r\nSubject: cheap pills\r\n\r\nText\r\n";

TEST(Scan, FindsWhatTheKeywordFileKnows) {
  const KeywordFile keywords((std::string(pills) + "[^SpamType]\n<22>pills: (Subject=pills)\n").c_str());
  TestHost host;
  host.record.keywordFile = keywords.path.c_str();
  host.record.profile = "plain";
  EXPECT_EQ(host.scan(message), QX_SPAM);
  EXPECT_EQ(host.record.status, QX_SPAM);
  EXPECT_EQ(host.record.score, 300);
  EXPECT_EQ(host.record.headerBlockLength, 43);
  EXPECT_EQ(host.cause, std::string(host.version) + "; ^hello (300)");

  // Without the profile the same text comes coded.
  host.record.profile = nullptr;
  host.scan(message);
  STR cause;
  QMSpamCause::Uncrypt(host.cause, cause);
  EXPECT_EQ(cause, std::string(host.version) + "; ^hello (300)");
  // Coding doubles the length, so a host needs a cause buffer twice as large as for the plain
  // text.
  EXPECT_EQ(std::strlen(host.cause), 2 * cause.size());
  host.record.profile = "CheckSpamType";
  // With this profile the status is the number of the [^SpamType] rule that matched, 22 here, and
  // not QX_SPAM. A subject that the rule doesn't match gives QX_CLEAN.
  EXPECT_EQ(host.scan(message), 22);
  EXPECT_EQ(host.scan("Subject: hello\r\n\r\nText"), QX_CLEAN);
}

TEST(Scan, ReadsTheGroupsThatTheRecordHolds) {
  const KeywordFile keywords(
      "[^=SpamRegex]\n<150>a: (Profil=x)\n<70>b: (Param=y)\n[^InternalParamsFields]\nS: (Subject=.)\n");
  // The record's size tells which fields the host knows, and those beyond it are neither read nor
  // written. Three bytes of versionSize are too few for any scan. Up to profile, rule a gives 150;
  // once params is covered as well, rule b adds 70, which makes 220. The fields buffer is filled
  // only when fieldsSize lies within the size too. A size larger than the structure is accepted.
  const struct {
    size_t size;
    int status;
    int32_t score;
    const char* fields;
  } cases[] = {
      {offsetof(QXSCANPARAMS, versionSize) + 3, QX_ERROR, -1, ""},
      {offsetof(QXSCANPARAMS, versionSize) + 4, QX_CLEAN, 0, ""},
      {offsetof(QXSCANPARAMS, profile) + sizeof(char*), QX_SPAM, 150, ""},
      {offsetof(QXSCANPARAMS, auxiliarySize) + 4, QX_SPAM, 220, ""},
      {offsetof(QXSCANPARAMS, fieldsSize) + 4, QX_SPAM, 220, "S=cheap pills\r\n"},
      {sizeof(QXSCANPARAMS) + 100, QX_SPAM, 220, "S=cheap pills\r\n"},
  };
  for (const auto& c : cases) {
    TestHost host;
    host.record.size = static_cast<uint32_t>(c.size);
    // A score that no scan gives here, so that -1 afterwards proves that a refused record was left
    // alone.
    host.record.score = -1;
    host.record.keywordFile = keywords.path.c_str();
    host.record.profile = "x";
    host.record.params = "y";
    EXPECT_EQ(host.scan(message), c.status) << c.size;
    EXPECT_EQ(host.record.score, c.score) << c.size;
    EXPECT_STREQ(host.fields, c.fields) << c.size;
  }
}

TEST(Scan, TellsWhatCantBeScanned) {
  TestHost host;
  // Marks both results. The last line of the test compares their sum with 2 * 77 = 154, which
  // holds as neither the failures nor the empty messages write them, although the latter return
  // QX_CLEAN.
  host.record.status = host.record.score = 77;
  host.record.messageFile = "no-such-file";
  EXPECT_EQ(QxScanMessage(nullptr), QX_ERROR);
  // Without QX_FROM_FILE the file name doesn't count, and no message in memory has been given yet.
  EXPECT_EQ(QxScanMessage(&host.record), QX_ERROR);
  EXPECT_EQ(host.scan(""), QX_CLEAN);
  host.record.flags |= QX_FROM_FILE;
  EXPECT_EQ(QxScanMessage(&host.record), QX_ERROR_FILE);
  host.record.messageFile = "/dev/null";  // as an empty message in memory
  EXPECT_EQ(QxScanMessage(&host.record), QX_CLEAN);
  EXPECT_NE(host.version[0], 0);
  // An empty message does fill in the version. It is cleared here to show that a keyword file that
  // can't be used leaves it empty.
  host.version[0] = 0;
  host.record.keywordFile = "no-such-file";
  EXPECT_EQ(host.scan(message), QX_ERROR_KEYWORDS);
  const KeywordFile patch("[patch ^=SpamRegex]\n+<300>x: (Subject=.)\n");
  host.record.keywordFile = patch.path.c_str();  // knows nothing by itself
  EXPECT_EQ(host.scan(message), QX_ERROR_KEYWORDS);
  EXPECT_EQ(host.version[0], 0);
  EXPECT_EQ(host.record.status + host.record.score, 2 * 77);
}

TEST(Scan, WritesTheVerdictIntoTheHeader) {
  const KeywordFile keywords(pills);
  // The two old verdict fields, one with a continuation line, must vanish completely, or a sender
  // could bring his own verdict.
  const std::string text =
      "X-Spam-Score: 1\r\nX-Antispam-Agent: old\r\n continued\r\nSubject: cheap pills\r\n\r\nText\r\n";
  TestHost host;
  host.record.flags = QX_WANT_HEADER;
  host.record.keywordFile = keywords.path.c_str();
  host.record.subjectPrefix = "[SPAM] ";
  host.scan(text);
  const std::string expected =
      "Subject: [SPAM] cheap pills\r\nX-ANTISPAM-AGENT: " + std::string(host.version) +
      "\r\nX-SPAM-SCORE: 300\r\n\r\n";
  const auto size = static_cast<int32_t>(expected.size());
  // Without a buffer the scan only tells the size needed, with one byte for the terminating zero,
  // and headerLength stays 0.
  EXPECT_EQ(host.record.headerSize, size + 1);
  EXPECT_EQ(host.record.headerLength, 0);

  std::string header(expected.size() + 1, 'x');
  host.record.header = header.data();
  // One byte too few: nothing is written, not even a part, but headerSize is raised to the size
  // needed. That is why the same call succeeds when it is simply repeated.
  host.record.headerSize = size;
  host.scan(text);
  EXPECT_EQ(header[0], 'x');
  EXPECT_EQ(host.record.headerSize, size + 1);
  host.scan(text);
  EXPECT_EQ(header.c_str(), expected);
  EXPECT_EQ(host.record.headerLength, size);

  // A clean message keeps its subject, byte for byte; without a version text nobody signs.
  host.record.versionSize = 0;
  host.scan("Subject:  hello \r\n\r\nText\r\n");
  EXPECT_STREQ(header.c_str(), "Subject:  hello \r\nX-SPAM-SCORE: 0\r\n\r\n");
}

TEST(Scan, RewritesAllOfTheHeaderWhateverIsAnalysed) {
  const KeywordFile keywords("[^None]\na: (Subject=.)\n");
  std::string fields = "A: 1\r\nB: 2\r\n";
  char header[256];
  TestHost host;
  host.record.flags = QX_WANT_HEADER;
  host.record.keywordFile = keywords.path.c_str();
  host.record.versionSize = 0;
  host.record.header = header;
  // These limits bear on what is analysed and may change the score, which is why the expected text
  // takes it from the record. The header block stays 6 + 6 + 2 = 14 bytes long.
  for (const char* limit : {"", "maxmsgsize=0", "maxmsgsize=1", "maxmsgsize=2", "maxmsgsize=-3"}) {
    host.record.params = limit;
    // Set anew for each scan, since a scan may overwrite it with the size it needs.
    host.record.headerSize = sizeof header;
    host.scan(fields + "\r\nx\r\n");
    EXPECT_EQ(host.record.headerBlockLength, 14) << limit;
    EXPECT_EQ(header, fields + "X-SPAM-SCORE: " + std::to_string(host.record.score) + "\r\n\r\n") << limit;
  }
  // SMTP's form stays: a line with one dot would end the message.
  host.record.params = "mode=proxy";
  // In this mode the line with one dot ends the message and isn't counted: 6 + 4 = 10 bytes. The
  // doubled dot before it is copied as it came.
  host.scan("A: 1\r\n..\r\n.\r\n");
  EXPECT_EQ(host.record.headerBlockLength, 10);
  EXPECT_EQ(std::string(header).substr(0, 10), "A: 1\r\n..\r\n");
  // The empty line may come late.
  while (fields.size() < 1 << 20) fields += "X-Filler: " + std::string(500, 'x') + "\r\n";
  host.record.params = "";
  host.scan(fields + "Subject: hi\r\n\r\nText");
  EXPECT_EQ(host.record.headerBlockLength, static_cast<int32_t>(fields.size()) + 15);
}

TEST(Scan, TellsTheSameVersionEverywhere) {
  const KeywordFile keywords(pills);
  TestHost host;
  host.record.keywordFile = keywords.path.c_str();
  host.record.profile = "plain";
  host.record.flags |= QX_FULL_CHECK;
  host.scan(message);
  // QX_FULL_CHECK adds this ending to the version, and the cause has to open with the same longer
  // text.
  EXPECT_TRUE(std::string(host.version).ends_with("Bailout: N/A")) << host.version;
  EXPECT_EQ(host.cause, std::string(host.version) + "; ^hello (300)");
}

TEST(Scan, CutsTextsToTheirBuffers) {
  const KeywordFile keywords(
      "[^InternalParamsFields]\nSubject: (Subject=.)\n[^No-CryptSpamCause]\non: (Version=.)\n");
  const std::string invitation =
      "Subject: x\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n"
      "--b\r\nContent-Type: text/calendar; method=REQUEST; charset=utf-8\r\n\r\nBEGIN:VCALENDAR\r\n"
      "--b\r\nContent-Type: text/calendar; method=PUBLISH\r\n\r\nBEGIN:VCALENDAR\r\n--b--\r\n";
  // Fields are cut between lines only. "Subject=x" with its line end takes 11 bytes and needs 12
  // with the zero; each ical line takes 14 more, hence the steps at 26 and 40. With a size of 1
  // the buffer isn't touched at all.
  const struct {
    int32_t size;
    const char* fields;
  } cases[] = {{1, "?"},
               {11, ""},
               {12, "Subject=x\r\n"},
               {25, "Subject=x\r\n"},
               {26, "Subject=x\r\nical=REQUEST\r\n"},
               {39, "Subject=x\r\nical=REQUEST\r\n"},
               {40, "Subject=x\r\nical=REQUEST\r\nical=PUBLISH\r\n"}};
  for (const auto& c : cases) {
    TestHost host;
    std::strcpy(host.fields, "?");
    host.record.keywordFile = keywords.path.c_str();
    host.record.params = "get-iCal-method";
    host.record.fieldsSize = c.size;
    // Cause and version, unlike the fields, are cut at any byte: 4 leaves three characters and the
    // zero.
    host.record.causeSize = host.record.versionSize = 4;
    host.scan(invitation);
    EXPECT_STREQ(host.fields, c.fields) << c.size;
    EXPECT_STREQ(host.cause, "Ost");
    EXPECT_STREQ(host.version, "Ost");
    // A size of 0 means no buffer, so the text of the scan before remains.
    host.record.causeSize = 0;
    host.scan(invitation);
    EXPECT_STREQ(host.cause, "Ost");
  }
}

TEST(Scan, BlackClientsAreThoseWhoHandTheMessageIn) {
  const KeywordFile keywords("[^No-CryptSpamCause]\non: (Version=.)\n");
  const std::string relay = "Received: from a.example (a.example [9.9.9.9]) by b.example; ";
  // The address given as inet counts, and so does that in the topmost Received line, even when
  // inet names another. The relay's own address isn't on the list, so that line alone gives no
  // hit.
  const struct {
    const char* params;
    std::string received;
    bool hit;
  } cases[] = {
      {"inet=81.2.69.5", "", true},     // SMTP is under way
      {"inet=81.2.69.5", relay, true},  // an older line may be forged
      {"", relay, false},
      {"", "Received: from c.example ([81.2.69.5]) by b.example; x\r\n" + relay, true},
      {"inet=8.8.8.8", "Received: from c.example ([81.2.69.5]) by b.example; x\r\n", true},
  };
  // Each case runs twice, with the address in the record's first list and then in the context's
  // configuration. The list is empty the second time, so that only the configuration can cause the
  // hit.
  for (const bool configured : {false, true})
    for (const auto& c : cases) {
      TestHost host;
      if (configured) host.context = QxCreateSpeedupContextWithConfig(nullptr, "[blackip]\n81.2.69.5\n");
      const std::string list = configured ? "" : "-81.2.69.5\n";
      host.record.firstList = list.data();
      host.record.firstListLength = static_cast<uint32_t>(list.size());
      host.record.keywordFile = keywords.path.c_str();
      host.record.params = c.params;
      const std::string text =
          c.received + (c.received.empty() ? "" : "x\r\n") + "Subject: hello\r\n\r\nText";
      EXPECT_EQ(host.scan(text) == QX_SPAM, c.hit) << c.params << '/' << c.received << host.cause;
      QxReleaseSpeedupContext(host.context);
    }
}

TEST(Scan, AnswersAlikeOnEveryThread) {
  std::vector<std::string> mails;
  for (int i = 0; i < 60; ++i) {
    const std::string n = std::to_string(i), text = "Offer " + n + ": http://h" + n + ".example/?id=" + n;
    mails.push_back(
        "From: \"Ann " + n + "\" <ann@a" + n + ".example>\r\nSubject: " + text +
        (i % 3 ? "\r\n\r\n" + text
               : "\r\nContent-Type: text/html\r\n\r\n<a href=\"http://x.example\">" + text + "</a>"));
  }
  RO_CONTEXT* const context = QxCreateSpeedupContext();
  // The threads share one context, but each has its own host and message object. With `reuse` that
  // object goes through all 60 mails in turn, so anything left over from one mail would show in
  // the next answer. The expected answers come from a single thread without such an object.
  const auto scanAll = [&](bool reuse) {
    TestHost host;
    host.context = context;
    if (reuse) host.message = QxCreateMessageContext();
    std::vector<std::string> answers;
    for (const std::string& mail : mails) {
      const int status = host.scan(mail);
      answers.push_back(std::to_string(status) + host.cause);
    }
    QxReleaseMessageContext(host.message);
    return answers;
  };
  const std::vector<std::string> expected = scanAll(false);
  std::vector<std::future<std::vector<std::string>>> threads;
  for (int i = 0; i < 4; ++i) threads.push_back(std::async(std::launch::async, scanAll, true));
  // Waits for every thread, which must be done before the shared context is released.
  for (auto& thread : threads) EXPECT_EQ(thread.get(), expected);
  QxReleaseSpeedupContext(context);
}

// Hosts end while their threads scan.
TEST(Scan, WorksUntilTheProcessIsGone) {
  // Static, since the function for atexit must be a lambda without captures and can still reach
  // this.
  static TestHost host;
  const auto scanAtTheEnd = [] {
    // The status becomes the exit code and replaces the 77 below. It has to be _exit, as exit must
    // not be called again while it is running.
    std::atexit([] { _exit(host.scan("Subject: Cheap Viagra\r\n\r\nViagra and Cialis")); });
    host.context = QxCreateSpeedupContext();
    std::exit(77);  // destroys what was made since, then calls the function above
  };
  EXPECT_EXIT(scanAtTheEnd(), testing::ExitedWithCode(QX_SPAM), "");
}

TEST(Scan, WorksWithoutAnyContext) {
  int score = -1;
  char cause[64] = {};
  const std::string text = "just text";
  const auto length = static_cast<uint32_t>(text.size());
  EXPECT_EQ(qxStandaloneScan(text.data(), length, nullptr, nullptr, nullptr, &score), QX_SPAM);
  EXPECT_GE(score, 200);
  // Here the score itself is the return value, so errors arrive in the same place as scores.
  EXPECT_EQ(OstrelNotes(text.data(), length, nullptr, nullptr, nullptr), score);
  EXPECT_EQ(qxStandaloneScanWithCause(text.data(), length, "", "", "", &score, cause, sizeof cause), QX_SPAM);
  EXPECT_EQ(std::string(cause).substr(0, 24), "This is not a mail (200)");
  // One byte has room for the terminating zero only.
  qxStandaloneScanWithCause(text.data(), length, "", "", "", &score, cause, 1);
  EXPECT_STREQ(cause, "");

  // The score pointer is required, while the lists may be null, as the calls above show.
  EXPECT_EQ(qxStandaloneScan(text.data(), length, "", "", "", nullptr), QX_ERROR);
  EXPECT_EQ(qxStandaloneScan(nullptr, length, "", "", "", &score), QX_ERROR);
  EXPECT_EQ(OstrelNotes(text.data(), 0, nullptr, nullptr, nullptr), 0);
  EXPECT_EQ(OstrelNotes(nullptr, 1, nullptr, nullptr, nullptr), QX_ERROR);

  // The last list is applied first.
  const std::string mail = "From: a@b.example\r\nSubject: x\r\n\r\n";
  qxStandaloneScanWithCause(mail.data(), static_cast<uint32_t>(mail.size()), "", "-*@b.example", "-a@*",
                            &score, cause, sizeof cause);
  EXPECT_STREQ(cause, "From=a@* (5000);From=*@b.example (5000)");
}

}  // namespace
