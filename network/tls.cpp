/*
 * Runs the client's side of TLS over a socket that the caller owns. TlsClient holds the context
 * with the authorities; connect makes a session from it, sets the name to expect and attaches the
 * socket through a BIO defined here. The caller then repeats handshake until it is done, and moves
 * data with send and recv. OpenSSL keeps its errors in a queue for each thread, and SSL_get_error
 * looks there too, so the queue is cleared before the calls it judges.
 */
#include "network/tls.h"

#include <arpa/inet.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>

#include <cerrno>

#include "network/openssluse.h"

namespace {

// OpenSSL's own way to sockets raises SIGPIPE, which would end hosts that don't expect it.
int socketOf(BIO* bio) {
  return static_cast<int>(reinterpret_cast<intptr_t>(BIO_get_data(bio)));
}

// The retry flag is how SSL_get_error tells waiting from failure. It is cleared first, since one
// left from an earlier call would make a dead connection look merely busy.
int writeSocket(BIO* bio, const char* bytes, int n) {
  BIO_clear_retry_flags(bio);
  const auto sent = static_cast<int>(send(socketOf(bio), bytes, static_cast<size_t>(n), MSG_NOSIGNAL));
  if (sent < 0 && (errno == EAGAIN || errno == EINTR)) BIO_set_retry_write(bio);
  return sent;
}

int readSocket(BIO* bio, char* bytes, int n) {
  BIO_clear_retry_flags(bio);
  const auto received = static_cast<int>(recv(socketOf(bio), bytes, static_cast<size_t>(n), 0));
  if (received < 0 && (errno == EAGAIN || errno == EINTR)) BIO_set_retry_read(bio);
  return received;
}

// The handshake flushes its BIO and fails unless that succeeds; other commands get 0, for not
// supported.
long control(BIO*, int command, long, void*) {
  return command == BIO_CTRL_FLUSH;
}

// The method table is made once and kept for the life of the process; if that fails, later calls
// return null as well. It has no destroy function, so freeing the BIO leaves the socket open.
BIO* newSocketBio(int socket) {
  static BIO_METHOD* const method = [] {
    BIO_METHOD* m = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket without signals");
    if (!m) return m;
    BIO_meth_set_write(m, writeSocket);
    BIO_meth_set_read(m, readSocket);
    BIO_meth_set_ctrl(m, control);
    return m;
  }();
  BIO* bio = method ? BIO_new(method) : nullptr;
  if (!bio) return nullptr;
  BIO_set_data(bio, reinterpret_cast<void*>(static_cast<intptr_t>(socket)));
  BIO_set_init(bio, 1);
  return bio;
}

// Sets the name that the certificate must bear; only names of hosts are told to the server.
bool expectPeer(SSL* ssl, const std::string& host) {
  // A numeric address is compared with the IP entries of the certificate and isn't sent, since the
  // server name extension carries only host names.
  in_addr address;
  if (inet_pton(AF_INET, host.c_str(), &address) == 1)
    return X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(ssl), host.c_str());
  return SSL_set1_host(ssl, host.c_str()) && SSL_set_tlsext_host_name(ssl, host.c_str());
}

}  // namespace

// SSL_shutdown still writes to the socket, so a connection must be destroyed before its descriptor
// is closed, or the farewell could reach another socket that got the same number.
void TlsConnection::Free::operator()(SSL* ssl) const {
  const OpensslUse openssl;
  if (!openssl) return;
  SSL_shutdown(ssl);
  SSL_free(ssl);
  ERR_clear_error();
}

TlsConnection::Handshake TlsConnection::handshake() {
  const OpensslUse openssl;
  if (!openssl) return Handshake::failed;
  ERR_clear_error();
  const int n = SSL_connect(ssl_.get());
  if (n == 1) return Handshake::done;
  switch (SSL_get_error(ssl_.get(), n)) {
    case SSL_ERROR_WANT_READ:
      return Handshake::wantsRead;
    case SSL_ERROR_WANT_WRITE:
      return Handshake::wantsWrite;
    default:
      return Handshake::failed;
  }
}

// A rejected certificate says more than the general error, so it goes first. The queue is only
// peeked at, but the next handshake or transfer on this thread empties it: ask right after the
// failure.
std::string TlsConnection::failure() const {
  const OpensslUse openssl;
  if (!openssl) return "the process ends";
  const long verified = SSL_get_verify_result(ssl_.get());
  if (verified != X509_V_OK) return X509_verify_cert_error_string(verified);
  const char* reason = ERR_reason_error_string(ERR_peek_last_error());
  return reason ? reason : "connection lost";
}

// Waiting in either direction becomes EAGAIN, so a caller of recv isn't told when TLS has to write
// first. Only a proper goodbye from the peer gives 0.
template <class Call>
ssize_t TlsConnection::transfer(Call call) {
  const OpensslUse openssl;
  if (!openssl) {
    errno = ECONNRESET;
    return -1;
  }
  ERR_clear_error();
  const int n = call();
  if (n > 0) return n;
  const int error = SSL_get_error(ssl_.get(), n);
  if (error == SSL_ERROR_ZERO_RETURN) return 0;
  if (error == SSL_ERROR_WANT_READ || error == SSL_ERROR_WANT_WRITE)
    errno = EAGAIN;
  else
    errno = error == SSL_ERROR_SYSCALL ? ECONNRESET : EPROTO;
  return -1;
}

// No write mode is set on the context, so after EAGAIN the same bytes must be passed again from
// the same buffer; OpenSSL refuses a changed one.
ssize_t TlsConnection::send(const void* bytes, size_t n) {
  return transfer([&] { return SSL_write(ssl_.get(), bytes, static_cast<int>(n)); });
}

ssize_t TlsConnection::recv(void* bytes, size_t n) {
  return transfer([&] { return SSL_read(ssl_.get(), bytes, static_cast<int>(n)); });
}

// Ask before waiting on the socket: poll doesn't report bytes that OpenSSL has already taken from
// it.
bool TlsConnection::pending() const {
  const OpensslUse openssl;
  return openssl && SSL_has_pending(ssl_.get());
}

void TlsClient::Free::operator()(SSL_CTX* context) const {
  if (const OpensslUse openssl; openssl) SSL_CTX_free(context);
}

TlsClient::TlsClient(const std::string& authorities) {
  const OpensslUse openssl;
  if (!openssl) return;
  context_.reset(SSL_CTX_new(TLS_client_method()));
  SSL_CTX* context = context_.get();
  if (!context) return;
  SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
  SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION);
  // Without authorities every handshake fails.
  if (authorities.empty())
    SSL_CTX_set_default_verify_paths(context);
  else if (!SSL_CTX_load_verify_file(context, authorities.c_str()))
    SSL_CTX_load_verify_dir(context, authorities.c_str());
  ERR_clear_error();
}

std::unique_ptr<TlsConnection> TlsClient::connect(int socket, const std::string& host) const {
  const OpensslUse openssl;
  SSL* ssl = openssl && context_ ? SSL_new(context_.get()) : nullptr;
  if (!ssl) return nullptr;
  std::unique_ptr<TlsConnection> connection(new TlsConnection(ssl));
  BIO* bio = newSocketBio(socket);
  // Until SSL_set_bio the BIO belongs to this function, while `connection` already frees the
  // session on return. BIO_free accepts null.
  if (!bio || !expectPeer(ssl, host)) {
    BIO_free(bio);
    return nullptr;
  }
  SSL_set_bio(ssl, bio, bio);
  return connection;
}
