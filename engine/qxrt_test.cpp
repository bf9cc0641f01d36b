/*
 * Drives real clients, threads included, from a posted lookup to the changed verdict. Their lists
 * come from a small server in the same process or from files put into the cache folder beforehand.
 * A list is fetched only once it has been used, so tests with a server repeat a lookup until it
 * hits. Servers are declared before the clients that ask them, so that the clients end first.
 */
#include "engine/qxrt.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <map>
#include <mutex>

#include "message/testmessage.h"
#include "network/testserver.h"

namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

// Answers each request with what `answer` gives, and hangs up. With an identity it speaks TLS.
class ListServer {
 public:
  explicit ListServer(std::function<std::string(const std::string& head)> answer,
                      const TestIdentity* identity = nullptr)
      : thread_([this, answer, identity] {
          // Writing to a client that has hung up would otherwise raise SIGPIPE, which ends the
          // whole test program.
          blockSigpipe();
          while (!stop_) {
            TestConnection connection = server_.accept();
            // A failed handshake costs only this connection; the client may come again.
            if (identity && !connection.startTls(*identity)) continue;
            const std::string head = connection.readHead();
            if (!head.empty()) connection.write(answer(head));
          }
        }) {}
  ~ListServer() {
    // The flag comes first: once stop() ends the waiting in accept, the loop must find it set, or
    // join would wait forever.
    stop_ = true;
    server_.stop();
    thread_.join();
  }
  std::string url(const std::string& path) const { return server_.url(path); }
  std::string secureUrl() const { return "https://" + server_.authority("localhost") + '/'; }

 private:
  TestServer server_;
  std::atomic<bool> stop_ = false;
  // Stays the last member, since its thread uses server_ and stop_ as soon as it is made.
  std::thread thread_;
};

std::string page(const std::string& body) {
  return "HTTP/1.1 200 OK\r\nContent-Type: text/plain; charset=utf-8\r\nContent-Length: " +
         std::to_string(body.size()) + "\r\n\r\n" + body;
}

struct QxrtTest : testing::Test {
  QxrtTest() { config.livelistDir = folder.string(); }

  // A client for lists, a line of attributes each.
  std::unique_ptr<QXRT> client(const std::string& lines) const {
    return std::make_unique<QXRT>(testDictionary(("[#LiveList]\n" + lines).c_str()), &config);
  }
  // Looks a message up; unlike a host it waits for the answer as long as that takes.
  static void lookUp(QXRT& client, QXRT_context* context, TQXMSG& message) {
    client.Check_async(context, &message);
    while (context->state != QXRT_context::answered) std::this_thread::yield();
    client.Get_result(context);
  }
  // Gives the cause, which for a fresh message is empty unless a hit changed the verdict. A hit
  // gives the list's spamcause and its score in parentheses, so a list with neither still yields "
  // (0)".
  static std::string lookUp(QXRT& client, QXRT_context* context, const char* subject) {
    TestMessage message;
    message.header.hdrSubject = toBlock(subject);
    lookUp(client, context, message);
    return message.evidence.cause;
  }
  // Looks up until the list is there.
  static void awaitHit(QXRT& client, QXRT_context* context, const char* subject) {
    while (lookUp(client, context, subject).empty()) continue;
  }

  const TestFolder folder{"qxrt"};
  QxConfig config;
};

