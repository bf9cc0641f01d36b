/*
 * Plays an HTTP server against the client and compares the words its listener notes, and the body
 * bytes handed to it, with what each case expects. In the first tests both sides share one thread,
 * so a Select has to run between the server's steps for the client to take them in. Where TLS or a
 * proxy is involved, the server answers from a second thread while the test thread turns the
 * reactor. Each client has one session, which must be closed or used again before another request
 * can go out.
 */
#include "network/httpclient.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <filesystem>
#include <thread>

#include "network/testserver.h"

namespace {

constexpr int kLong = 5000;  // milliseconds that no test waits in full

// Notes what the client tells, as words.
struct Recorder : HTTPclientManager {
  int ReceiveResponseHeader(HTTP_client_session&, const _http_response& response) override {
    events += std::to_string(response.code()) + ' ';
    return response.code() != 200;
  }
  int ReceiveResponseData(HTTP_client_session&, std::string_view bytes) override {
    body += bytes;
    // Lets a test break off a body: after a piece that ends with '!' the client closes the
    // session, so the "d" that follows "abc!" is not heard.
    return bytes.ends_with('!');
  }
  int ReceiveResponseEnd(HTTP_client_session&) override { return note("end"); }
  int Failure(HTTP_client_session&, std::string_view bytes) override {
    failure = bytes;
    return note("failure");
  }
  int RecvFailure(int, HTTP_client_session&) override { return note("recv"); }
  int SendFailure(int, HTTP_client_session&) override { return note("send"); }
  int Timeout(HTTP_client_session&, uint32_t seconds) override {
    return note("timeout") + note(std::to_string(seconds).c_str());
  }
  int Down(HTTP_client_session&) override { return note("down"); }
  int Free(HTTP_client_session&) override { return note("free"); }
  int Init(HTTP_client_session&, _http_query& query) override {
    query.transferEncoding = transferEncoding;
    query.body = requestBody;
    return refuse;
  }
  int note(const char* event) {
    events += event;
    events += ' ';
    return 0;
  }

  http_field transferEncoding;
  std::string requestBody;
  int refuse = 0;
  std::string events, body, failure;
};

// The client and a server on one thread, so that each step is done when the next begins.
struct HttpClientTest : testing::Test {
  HTTP_client_session* ask(const std::string& url, HTTP_client_session* again = nullptr) {
    return client.Send(url.c_str(), HTTP_GET, nullptr, again);
  }
  // Asks and lets the request out.
  TestConnection connected() {
    session = ask(server.url("/"));
    client.reactor.Select(kLong);
    TestConnection peer = server.accept();
    peer.readHead();
    return peer;
  }
  bool isOpen() const { return session->descriptor >= 0; }

