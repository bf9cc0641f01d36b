/*
 * Runs a QxgniClient against a report service on the local host and checks which datagrams arrive
 * and what they say. The fixture writes a server list and points the global qxgniConfig at it; a
 * test then loads a dictionary with use, which initializes the client, and sends messages with
 * reportsOf, which collects the reports. The first test goes through the exported scan functions
 * instead. The client's counter of hundredths outlives both calls, so the order of messages within
 * a test matters.
 */
#include "engine/qxgniclient.h"

#include <fcntl.h>
#include <gmock/gmock.h>

#include <fstream>
#include <thread>

#include "core/purse.h"
#include "core/testing.h"
#include "engine/context.h"
#include "engine/testhost.h"
#include "engine/testreportservice.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::SizeIs;

const std::string mail = "Subject: Hello\r\nFrom: a@a.example\r\n\r\nText\r\n";

struct QxgniClientTest : testing::Test {
  // The global keeps a pointer into serverList, which is const and so stays put until the
  // destructor. The list has both kinds of comment, an empty line, blanks around address and port,
  // and a carriage return, all of which the client must cope with.
  QxgniClientTest() {
    qxgniConfig = serverList.c_str();
    listServers("; comment\r\n#\n\n 127.0.0.1 : " + service.port() + " \r\n");
  }
  ~QxgniClientTest() override {
    std::remove(serverList.c_str());
    // Without this the global would point into a string that is about to be destroyed.
    qxgniConfig = usualList;
  }
  // Replaces the list. The temporary stream closes the file at the end of the statement, but the
  // client reads it only in init, so a new list counts from the next use on.
  void listServers(const std::string& text) const { std::ofstream(serverList) << text; }

  // The reports that one message gives.
  std::vector<std::string> reportsOf(const std::string& params, WCLK start = {}) {
    // The same message object serves again and again, so it is initialized with the present
    // dictionary each time. A start of zero means that none is known and is reported as an
    // analysis time of 0.
    message.Init(nullptr, dictionary, nullptr);
    message.setParams(params.c_str());
    message.read(mail);
    client.send(message, start);
    return service.reports();
  }
  // Returns what init complained about. It chooses a server and makes a new cipher but leaves the
  // counter alone.
  std::vector<std::string> use(const char* source) {
    dictionary = testDictionary(source);
    std::vector<std::string> problems;
    client.init(*dictionary, config, problems);
    return problems;
  }

  // Is initialized before the constructor's body changes the global, so it holds the path to
  // restore.
  const char* const usualList = qxgniConfig;
  const std::string serverList = testing::TempDir() + "servers" + std::to_string(getpid());
  ReportService service;
  const QxConfig config;
  std::shared_ptr<HSTUFF> dictionary;
  QxgniClient client;
  TestMessage message;
};

TEST_F(QxgniClientTest, ScansAreReportedInAllForms) {
  const TestFolder folder("reports");
  std::ofstream(folder / "qxpatchonly.list") << "image.dat\n";
  TestHost host;
  // The first call has no context and makes one; later calls update that one.
  const auto useDictionary = [&](const std::string& more, const char* settings) {
    const std::string source =
        "[#param]\nversion=9.1.1\n[^QXGNI]\nmail: (Subject=.)\n"
        "[^QXGNI-Fields]\nTopic: (Subject=.)\nSite: (Param=mode=.)\n" +
        more;
    const KeywordFile image(source.c_str(), folder / "image.dat");
    host.context = QxUpdateSpeedupContextWithConfig(host.context, folder.c_str(), settings);
  };
  // The profile OUT adds the sender's UserId in front of the recipient's, hence two such lines in
  // the expected report. The mode is there for the Site field.
  host.record.profile = "OUT";
  host.record.params = "mailfrom=me\nrcptto=you\nmode=x";
  const auto report = MatchesRegex(
      "Src=mail\r\nTime=[0-9]{10}\r\nVersion=9\\.1\\.1 \\([^\r]*\r\nAnalysisTime=[0-9]+\r\n"
      "UserId=[0-9A-F]{32}\r\nUserId=[0-9A-F]{32}\r\nTopic=Hello\r\nSite=mode=x\r\n");

  // The first has no hexadecimal digit at its start, the second is read only up to the x, and the
  // third has 17 digits, which overflow 64 bits. In each case init closes the socket, so nothing
  // arrives.
  for (const char* wrong : {"secret", "0x12", "12345678901234567"}) {
    useDictionary("", ("[common]\nqxgni_mixing=" + std::string(wrong)).c_str());
    host.scan(mail);
    EXPECT_THAT(service.receive(), IsEmpty()) << wrong;
    EXPECT_THAT(host.context->problems, Contains(HasSubstr("qxgni_mixing"))) << wrong;
  }

  service.mixing = 0xFEDC'BA98'7654'3210;
  useDictionary("", "[common]\nqxgni_mixing=fedcba9876543210");
  host.scan(mail);
  std::vector<std::string> datagrams = service.receive();
  ASSERT_THAT(datagrams, ElementsAre(testing::StartsWith("QWCH")));
  EXPECT_THAT(service.read(datagrams[0]), report);

  useDictionary("[^No-cryptedQXGNI]\nall: (Subject=.)\n", nullptr);
  host.scan(mail);
  datagrams = service.receive();
  ASSERT_THAT(datagrams, ElementsAre(testing::StartsWith("QXKZ")));
  EXPECT_THAT(service.read(datagrams[0]), report);

  // Two keys have the highest id, 7, and the later one wins because newCipher compares with >=.
  // The one with id 5 comes last and still loses. The id follows the letters at the start of the
  // datagram.
  service.secretKey = "0123456789abcdef0123456789ABCDEF";
  useDictionary(
      "[#QXGNI-AESKey]\n<7>c2hvcnQ=\n<7>MDEyMzQ1Njc4OWFiY2RlZjAxMjM0NTY3ODlBQkNERUY=\n"
      "<5>eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHg=\n",
      nullptr);
  host.scan(mail);
  datagrams = service.receive();
  ASSERT_THAT(datagrams, ElementsAre(testing::StartsWith("QWCA\7")));
  EXPECT_THAT(service.read(datagrams[0]), report);

  QxReleaseSpeedupContext(host.context);
}

