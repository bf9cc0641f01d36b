#include "network/httpclient.h"

#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <ctime>
#include <utility>

#include "network/openssluse.h"

namespace {

struct UrlParts {
  bool secure;
  std::string_view host;
  uint16_t port;  // 0: none that exists
  std::string_view target;
};

UrlParts split(std::string_view url) {
  const bool secure = url.starts_with("https://");
  if (secure || url.starts_with("http://")) url.remove_prefix(url.find("//") + 2);
  UrlParts parts{
      secure, url.substr(0, url.find_first_of("/:?")), static_cast<uint16_t>(secure ? 443 : 80), {}};
  url.remove_prefix(parts.host.size());
  if (url.starts_with(':')) {
    parts.port = 0;
    const char* const end = std::from_chars(url.data() + 1, url.data() + url.size(), parts.port).ptr;
    url.remove_prefix(static_cast<size_t>(end - url.data()));
  }
  parts.target = url.empty() ? "/" : url;
  return parts;
}

bool samePeer(const sockaddr_in& a, const sockaddr_in& b) {
  return a.sin_addr.s_addr == b.sin_addr.s_addr && a.sin_port == b.sin_port;
}

// Whether an open session can carry a request to one of these peers.
bool leadsTo(const HTTP_client_session& session, std::span<const sockaddr_in> peers, const UrlParts& url) {
  if (session.state != HttpState::idle || url.secure != !!session.tls) return false;
  if (url.secure && (url.host != session.host || url.port != session.port)) return false;
  return std::ranges::any_of(peers, [&](const sockaddr_in& peer) { return samePeer(peer, session.peer); });
}

}  // namespace

HTTPclient::HTTPclient(HTTPclientManager& manager, uint32_t sessions, std::string authorities) noexcept
    : reactor(*this, sessions), manager_(manager), sessions_(sessions), authorities_(std::move(authorities)) {
  manager.client = this;
  OpensslUse::prepare();
  reactor.idleTimeout = 60;
}

HTTPclient::~HTTPclient() {
  for (Session& session : sessions_)
    if (session.descriptor >= 0) end(session, [&] { manager_.Down(session); });
}

bool HTTPclient::fail(Session& session, std::string_view why) {
  end(session, [&] { manager_.Failure(session, why); });
  return false;
}

void HTTPclient::Close(Session& session) {
  if (session.descriptor < 0) return;
  reactor.Remove(session.descriptor, session.slot);
  session.tls.reset();
  closeSocket(std::exchange(session.descriptor, -1));
  session.state = HttpState::idle;
  session.begin = session.end = 0;
  --used_;
  manager_.Free(session);
}

// --- Opening ---

HTTP_client_session* HTTPclient::Send(const char* url, HTTP_commande method, void* user, Session* session,
                                      const char* proxy) {
  const UrlParts target = split(proxy ? proxy : url);
  const std::string host(target.host), port = std::to_string(target.port);
  std::array<sockaddr_in, 10> peers;
  int count = peers.size();
  if (!target.port || !GetHostByName(host.c_str(), port.c_str(), peers.data(), &count)) return nullptr;
  return sendToAny({peers.data(), static_cast<size_t>(count)}, url, method, user, session, proxy);
}

HTTP_client_session* HTTPclient::Send(uint32_t address, const char* url, uint16_t port, HTTP_commande method,
                                      void* user, Session* session, const char* proxy) {
  const sockaddr_in peer = internetAddress(address, port);
  return sendToAny({&peer, 1}, url, method, user, session, proxy);
}

HTTP_client_session* HTTPclient::sendToAny(std::span<const sockaddr_in> peers, const char* url,
                                           HTTP_commande method, void* user, Session* session,
                                           const char* proxy) {
  if (session && session->descriptor >= 0) {
    if (leadsTo(*session, peers, split(url)))
      return Send(session->descriptor, session->peer, url, method, user, session, proxy);
    Close(*session);
  }
  if (used_ >= sessions_.size()) return nullptr;
  const int fd = TCP::Socket();
  if (fd < 0) return nullptr;
  setNonblocking(fd);
  const auto first = static_cast<size_t>(time(nullptr));
  for (size_t i = 0; i < peers.size(); ++i) {
    const sockaddr_in& peer = peers[(first + i) % peers.size()];
    if (TCP::Connect(peer, nullptr, fd) >= 0 || errno == EINPROGRESS)
      return Send(fd, peer, url, method, user, nullptr, proxy);
  }
  closeSocket(fd);
  return nullptr;
}

HTTP_client_session* HTTPclient::takeSession(int descriptor, const sockaddr_in& peer, void* user) {
  if (used_ < sessions_.size()) {
    const auto next = [&] { return (cursor_ + 1) % sessions_.size(); };
    while (sessions_[cursor_].descriptor >= 0) cursor_ = next();
    Session& session = sessions_[cursor_];
    session.slot = reactor.Add(descriptor, &session, poll_idle);
    if (session.slot) {
      session.descriptor = descriptor;
      session.peer = peer;
      session.user = user;
      ++used_;
      cursor_ = next();
      return &session;
    }
  }
  closeSocket(descriptor);
  return nullptr;
}