  TestServer server;
  Recorder recorder;
  // Declared behind the recorder and so destroyed before it, because a client that goes away with
  // an open session still tells its listener.
  HTTPclient client{recorder, 1};
  HTTP_client_session* session = nullptr;
};

TEST_F(HttpClientTest, BodiesEndAsAnnounced) {
  enum End { keep, close, reset };
  const struct {
    const char* name;
    std::vector<std::string> pieces;
    End end;
    const char* events;
    const char* body;
  } cases[] = {
      {"announced", {"Content-Length: 5\r\n\r\nhel", "lo"}, keep, "200 end ", "hello"},
      {"more than announced", {"Content-Length: 2\t\r\n\r\nabcd"}, keep, "200 end ", "ab"},
      {"nothing announced", {"Content-Length: 0\r\n\r\n"}, keep, "200 end ", ""},
      {"unwanted", {"Content-Length: 5\r\n\r\nabc!", "d"}, keep, "200 free ", "abc!"},
      {"negative", {"Content-Length: -1\r\n\r\nabc"}, keep, "200 failure free ", ""},
      {"too much", {"Content-Length: 99999999999999999999\r\n\r\n"}, keep, "200 failure free ", ""},
      {"cut off", {"Content-Length: 5\r\n\r\nhel"}, close, "200 down free ", "hel"},
      {"until the end", {"\r\nhel", "lo"}, close, "200 end free ", "hello"},
      {"reset", {"\r\nhel"}, reset, "200 down free ", "hel"},
      {"chunked",
       {"Transfer-Encoding: Chunked \r\n\r\n3\r\nabc\r\n2\r\nde\r\n0\r\n\r\n"},
       keep,
       "200 end ",
       "abcde"},
      {"chunks in pieces",
       {"Transfer-Encoding: chunked\r\n\r\n1", "0\r", "\n012345678", "9abcdef\r", "\n0\r\n"},
       keep,
       "200 end ",
       "0123456789abcdef"},
      {"chunk too long",
       {"Transfer-Encoding: chunked\r\n\r\n3\r\nabcd\r\n"},
       keep,
       "200 failure free ",
       "abc"},
      {"no chunk", {"Transfer-Encoding: chunked\r\n\r\nabc=\r\n"}, keep, "200 failure free ", ""},
      {"last chunk missing",
       {"Transfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n"},
       close,
       "200 down free ",
       "abc"},
      {"malformed header", {"Content-Length 5\r\n\r\n"}, keep, "failure free ", ""},
      {"header cut off", {"Content-Length: 5\r\n"}, close, "down free ", ""},
      {"endless header", {std::string(20000, 'x')}, keep, "failure free ", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    recorder.events = recorder.body = "";
    TestConnection peer = connected();
    peer.write("HTTP/1.1 200 OK\r\n");
    for (const std::string& piece : c.pieces) {
      // Runs before the write, so what was sent earlier is consumed first and each piece reaches
      // the client on its own.
      client.reactor.Select(kLong);
      peer.write(piece);
    }
    if (c.end == close) peer.close();
    if (c.end == reset) peer.reset();
    // The last piece and the hang-up may take separate turns. The loop stops as soon as the events
    // match, since a Select without news would wait.
    for (int turns = 0; recorder.events != c.events && turns < 3; ++turns) client.reactor.Select(kLong);
    client.reactor.Select(0);
    EXPECT_EQ(recorder.events, c.events);
    EXPECT_EQ(recorder.body, c.body);
    // Frees the only session for the next case; what this notes is wiped at the top of the loop.
    client.Close(*session);
  }
}

TEST_F(HttpClientTest, EndlessBodiesFail) {
  // Passed at the 98th chunk in both framings: without a length the size lines count as body too,
  // 98 * 1029 = 100,842 bytes, and in chunks only the data does, 98 * 1022 = 100,156.
  client.longestBody = 100'000;
  for (const char* framing : {"\r\n", "Transfer-Encoding: chunked\r\n\r\n"}) {
    recorder.events = recorder.body = "";
    TestConnection peer = connected();
    peer.write("HTTP/1.1 200 OK\r\n");
    peer.write(framing);
    const std::string chunk = "3FE\r\n" + std::string(1022, 'x') + "\r\n";
    while (isOpen() && peer.write(chunk)) client.reactor.Select(kLong);
    EXPECT_EQ(recorder.events, "200 failure free ");
    EXPECT_LE(recorder.body.size(), client.longestBody);
  }
}

TEST_F(HttpClientTest, SessionsAreUsedAgainForTheSamePeer) {
  int first = 1, second = 2;
  session = client.Send(server.url("/1").c_str(), HTTP_GET, &first);
  EXPECT_FALSE(ask(server.url("/")));  // the only session is taken
  client.reactor.Select(kLong);
  TestConnection peer = server.accept();
  EXPECT_EQ(peer.readHead(), "GET /1 HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n");
  peer.write("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n1\r\na\r\n0\r\n");
  client.reactor.Select(kLong);

  const int descriptor = session->descriptor;
  // The URL leads to the same address and port, so the open socket is kept, and with it the user
  // of the first request: &second is not stored.
  EXPECT_EQ(client.Send(server.url("/2").c_str(), HTTP_GET, &second, session), session);
  EXPECT_EQ(session->descriptor, descriptor);
  EXPECT_EQ(session->user, &first);
  client.reactor.Select(kLong);
  EXPECT_EQ(peer.readHead(), "GET /2 HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n");
  peer.write("\r\nHTTP/1.1 200 OK\r\nContent-Length: 1\r\n\r\nb");  // the end of the chunks comes late
  client.reactor.Select(kLong);
  EXPECT_EQ(recorder.events, "200 end 200 end ");
  EXPECT_EQ(recorder.body, "ab");

  const TestServer other;
  // Another server means another port and so another peer. The old socket is closed first, which
  // frees the only session for the new request and its user.
  EXPECT_TRUE(client.Send(other.url("/").c_str(), HTTP_GET, &second, session));
  EXPECT_EQ(session->user, &second);
  EXPECT_EQ(recorder.events, "200 end 200 end free ");
  EXPECT_EQ(peer.readHead(), "");
}

TEST_F(HttpClientTest, RequestsCarryBodies) {
  recorder.requestBody = "one\ntwo";
  session = ask(server.url("?x"));
  client.reactor.Select(kLong);
  TestConnection peer = server.accept();
  EXPECT_EQ(peer.readHead(), "GET ?x HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n");
  EXPECT_EQ(peer.read(7), "one\ntwo");
  client.Close(*session);

  recorder.transferEncoding = "chunked";
  peer = connected();
  // Pieces end behind a line feed where there is one: "one\n" takes 3 + 4 + 2 bytes with its
  // framing, "two" 3 + 3 + 2, and the last chunk 5, together 22.
  EXPECT_EQ(peer.read(22), "4\r\none\n\r\n3\r\ntwo\r\n0\r\n\r\n");
  // The session has one flag for chunks in both directions; were it still set from the request,
  // this "1" would be taken for the start of a size line.
  peer.write("HTTP/1.1 200 OK\r\nContent-Length: 1\r\n\r\n1");  // the answer is not
  client.reactor.Select(kLong);
  EXPECT_EQ(recorder.events, "free 200 end ");
}

TEST_F(HttpClientTest, RequestsThatCannotGoOutAreRefused) {
  // An empty label in the host, port 0, a port beyond 65,535 and no URL at all. They are refused
  // before a session is taken, so not even "free" is noted.
  for (const char* url : {"http://no..host/", "http://127.0.0.1:0/", "http://127.0.0.1:99999/", ""})
    EXPECT_FALSE(ask(url)) << url;
  EXPECT_EQ(recorder.events, "");
  recorder.refuse = 1;
  EXPECT_FALSE(ask(server.url("/")));
  EXPECT_EQ(recorder.events, "free ");
}

TEST_F(HttpClientTest, SilentAndAbsentPeersAreGivenUp) {
  TestConnection peer = connected();
  // The test passes the time itself, so nobody waits: 60 seconds of silence are allowed, at 61 the
  // session is given up.
  client.reactor.CheckTimeout(session->slot->lastActivity + 60);
  EXPECT_EQ(recorder.events, "");
  client.reactor.CheckTimeout(session->slot->lastActivity + 61);
  EXPECT_EQ(recorder.events, "timeout 60 free ");

  recorder.events = "";
  // The temporary server is gone at the end of this line, which leaves a port where nobody
  // listens. The refusal can show in Send, as null without events, or later in the reactor.
  const std::string gone = TestServer().url("/");
  session = ask(gone);
  if (session) client.reactor.Select(kLong);  // else it was refused at once
  EXPECT_EQ(recorder.events, session ? "down free " : "");

  recorder.events = "";
  {
    HTTPclient brief(recorder, 1);
    brief.Send(server.url("/").c_str(), HTTP_GET, nullptr);
  }
  EXPECT_EQ(recorder.events, "down free ");
}

// Servers that speak TLS on a thread of their own.
struct HttpsClientTest : HttpClientTest {
  ~HttpsClientTest() override { std::filesystem::remove_all(authorities); }

  // Runs an exchange until its session is closed or kept for another.
  void exchange(HTTPclient& https, const std::string& url, const std::function<void(TestConnection&)>& serve,
                const char* proxy = nullptr) {
    recorder.events = recorder.body = recorder.failure = "";
    session = https.Send(url.c_str(), HTTP_GET, nullptr, nullptr, proxy);
    // Has to come before the thread starts: it returns on failure, and a std::thread destroyed
    // without a join ends the process.
    ASSERT_TRUE(session);
    std::thread peer([&] {
      blockSigpipe();
      TestConnection connection = server.accept();
      serve(connection);
    });
    while (session->state != HttpState::idle) https.reactor.Select(kLong);
    // The lambda refers to locals of this call and of the caller, so the thread must be through
    // before either returns.
    peer.join();
  }

  const std::string authorities = testing::TempDir() + "authorities" + std::to_string(getpid());
  const TestIdentity localhost{"DNS:localhost"};
};

TEST_F(HttpsClientTest, OnlyPeersThatProveTheirNameAreHeard) {
  const TestIdentity address("IP:127.0.0.1"), other("DNS:other.example"), expired("DNS:localhost", 0);
  // What the server presents, the name asked for, what the client trusts, and the reason expected.
  // Trust alone is not enough: the fourth certificate is trusted but names another host, and one
  // for the name localhost doesn't cover the address 127.0.0.1.
  const struct {
    const TestIdentity& identity;
    const char* host;
    const TestIdentity& trusted;
    const char* failure;
  } cases[] = {
      {localhost, "localhost", localhost, ""},
      {address, "127.0.0.1", address, ""},
      {localhost, "localhost", other, "self-signed certificate"},
      {other, "localhost", other, "hostname mismatch"},
      {localhost, "127.0.0.1", localhost, "IP address mismatch"},
      {expired, "localhost", expired, "certificate has expired"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.host) + c.failure);
    c.trusted.save(authorities);
    HTTPclient https(recorder, 1, authorities);
    exchange(https, "https://" + server.authority(c.host) + "/list", [&](TestConnection& peer) {
      if (!peer.startTls(c.identity)) return;
      EXPECT_EQ(peer.readHead(), std::string("GET /list HTTP/1.1\r\nHost: ") + c.host + "\r\n\r\n");
      // No length is announced, so the orderly end of the connection completes the body. 100,000
      // bytes also fill the window of 16,384 several times over.
      peer.write("HTTP/1.1 200 OK\r\n\r\n" + std::string(100'000, 'x'));
    });
    EXPECT_EQ(recorder.events, *c.failure ? "failure free " : "200 end free ");
    EXPECT_EQ(recorder.failure, c.failure);
    EXPECT_EQ(recorder.body.size(), *c.failure ? 0u : 100'000u);
  }
}

// Without a free descriptor nothing can be read either.
TEST_F(HttpsClientTest, AuthoritiesMayComeLaterAndLieInADirectory) {
  HTTPclient https(recorder, 1, authorities);
  const auto ask = [&] {
    exchange(https, "https://" + server.authority("localhost"), [&](TestConnection& peer) {
      if (!peer.startTls(localhost)) return;
      peer.readHead();
      peer.write("HTTP/1.1 200 OK\r\n\r\n");
    });
    return recorder.events;
  };
  // Nothing exists at the path yet. The same client must succeed below, so this failure may not be
  // remembered.
  EXPECT_EQ(ask(), "failure free ");
  std::filesystem::create_directory(authorities);
  localhost.save(authorities + '/' + localhost.hashedName());
  EXPECT_EQ(ask(), "200 end free ");
}

TEST_F(HttpsClientTest, ConnectionsThatAreCutAreNoEnd) {
  localhost.save(authorities);
  HTTPclient https(recorder, 1, authorities);
  exchange(https, "https://" + server.authority("localhost"), [&](TestConnection& peer) {
    peer.startTls(localhost);
    peer.readHead();
    peer.write("HTTP/1.1 200 OK\r\n\r\nhel");
    // Ends the connection without the closing message of TLS. As no length was given, "hel" could
    // be a truncated body, so it is reported as down and not as end.
    peer.cut();
  });
  EXPECT_EQ(recorder.events, "200 down free ");
}

TEST_F(HttpsClientTest, ProxiesOnlyPassTheBytes) {
  localhost.save(authorities);
  HTTPclient https(recorder, 1, authorities);
  const std::string proxy = server.url("");
  exchange(
      https, "https://localhost/list",
      [&](TestConnection& peer) {
        // One server plays both proxy and host. The tunnel is asked for in plain text, with the
        // default port 443 written out; inside it the certificate is checked against localhost,
        // and the request names only the path.
        EXPECT_EQ(peer.readHead(), "CONNECT localhost:443 HTTP/1.1\r\nHost: localhost:443\r\n\r\n");
        peer.write("HTTP/1.1 200 Connected\r\n\r\n");
        peer.startTls(localhost);
        EXPECT_EQ(peer.readHead(), "GET /list HTTP/1.1\r\nHost: localhost\r\n\r\n");
        peer.write("HTTP/1.1 200 OK\r\n\r\nhi");
      },
      proxy.c_str());
  EXPECT_EQ(recorder.events, "200 end free ");
  EXPECT_EQ(recorder.body, "hi");

  exchange(
      https, "https://localhost/list",
      [](TestConnection& peer) {
        peer.readHead();
        peer.write("HTTP/1.1 403 No\r\n\r\n");
      },
      proxy.c_str());
  // Had the proxy's answer been given to the listener, "403" would be noted too.
  EXPECT_EQ(recorder.events, "failure free ");

  exchange(
      https, "http://list.example:81/list",
      [](TestConnection& peer) {
        EXPECT_EQ(peer.readHead(), "GET http://list.example:81/list HTTP/1.1\r\nHost: list.example\r\n\r\n");
        peer.write("HTTP/1.1 200 OK\r\n\r\n");
      },
      proxy.c_str());
  EXPECT_EQ(recorder.events, "200 end free ");
}

// SIGPIPE would end this very process.
TEST_F(HttpsClientTest, PeersThatHungUpRaiseNoSignal) {
  localhost.save(authorities);
  HTTPclient https(recorder, 1, authorities);
  for (const bool secure : {false, true}) {
    TestConnection kept;
    exchange(https, (secure ? "https://" : "http://") + server.authority("localhost"),
             [&](TestConnection& peer) {
               if (secure) peer.startTls(localhost);
               peer.readHead();
               peer.write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
               // Moved out of the thread's scope, so that the connection is still there for the
               // test to cut.
               kept = std::move(peer);
             });
    kept.cut();
    EXPECT_TRUE(https.Send(*session, "x", false));  // answered by a reset
    // No events are asked for because errors and hang-ups are reported anyway. This waits until
    // the reset has arrived, so that the next write is sure to meet it.
    pollfd reset{session->descriptor, 0, 0};
    EXPECT_EQ(poll(&reset, 1, kLong), 1);
    EXPECT_FALSE(https.Send(*session, "x", false));
    EXPECT_EQ(recorder.events, "200 end send free ");
  }
}

}  // namespace
