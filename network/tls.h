// The client's side of TLS over non-blocking sockets. It talks only to peers whose certificate leads to a
// trusted authority and bears their name.
#pragma once

#include <openssl/types.h>
#include <sys/types.h>

#include <memory>
#include <string>

class TlsConnection {
 public:
  enum class Handshake { done, wantsRead, wantsWrite, failed };
  Handshake handshake();
  std::string failure() const;  // why it failed

  // As the system calls of these names: -1 with errno, EAGAIN to wait. A peer that ends without saying so
  // counts as a reset, since anybody on the way can cut a connection.
  ssize_t send(const void* bytes, size_t n);
  ssize_t recv(void* bytes, size_t n);
  bool pending() const;  // received bytes that the socket no longer shows

 private:
  friend class TlsClient;
  struct Free {
    void operator()(SSL* ssl) const;
  };
  explicit TlsConnection(SSL* ssl) : ssl_(ssl) {}
  template <class Call>
  ssize_t transfer(Call call);  // the bytes that SSL_write or SSL_read take or give

  std::unique_ptr<SSL, Free> ssl_;
};

class TlsClient {
 public:
  // Trusts the authorities of a file, or of a directory with hashed names; when empty those of the system.
  explicit TlsClient(const std::string& authorities);
  // Null when the host can't be named or memory doesn't suffice. The socket stays the caller's.
  std::unique_ptr<TlsConnection> connect(int socket, const std::string& host) const;

 private:
  struct Free {
    void operator()(SSL_CTX* context) const;
  };
  std::unique_ptr<SSL_CTX, Free> context_;
};