HTTP_client_session* HTTPclient::Send(int descriptor, const sockaddr_in& peer, const char* url,
                                      HTTP_commande method, void* user, Session* session, const char* proxy) {
  if (!session) session = takeSession(descriptor, peer, user);
  if (!session) return nullptr;

  session->url = url;
  const UrlParts parts = split(session->url);
  session->host = parts.host;
  session->port = parts.port;
  session->begin = session->end = 0;
  session->response = {};
  session->request = {};
  session->request.method = method;
  session->request.target = proxy && !parts.secure ? session->url : parts.target;
  session->request.version = HTTP_1_1;
  session->request.host = session->host;
  const bool ready = !manager_.Init(*session, session->request);
  session->chunked = http_isChunked(session->request.transferEncoding);

  session->state = HttpState::sending;
  if (parts.secure && !session->tls) session->state = proxy ? HttpState::askTunnel : HttpState::handshake;
  if (ready && reactor.SetMode(*session->slot, poll_write)) return session;
  Close(*session);
  return nullptr;
}

// --- Sending ---

void HTTPclient::ReadyToWrite(int, void* user, Poll&, _poll_el&) {
  auto& session = *static_cast<Session*>(user);
  switch (session.state) {
    case HttpState::askTunnel:
      return askTunnel(session);
    case HttpState::handshake:
      return shakeHands(session);
    case HttpState::sending:
      return sendRequest(session);
    default:
      return Close(session);
  }
}

void HTTPclient::askTunnel(Session& session) {
  const std::string authority = session.host + ':' + std::to_string(session.port);
  _http_query query;
  query.method = HTTP_CONNECT;
  query.target = authority;
  query.version = HTTP_1_1;
  query.host = authority;
  if (!sendHead(session, query)) return;
  session.state = HttpState::awaitTunnel;
  reactor.SetMode(*session.slot, poll_read);
}

void HTTPclient::shakeHands(Session& session) {
  if (!tls_) tls_ = std::make_unique<TlsClient>(authorities_);
  if (!session.tls) session.tls = tls_->connect(session.descriptor, session.host);
  switch (session.tls ? session.tls->handshake() : TlsConnection::Handshake::failed) {
    case TlsConnection::Handshake::done:
      session.state = HttpState::sending;
      [[fallthrough]];
    case TlsConnection::Handshake::wantsWrite:
      reactor.SetMode(*session.slot, poll_write);
      return;
    case TlsConnection::Handshake::wantsRead:
      reactor.SetMode(*session.slot, poll_read);
      return;
    case TlsConnection::Handshake::failed:
      fail(session, session.tls ? session.tls->failure() : "TLS can't be used");
      tls_.reset();  // the authorities may not have been there to be read, as without a free descriptor
  }
}

void HTTPclient::sendRequest(Session& session) {
  const std::string_view body = std::exchange(session.request.body, {});
  if (!sendHead(session, session.request) || !sendBody(session, body)) return;
  session.chunked = false;
  session.remaining = session.received = 0;
  const bool bare = session.request.version == HTTP_none;  // and so is the answer
  session.state = bare ? HttpState::receiveBody : HttpState::awaitHeader;
  reactor.SetMode(*session.slot, poll_read);
}

bool HTTPclient::sendHead(Session& session, const _http_query& query) {
  const size_t length = http_buildQuery(query, session.sent.data(), session.sent.size());
  if (!length) Close(session);
  return length && Send(session, {session.sent.data(), length}, true);
}

bool HTTPclient::sendBody(Session& session, std::string_view body) {
  if (!session.chunked) return body.empty() || Send(session, body, false);
  while (!body.empty()) {
    const std::string_view piece = http_nextPiece(body);
    char* out = session.sent.data();
    out += snprintf(out, session.sent.size(), "%zX\r\n", piece.size());
    out += piece.copy(out, piece.size());
    *out++ = '\r';
    *out++ = '\n';
    if (!Send(session, {session.sent.data(), out}, false)) return false;
  }
  return Send(session, "0\r\n\r\n", false);
}

bool HTTPclient::Send(Session& session, std::string_view bytes, bool log) {
  const ssize_t sent = session.tls ? session.tls->send(bytes.data(), bytes.size())
                                   : send(session.descriptor, bytes.data(), bytes.size(), MSG_NOSIGNAL);
  if (sent != static_cast<ssize_t>(bytes.size())) {
    end(session, [&] { manager_.SendFailure(static_cast<int>(sent), session); });
    return false;
  }
  if (log) manager_.Log_session(bytes, session, true);
  return true;
}