TEST_F(QxrtTest, ListsAreDownloadedWhenTheyAreUsed) {
  std::mutex mutex;
  std::string answer = page("listed\nm\xC3\xBCll\n."), firstHead;
  std::atomic<int> requests = 0;
  ListServer server([&](const std::string& head) {
    const std::lock_guard lock(mutex);
    if (!requests++) firstHead = head;
    return answer;
  });
  // The frequency of -1 lets the next download start as soon as the list is used again, so the
  // loops below needn't wait for a pause to end.
  const auto lists =
      client("url=" + server.url("/l?key=secret") +
             " variable=Subject spamstate=1 spamscore=300 spamcause=Live updatefrequency=-1 incremental=1");
  QXRT_context* context = lists->Register(7);
  // Nothing is there yet: this first lookup is what marks the list as used and so brings about the
  // download.
  EXPECT_EQ(lookUp(*lists, context, "listed"), "");
  awaitHit(*lists, context, "listed");
  EXPECT_EQ(firstHead, "GET /l?key=secret HTTP/1.1\r\nHost: 127.0.0.1\r\nAccept: text/plain\r\n\r\n");
  // The list has the letter as the UTF-8 bytes C3 BC, the subject as the single byte FC. They meet
  // only because the charset of the response is heeded.
  EXPECT_EQ(lookUp(*lists, context, "m\xFCll"), "Live (300)");
  EXPECT_EQ(lookUp(*lists, context, "other"), "");

  // Whatever the server does, the list keeps what it had.
  for (const char* failure :
       {"HTTP/1.1 404 No\r\n\r\nwrong\n.", "HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\n\r\nwrong\n.",
        "HTTP/1.1 200 OK\r\nContent-Length: 99\r\n\r\nwrong\n.",
        "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n7\r\nwrong\n.\r\n", "wrong\n.",
        "HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nContent-Length: 12\r\n\r\n<br>\nwrong\n."}) {
    // The answers are in turn a wrong code, a packed body, a body shorter than its length, chunks
    // without a last one, no HTTP at all, and HTML of the right length.
    int seen;
    {
      const std::lock_guard lock(mutex);
      answer = failure;
      // Counted under the lock, so that later requests get the new answer. Waiting for two makes
      // sure that the failure was dealt with: if 5 were seen, request 6 gets it, and request 7
      // can't start before the session of 6 is freed.
      seen = requests;
    }
    while (requests < seen + 2) EXPECT_EQ(lookUp(*lists, context, "wrong"), "");
    EXPECT_EQ(lookUp(*lists, context, "listed"), "Live (300)");
  }
  lists->Unregister(context);
}

TEST_F(QxrtTest, DownloadsAreCachedAndLogged) {
  const std::string body = "listed\n.";
  std::string attributes;
  {
    ListServer server([&](const std::string&) {
      // "HTTP/1.1 200 OK" has 15 characters and its line end 2, which makes 17. The added field
      // brings a query into the received header, where the log must cut it too.
      return page(body).insert(17, "Content-Location: /l?key=secret\r\n");  // behind the status line
    });
    attributes = "url=" + server.url("/l?key=secret") + " variable=Subject spamcause=Live spamstate=1";
    const auto lists = client(attributes);
    QXRT_context* context = lists->Register(0);
    awaitHit(*lists, context, "listed");
  }
  // By now the client is gone, so its log is closed and nobody writes to the folder any more.
  std::map<std::string, std::string> files;  // by extension
  for (const fs::directory_entry& file : fs::directory_iterator(folder))
    files[file.path().extension()] = BLOCK(file.path().c_str()).block().view();
  EXPECT_EQ(files.size(), 2u);
  EXPECT_EQ(files[""], body);
  // One entry and 8 bytes: "listed" has 6, then come the line end and the dot.
  EXPECT_THAT(files[".log"],
              AllOf(HasSubstr(":>> GET /l HTTP/1.1\r\nHost: "), HasSubstr(":<< HTTP/1.1 200 OK\r\n"),
                    HasSubstr("s, l:1 s:8 http://127.0.0.1"), Not(HasSubstr("secret"))));

  const auto lists = client(attributes);  // whose server is gone
  // The very first lookup hits, as the same url leads to the cached file. The context isn't given
  // back; the client's destructor deletes it.
  EXPECT_EQ(lookUp(*lists, lists->Register(0), "listed"), "Live (0)");
}

TEST_F(QxrtTest, ServersProveTheirNameToTheConfiguredAuthorities) {
  // The certificate is for the name localhost, which is why secureUrl() asks for that and not for
  // the address. Saved among the authorities, it vouches for itself.
  const TestIdentity identity("DNS:localhost");
  config.opensslCerts = (folder / "authorities").string();
  identity.save(config.opensslCerts);
  ListServer server([](const std::string&) { return page("listed\n."); }, &identity);
  const auto lists = client("url=" + server.secureUrl() + " variable=Subject spamstate=1");
  awaitHit(*lists, lists->Register(0), "listed");
}

