// HTTPclient runs many HTTP/1.x exchanges at once, on the thread that calls its reactor's Select. Addresses
// that begin with "https://" are asked over TLS, through a proxy by a tunnel. What happens is told to one
// listener.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "network/httpmessages.h"
#include "network/reactor.h"
#include "network/sockets.h"
#include "network/tls.h"

class HTTPclient;

enum class HttpState {
  idle,       // no exchange; what arrives is discarded
  askTunnel,  // a proxy is to be asked for a connection to the host
  awaitTunnel,
  handshake,  // of TLS
  sending,    // the request is to be sent
  awaitHeader,
  receiveBody,
  ending,  // the listener hears of it, then the session is closed
};

struct HTTP_client_session {
  static constexpr size_t kWindow = 16384;

  void* user = nullptr;  // of the first request; kept while the session is reused
  int descriptor = -1;   // -1: the session is free
  sockaddr_in peer{};    // the proxy's address when there is one
  std::string url;
  std::string host;  // of the URL
  uint16_t port = 0;
  HttpState state = HttpState::idle;
  _http_query request;
  _http_response response;  // views the receive window: to be read in ReceiveResponseHeader only
  uint64_t remaining = 0;   // body bytes still announced, or the rest of a chunk and its line end
  uint64_t received = 0;    // body bytes so far
  bool chunked = false;     // the request's body while it is sent, then the response's
  _poll_el* slot = nullptr;
  std::unique_ptr<TlsConnection> tls;

  std::string_view held() const { return {window.data() + begin, end - begin}; }
  std::array<char, kWindow> window;  // received; from begin to end not yet consumed
  size_t begin = 0, end = 0;
  std::array<char, kWindow> sent;  // the request's head, or a piece of its body
};

// The listener. It closes sessions by its results and may send new requests from any operation. After those
// from Failure to Down the session is closed, whatever they return.
class HTTPclientManager {
 public:
  virtual ~HTTPclientManager() = default;
  // Not 0 closes the session.
  virtual int ReceiveResponseHeader(HTTP_client_session&, const _http_response&) { return 0; }
  virtual int ReceiveResponseData(HTTP_client_session&, std::string_view) { return 0; }
  // The body is complete. Not 0 closes the session, 0 keeps it open for another request.
  virtual int ReceiveResponseEnd(HTTP_client_session&) { return 0; }

  // Malformed or unexpected bytes, or why the peer can't be trusted.
  virtual int Failure(HTTP_client_session&, std::string_view) { return 0; }
  virtual int RecvFailure(int /*errno*/, HTTP_client_session&) { return 0; }
  virtual int SendFailure(int /*bytes sent*/, HTTP_client_session&) { return 0; }
  virtual int Timeout(HTTP_client_session&, uint32_t /*seconds*/) { return 0; }
  virtual int Down(HTTP_client_session&) { return 0; }  // hung up before the end

  // A request is prepared and may get header fields; their texts and its body must live until it is sent. Not
  // 0 abandons it.
  virtual int Init(HTTP_client_session&, _http_query&) { return 0; }
  virtual int Free(HTTP_client_session&) { return 0; }  // the socket is closed
  virtual int Log_session(std::string_view, HTTP_client_session&, bool /*sent*/) { return 0; }

  HTTPclient* client = nullptr;
};

class HTTPclient : public PollManager {
 public:
  // `authorities`: see TlsClient. Without memory the process is aborted.
  HTTPclient(HTTPclientManager& manager, uint32_t sessions, std::string authorities = {}) noexcept;
  ~HTTPclient() override;  // open sessions go down

  // The session that carries the request, or null. An open `session` is used again when it leads to the same
  // peer, else closed. The proxy is an "http://" URL or null.
  HTTP_client_session* Send(const char* url, HTTP_commande method, void* user,
                            HTTP_client_session* session = nullptr, const char* proxy = nullptr);
  // To an address in network order and a port instead of where the URL or the proxy's URL leads.
  HTTP_client_session* Send(uint32_t address, const char* url, uint16_t port, HTTP_commande method,
                            void* user, HTTP_client_session* session = nullptr, const char* proxy = nullptr);
  // On a socket that is connected to `peer` or about to be, which the client then owns; or on an open
  // session.
  HTTP_client_session* Send(int descriptor, const sockaddr_in& peer, const char* url, HTTP_commande method,
                            void* user, HTTP_client_session* session = nullptr, const char* proxy = nullptr);
  // Raw bytes; false when the socket didn't take all of them, and then the session is closed.
  bool Send(HTTP_client_session& session, std::string_view bytes, bool log);
  void Close(HTTP_client_session& session);
  void Update(HTTP_client_session& session);  // consumes what was received

  void ReadyToWrite(int, void* user, Poll&, _poll_el&) override;
  void ReadyToRead(int, void* user, Poll&, _poll_el&) override;
  void Down(int, void* user, Poll&, _poll_el&) override;
  void Timeout(int, void* user, Poll&, _poll_el& slot, int64_t now) override;

  Poll reactor;
  uint64_t longestBody = 64 << 20;  // of a response; a longer one fails

 private:
  using Session = HTTP_client_session;

  Session* sendToAny(std::span<const sockaddr_in> peers, const char* url, HTTP_commande method, void* user,
                     Session* session, const char* proxy);
  // A free session for a new socket; null, and the socket closed, when there is none.
  Session* takeSession(int descriptor, const sockaddr_in& peer, void* user);
  void shakeHands(Session& session);
  void askTunnel(Session& session);
  void sendRequest(Session& session);
  bool sendHead(Session& session, const _http_query& query);
  bool sendBody(Session& session, std::string_view body);

  void receive(Session& session, bool hungUp);
  bool consume(Session& session);
  bool readHeader(Session& session);
  bool readLength(Session& session, std::string_view header);
  bool readChunk(Session& session);
  bool readBody(Session& session, uint64_t most);
  void finish(Session& session);

  // Tells the listener why a session ends and closes it, unless he has already begun another exchange in it.
  template <class Tell>
  void end(Session& session, Tell tell) {
    session.state = HttpState::ending;
    tell();
    if (session.state == HttpState::ending) Close(session);
  }
  bool fail(Session& session, std::string_view why);  // always false

  HTTPclientManager& manager_;
  std::vector<Session> sessions_;
  size_t used_ = 0;
  size_t cursor_ = 0;  // where the search for a free session starts
  const std::string authorities_;
  std::unique_ptr<TlsClient> tls_;  // made for the first "https://" address
};