TEST_F(QxgniClientTest, TellsOfServersAndKeysThatCannotBeUsed) {
  EXPECT_THAT(use("[#QXGNI-AESKey]\n<7>c2hvcnQ=\n"), ElementsAre(HasSubstr("32 bytes")));
  // All lines are checked, whichever the clock chooses, so both problems are found at any time:
  // one line lacks a port, the other has a name where inet_aton needs an address.
  listServers("192.0.2.1\n127.0.0.1:" + service.port() + "\nreports.example:9000\n");
  EXPECT_THAT(use(""), ElementsAre(HasSubstr("192.0.2.1"), HasSubstr("reports.example:9000")));
}

// The cases depend on their order, since what is left in the counter goes on to the next message.
// At 250 the first message gives 2 reports and leaves 50, the second makes it 300 and gives 3. At
// -100 a debt arises that the next message at 100 only pays off. The last rate is cut to 10000,
// thus 100 reports.
TEST_F(QxgniClientTest, RatesTellHowOftenAMessageIsReported) {
  use("[^QXGNI]\nrule@100: (Subject=.)\n");
  const struct {
    const char* params;
    std::vector<size_t> counts;  // of the reports that each of some messages gives
  } cases[] = {
      {"", {1, 1}},
      {"rcptto=a\nrcptto=b\nrcptto=c", {3}},
      {"nb_rcptto=5\nrcptto=a", {5}},
      {"qxgni=host@50\nrcptto=a\nrcptto=b", {0, 1, 0, 1}},
      {"qxgni=host\nrcptto=a\nrcptto=b", {1}},
      {"qxgni=host@x", {1}},
      {"qxgni=host@250", {2, 3}},
      {"qxgni=", {0}},
      {"qxgni=@100", {1}},
      {"qxgni=host@0", {0}},
      {"qxgni=host@-100", {0}},
      {"qxgni=host@100", {0, 1}},
      {"qxgni=host@99999999999", {100}},  // no more, whatever is asked
  };
  for (const auto& c : cases)
    for (const size_t count : c.counts) EXPECT_THAT(reportsOf(c.params), SizeIs(count)) << c.params;

  // The 500 announced recipients count as 200, and 200 times a hundredth is 2 reports. This needs
  // the counter to be at 0, where the cases above leave it.
  use("[^QXGNI]\nrule@1: (Subject=.)\n");
  EXPECT_THAT(reportsOf("nb_rcptto=500"), SizeIs(2));
  use("[^QXGNI]\nrule: (Subject=.)\n[^No-QXGNI]\nno: (Subject=Hello)");
  EXPECT_THAT(reportsOf(""), IsEmpty());
}