// Lists whose keys lie in the cache, so that no server is needed.
struct CachedListsTest : QxrtTest {
  std::string list(const std::string& name, const std::string& attributes) {
    const std::string url = "url=http://127.0.0.1:0/" + name;  // a port that can't be asked
    // A list is built just to learn the path of its cache file. The file holds the list's own name
    // as its single key, so the subject "spam" hits the list "spam". The stream closes at the end
    // of the statement, before a client reads the file.
    std::ofstream(QXRT_list(toBlock(url), config.livelistDir, 0).cachePath) << name << "\n.";
    return url + " variable=Subject " + attributes + '\n';
  }
};

TEST_F(CachedListsTest, AnAnswerReplacesTheVerdictWhereItMay) {
  const auto lists =
      client(list("clean", "spamstate=0 spamscore=-5") + list("spam", "spamstate=1 spamscore=300") +
             list("virus", "spamstate=2 spamscore=999") + list("mce", "spamstate=12 spamscore=20"));
  QXRT_context* context = lists->Register(0);
  // State and score before, the subject, then state and score after. Spam at 100 gives way to the
  // clean list (-5) and to the virus list (999), but not to "mce"; a virus gives way to the clean
  // list only. A clean message at -1000 withstands the spam list, one at 0 doesn't.
  const struct {
    int state, score;
    const char* subject;
    int stateAfter, scoreAfter;
  } cases[] = {
      {QX_CLEAN, 0, "spam", QX_SPAM, 300},
      {QX_CLEAN, -1000, "spam", QX_CLEAN, -1000},
      {QX_CLEAN, -1000, "clean", QX_CLEAN, -1000},
      {QX_CLEAN, 0, "none", QX_CLEAN, 0},
      {QX_SPAM, 100, "clean", QX_CLEAN, -5},
      {QX_SPAM, 100, "virus", QX_VIRUS, 999},
      {QX_SPAM, 100, "mce", QX_SPAM, 100},
      {QX_SPAM, 100, "spam", QX_SPAM, 100},
      {QX_VIRUS, 9999, "spam", QX_VIRUS, 9999},
      {QX_VIRUS, 9999, "clean", QX_CLEAN, -5},
      {QX_SUSPECT, -2000, "mce", QX_COMMERCIAL_DCE, 20},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.state) + c.subject);
    TestMessage message;
    message.header.hdrSubject = toBlock(c.subject);
    message.evidence.spamState = c.state;
    message.evidence.score = c.score;
    message.evidence.cause = "before";
    lookUp(*lists, context, message);
    EXPECT_EQ(message.evidence.spamState, c.stateAfter);
    EXPECT_EQ(message.evidence.score, c.scoreAfter);
    // A verdict is replaced as a whole or not at all, so the old cause survives exactly where the
    // state does.
    EXPECT_EQ(message.evidence.cause == "before", c.state == c.stateAfter);
    EXPECT_EQ(message.host.clusterSize, "0");
  }

  // The message's own dictionary has a rule No-Virus that holds for this sender, and so the hit in
  // the virus list changes nothing.
  TestMessage message("[^No-Virus]\nx: (From=harmless)\n");
  message.header.hdrSubject = toBlock("virus");
  message.header.hdrFrom = toBlock("harmless");
  lookUp(*lists, context, message);
  EXPECT_EQ(message.evidence.spamState, QX_CLEAN);
}

