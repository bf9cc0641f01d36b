/*
 * Checks what becomes of mail whose analysis costs more than is allowed. The tests make work with
 * a pattern that can't match a long run of "a<", and scan through a TestHost or straight through
 * QxScanMessageInternal, whose last argument limits the work. Such mail must be spam unless lists
 * free it, a virus found in time must stay one, and a scan cut short must leave nothing behind for
 * the next.
 */
#include "engine/judge.h"

#include <cstring>
#include <fstream>

#include "checks/mailboxlists.h"
#include "core/testing.h"
#include "engine/scan.h"
#include "engine/testhost.h"
#include "toolkit/testing.h"

namespace {

std::string attached(const std::string& letter) {
  return "--b\r\nContent-Type: message/rfc822\r\n\r\n" + letter + "\r\n";
}

const std::string head =
    "From: Jo <jo@a.example>\r\nSubject: plan\r\nMIME-Version: 1.0\r\n"
    "Content-Type: multipart/mixed; boundary=b\r\n\r\n";

TEST(Judge, MoreWorkThanHonestMailMakesIsSpam) {
  // In "a<a<...>@" the @ stands behind the >, which [^>]* can't cross, so the pattern never
  // matches, but a search may try very many pairs of a and < before it gives up.
  const KeywordFile keywords(
      "[^=SpamRegex]\n<150>hard: (Subject=a.*<[^>]*@)\n[^CheckEmbedded]\non: (Version=.)\n"
      "[^No-CryptSpamCause]\non: (Version=.)\n");
  TestHost host;
  host.record.keywordFile = keywords.path.c_str();
  for (const int count : {3, 100}) {
    const std::string letter = "Subject: " + copies("a<", 500) + ">@\r\n\r\nText";
    host.scan(head + copies(attached(letter), count) + "--b--");
    const std::string cause = host.cause;
    // Causes are joined by "; ", so this compares what follows the last one: nothing for 3
    // letters, the added entry for 100.
    EXPECT_EQ(cause.substr(cause.rfind("; ") + 2), count > 3 ? "Costly texts (100)" : "") << count;
  }
  EXPECT_EQ(host.record.status, QX_SPAM);
}

TEST(Judge, ListsDecideOverCostlyMail) {
  const TestFolder folder("judge");
  // The mailbox lists are found through this global. It is put back at the end, or later tests
  // would go on looking in this folder.
  const char* const usualFolder = std::exchange(mailboxFolder, folder.c_str());
  std::filesystem::create_directories(folder / "own.example/ann");
  std::ofstream(folder / "own.example/ann/whitedomains") << "a.example\n";
  const std::string mail = "From: Jo <jo@a.example>\r\nSubject: plan\r\n\r\n" + copies("a<", 500) + ">@";
  const KeywordFile keywords(
      "[^=SpamRegex]\nhard: (Content=a.*<[^>]*@)\n[^No-CryptSpamCause]\non: (Version=.)\n");
  // Client lists come first: a black subject beats ann's white domain, a white subject beats
  // "-jo". Then comes the mailbox, which beats "-jo" too. In the last two rows both caller lists
  // name the sender, and the verdict agrees with the second.
  const struct {
    const char *mailbox, *configuration, *first, *second;
    int verdict;
  } cases[] = {
      {nullptr, "", "", "", QX_SPAM},
      {"ann@own.example", "", "", "", QX_CLEAN},
      {"ann@own.example", "[blacksubject]\npl*\n", "", "", QX_SPAM},
      {nullptr, "[whitesubject]\npl*\n", "-jo@a.example", "", QX_CLEAN},
      {"ann@own.example", "", "-jo@a.example", "", QX_CLEAN},
      {nullptr, "", "+jo@a.example", "", QX_CLEAN},
      {nullptr, "", "+jo@a.example", "-jo@a.example", QX_SPAM},
      {nullptr, "", "-jo@a.example", "+jo@a.example\n+*@a.example", QX_CLEAN},
  };
  for (const auto& c : cases) {
    TestHost host;
    host.record.keywordFile = keywords.path.c_str();
    host.record.mailbox = c.mailbox;
    host.record.firstList = c.first;
    host.record.firstListLength = static_cast<uint32_t>(std::strlen(c.first));
    host.record.secondList = c.second;
    host.record.secondListLength = static_cast<uint32_t>(std::strlen(c.second));
    host.record.message = mail.c_str();
    host.record.messageLength = static_cast<uint32_t>(mail.size());
    host.context = QxCreateSpeedupContextWithConfig(nullptr, c.configuration);
    host.message = QxCreateMessageContext();
    EXPECT_EQ(QxScanMessageInternal(&host.record, host.context, host.message, 100'000), c.verdict)
        << host.cause;
    // Hosts may go on to ask the object.
    EXPECT_EQ(host.message->header.hdrSubject.view(), "plan");
    EXPECT_EQ(host.message->evidence.spamState, c.verdict);
    QxReleaseMessageContext(host.message);
    QxReleaseSpeedupContext(host.context);
  }
  mailboxFolder = usualFolder;
}

TEST(Judge, AVirusStaysOneWhenItsFieldsCostTooMuch) {
  const KeywordFile keywords(
      "[^=AlwaysRegexVirus]\nplan: (Subject=plan)\n[^InternalParamsFields]\nhard: (Content=a.*<[^>]*@)\n"
      "[^No-CryptSpamCause]\non: (Version=.)\n");
  TestHost host;
  host.record.keywordFile = keywords.path.c_str();
  const QXUSERSETUP user = {{20, -100, 200, 0}, QX_CHECK_VIRUS};
  const QXGLOBALSETUP house = {8, QX_CHECK_VIRUS};
  host.record.userSetup = &user;
  host.record.globalSetup = &house;
  const std::string mail = "From: Jo <jo@a.example>\r\nSubject: plan\r\n\r\n" + copies("a<", 500) + ">@";
  EXPECT_EQ(host.scan(mail), QX_VIRUS);
  const std::string cause = host.cause;
  // The record still describes the same mail, now with a limit that the pattern for the field
  // exceeds. The virus that the first pass kept must come back with its cause unchanged.
  EXPECT_EQ(QxScanMessageInternal(&host.record, nullptr, nullptr, 100'000), QX_VIRUS);
  EXPECT_EQ(host.cause, cause);
}

// Wherever it ends, nothing that was half read is told or stays for the next scan.
TEST(Judge, EndsAnywhere) {
  const std::string words = copies("Some more words about the <b>plan</b> for a.example, ", 30);
  const std::string page =
      "<!doctype html><style>.a" + copies("b", 100) + "{color:red} p{font:9px x}</style><title>" + words +
      "</title><p class=c title='" + words + "'><a href='http://h.example/" + copies("x", 500) + "'>" +
      words + "</a><img src=cid:a alt='" + words + "'><div style=display:none>" + words + "</div>";
  const std::string alternatives =
      "--b\r\nContent-Type: multipart/alternative; boundary=c\r\n\r\n--c\r\n\r\n" +
      copies("other texts, ", 40) + "\r\n--c\r\nContent-Type: text/html; charset=utf-8\r\n\r\n" + page +
      "\r\n--c--\r\n";
  const std::string mail = head + alternatives + attached(head + alternatives + "--b--") +
                           testAttachment("a.html", page) + testAttachment("a.txt", words) + "--b--";

  TestHost host;
  host.context = QxCreateSpeedupContext();
  host.message = QxCreateMessageContext();
  host.record.profile = "PlainCause";
  char header[2048];
  host.record.header = header;
  host.record.headerSize = sizeof header;
  host.record.flags |= QX_FULL_CHECK | QX_WANT_HEADER;
  const int verdict = host.scan(mail);
  const std::string cause = host.cause;
  int ends = 0;
  // Each turn allows 1'000 more, until the cause equals that of the plain scan above. Up to then
  // the verdict must be spam with a score of 100, however little was read.
  for (uint64_t room = 0;; room += 1'000) {
    const int status = QxScanMessageInternal(&host.record, host.context, host.message, room);
    if (host.cause == cause) break;
    ++ends;
    EXPECT_EQ(status, QX_SPAM) << room;
    EXPECT_EQ(host.record.score, 100) << room;
    const std::string told = host.cause;
    EXPECT_TRUE(told.empty() || told.ends_with("; Costly texts (100)")) << told;
    // An empty cause means that not even the second pass fitted; then no header may be told
    // either.
    EXPECT_EQ(host.record.headerLength > 0, !told.empty()) << room;
    // The same context and message objects serve the cut scan and this full one, so anything left
    // over would show here.
    EXPECT_EQ(host.scan(mail), verdict) << room;
    EXPECT_EQ(host.cause, cause) << room;
  }
  // At least 21 cuts, so the rooms from 0 to 20'000 all ended early.
  EXPECT_GT(ends, 20);
  QxReleaseMessageContext(host.message);
  QxReleaseSpeedupContext(host.context);
}

}  // namespace