TEST_F(QxgniClientTest, RecipientsAreToldTogetherOrOneByOne) {
  use("[^QXGNI]\nrule: (Subject=.)\n");
  const auto ids = [this](const std::string& report) {
    std::string found;
    for (uint32_t i = 0; i < 3; ++i)
      if (report.find("UserId=" + message.mailboxes.toUserId[i]) != std::string::npos) found += "abc"[i];
    return found;
  };
  const auto idsOf = [&](const std::string& params) {
    std::vector<std::string> all;
    for (const std::string& report : reportsOf(params)) all.push_back(ids(report));
    return all;
  };
  const std::string recipients = "rcptto=a\nrcptto=b\nrcptto=c\n";
  EXPECT_THAT(idsOf(recipients + "qxgni=host"), ElementsAre("abc"));
  EXPECT_THAT(idsOf(recipients), ElementsAre("a", "b", "c"));
  // The start is 5 % 3 = 2, so the first report tells c, and the next ones go round to a and b.
  // Then all three ids have been told, and the last two reports have none.
  EXPECT_THAT(idsOf(recipients + "nb_rcptto=5"), ElementsAre("c", "a", "b", "", ""));
}

// Each of the 20 reports pays 5000 for packing, 100000 together, beside what the copies of its
// record cost. Only the sending is paid from this purse, as the message has been read before.
TEST_F(QxgniClientTest, ReportsPayForWhatTheyPack) {
  use("[^QXGNI]\nrule: (Subject=.)\n[^QXGNI-Fields]\nLine: Lines=.\n");
  const auto isEnoughFor = [this](const std::string& text) {
    message.Init(nullptr, dictionary, nullptr);
    message.setParams("nb_rcptto=20");
    message.read(mail + text);
    return Purse::forText(1'000'000).spendOn([this] { client.send(message, {}); });
  };
  EXPECT_TRUE(isEnoughFor("More\r\n"));
  EXPECT_THAT(service.reports(), SizeIs(20));
  EXPECT_FALSE(isEnoughFor(repeated("More\r\n", 1 << 17)));
}

TEST_F(QxgniClientTest, AnalysisTimeSurvivesClocksThatJump) {
  use("");
  const time_t now = time(nullptr);
  // No start gives 0 at once. A start 100 seconds ahead makes the unsigned difference wrap to a
  // huge number, and 3000000 seconds exceed the limit of INT32_MAX / 1000 = 2147483, so both count
  // as senseless.
  for (const WCLK start : {WCLK{}, WCLK{now + 100, 0}, WCLK{now - 3'000'000, 0}})
    EXPECT_THAT(reportsOf("qxgni=x", start), ElementsAre(HasSubstr("\r\nAnalysisTime=0\r\n")));
  // 100 seconds are 100000 milliseconds and a few more, so only the first digits are compared.
  EXPECT_THAT(reportsOf("qxgni=x", {now - 100, 0}), ElementsAre(HasSubstr("\r\nAnalysisTime=10")));
}

TEST_F(QxgniClientTest, WithoutAProperServerNothingIsSent) {
  const std::string port = ":" + service.port();
  for (const std::string& server :
       {std::string(), std::string("127.0.0.1"), std::string("127.0.0.1:"), port, "no.address" + port}) {
    listServers(server);
    use("");
    EXPECT_THAT(reportsOf("qxgni=x"), IsEmpty()) << server;
  }
  const std::string section = "[#QXGNI-Servers]\n127.0.0.1" + port;
  // With the file gone, the client turns to the servers of the dictionary.
  std::remove(serverList.c_str());
  use(section.c_str());
  EXPECT_THAT(reportsOf("qxgni=x"), SizeIs(1));
}

TEST_F(QxgniClientTest, LeavesClosedStandardStreamsClosed) {
  use("");
  reportsOf("qxgni=x");
  const int input = dup(STDIN_FILENO);
  // Now 0 is the lowest free descriptor, which a new socket would get. The client must move it
  // higher, so that 0 is still closed after init.
  close(STDIN_FILENO);
  {
    QxgniClient daemon;
    std::vector<std::string> problems;
    daemon.init(*dictionary, config, problems);
    EXPECT_LT(fcntl(STDIN_FILENO, F_GETFD), 0);
    daemon.send(message, {});
  }
  dup2(input, STDIN_FILENO);
  close(input);
  EXPECT_THAT(service.receive(), SizeIs(1));
}

// Four threads with 100 messages each at a rate of 10 add up to 4000 hundredths, exactly 40
// reports. An update lost between threads would make them fewer. Each thread has its own message;
// only the client is shared.
TEST_F(QxgniClientTest, ParallelScansLoseNothing) {
  use("");
  const auto scan = [this] {
    TestMessage own;
    own.setParams("qxgni=x@10");
    own.read(mail);
    for (int i = 0; i < 100; ++i) client.send(own, {});
  };
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) threads.emplace_back(scan);
  for (std::thread& thread : threads) thread.join();
  EXPECT_THAT(service.receive(), SizeIs(40));
}

}  // namespace