TEST_F(CachedListsTest, ListsAreForProfilesAndTheFirstHitDecides) {
  const auto lists =
      client(list("a", "profil=Gold* profilexclude=*test spamstate=1 spamcause=first") +
             list("b", "spamstate=1 spamcause=second") + list("a", "spamstate=1 spamcause=third"));
  QXRT_context* context = lists->Register(0);
  // "golden" fits Gold* whatever the case. "goldtest" fits it too but is excluded by *test, and
  // the others don't fit, so the first list is passed over; the second one applies but lacks the
  // key "a", which leaves the third.
  const auto causeFor = [&](const char* profile) {
    TestMessage message;
    message.header.hdrSubject = toBlock("a");
    if (profile) message.host.profil.append(toBlock(profile));
    lookUp(*lists, context, message);
    return message.evidence.cause;
  };
  EXPECT_EQ(causeFor("golden"), "first (0)");
  EXPECT_EQ(causeFor("goldtest"), "third (0)");
  EXPECT_EQ(causeFor("silver"), "third (0)");
  EXPECT_EQ(causeFor(nullptr), "third (0)");
}

TEST_F(CachedListsTest, AbandonedLookupsAnswerNobody) {
  const auto lists = client(list("spam", "spamstate=1"));
  QXRT_context* const context = lists->Register(5);
  EXPECT_EQ(lookUp(*lists, context, "spam"), " (0)");
  const struct {
    int state, left;  // of a lookup that nobody waits for any more
  } cases[] = {{QXRT_context::posted, QXRT_context::idle}, {QXRT_context::working, QXRT_context::abandoned}};
  for (const auto& c : cases) {
    QXRT_context late;  // which the client doesn't know, so that it never answers
    TestMessage message;
    late.message = &message;
    late.state = c.state;
    // The start was never set and lies at the clock's epoch, so the 100 ms are long over and the
    // call gives up at once. A posted lookup is taken back, one at work is left abandoned.
    lists->Get_result(&late);
    EXPECT_EQ(late.state, c.left);
    EXPECT_EQ(message.evidence.cause, "");
    if (c.left == QXRT_context::idle) continue;
    // An abandoned context must not be posted again: its questions still belong to the client.
    lists->Check_async(&late, &message);  // still at work
    EXPECT_EQ(late.state, c.left);
  }
  EXPECT_EQ(lookUp(*lists, context, "other"), "");

  // The same hint as before, whose place is taken, must still lead to a free one.
  QXRT_context* const other = lists->Register(5);
  EXPECT_EQ(lists->GetContextCount(), 2u);
  // The count may fall only after Unregister has returned, hence the wait.
  lists->Unregister(other);
  while (lists->GetContextCount() > 1) std::this_thread::yield();
}

TEST_F(QxrtTest, ThreadsLookUpWhileListsChange) {
  std::atomic<int> requests = 0;
  ListServer server([&](const std::string&) {
    // The numbers differ with each request, 0 to 999 and then 1000 to 1999, while the first and
    // the last key stay. A lookup that met a half-changed list would miss one of these.
    std::string body = "always\n";
    for (int i = 0; i < 1000; ++i) body += std::to_string(requests * 1000 + i) + '\n';
    ++requests;
    return page(body + "ever\n.");
  });
  const auto lists = client("url=" + server.url("/") + " variable=Subject spamstate=1 updatefrequency=-1");
  QXRT_context* context = lists->Register(0);
  awaitHit(*lists, context, "ever");
  const int start = requests;
  std::vector<std::thread> threads;
  for (uint32_t i = 0; i < 8; ++i)
    threads.emplace_back([&, i] {
      // Each thread needs a context of its own, since a context carries one lookup at a time.
      QXRT_context* own = lists->Register(i);
      while (requests < start + 20) {
        EXPECT_EQ(lookUp(*lists, own, "always"), " (0)");
        EXPECT_EQ(lookUp(*lists, own, "ever"), " (0)");
        EXPECT_EQ(lookUp(*lists, own, "never"), "");
      }
      lists->Unregister(own);
    });
  for (std::thread& thread : threads) thread.join();
}

TEST_F(QxrtTest, WithoutADictionaryNothingHappens) {
  QXRT lists(nullptr, nullptr);
  EXPECT_EQ(lists.Register(0), nullptr);
  EXPECT_EQ(lists.GetContextCount(), 0u);
  TestMessage message;
  // Register gave null here, and askLiveLists in the scan passes such a null on, so both calls
  // must bear it.
  lists.Check_async(nullptr, &message);
  lists.Get_result(nullptr);
}

}  // namespace
