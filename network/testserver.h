// The server's side of connections on the loopback address, for tests: on a thread of its own, or step by
// step on that of the client.
#pragma once

#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <memory>
#include <stdexcept>
#include <string>

#include "network/sockets.h"

template <auto Function>
struct FreeWith {
  void operator()(auto* object) const { Function(object); }
};

// A self-signed certificate for a host, valid for `hours` from one hour ago on, and its key.
class TestIdentity {
 public:
  explicit TestIdentity(const std::string& subjectName, int hours = 2)
      : key_(EVP_EC_gen("P-256")), certificate_(X509_new()) {
    X509* x = certificate_.get();
    X509_set_version(x, 2);
    X509_gmtime_adj(X509_getm_notBefore(x), -3600);
    X509_gmtime_adj(X509_getm_notAfter(x), 3600L * (hours - 1));
    X509_set_pubkey(x, key_.get());
    X509_NAME* name = X509_get_subject_name(x);
    const auto text = reinterpret_cast<const unsigned char*>("test");
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, text, -1, -1, 0);
    X509_set_issuer_name(x, name);
    X509_EXTENSION* names = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, subjectName.c_str());
    X509_add_ext(x, names, -1);
    X509_EXTENSION_free(names);
    X509_sign(x, key_.get(), EVP_sha256());
  }

  // By which OpenSSL finds it in a directory.
  std::string hashedName() const {
    char name[16];
    snprintf(name, sizeof name, "%08lx.0",
             X509_NAME_hash_ex(X509_get_subject_name(certificate_.get()), nullptr, nullptr, nullptr));
    return name;
  }

  void save(const std::string& path) const {
    FILE* file = fopen(path.c_str(), "w");
    PEM_write_X509(file, certificate_.get());
    fclose(file);
  }

 private:
  friend class TestConnection;
  std::unique_ptr<EVP_PKEY, FreeWith<EVP_PKEY_free>> key_;
  std::unique_ptr<X509, FreeWith<X509_free>> certificate_;
};

class TestConnection {
 public:
  TestConnection() = default;
  explicit TestConnection(int fd) : fd_(fd) {
    const timeval patience{10, 0};  // a test that waits in vain fails
    setsockopt(fd_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
  }
  TestConnection(TestConnection&& other) noexcept { *this = std::move(other); }
  TestConnection& operator=(TestConnection&& other) noexcept {
    std::swap(fd_, other.fd_);
    std::swap(ssl_, other.ssl_);
    return *this;
  }
  ~TestConnection() { close(); }

  // Speaks TLS from now on; false when the client hangs up instead. SIGPIPE must be blocked.
  bool startTls(const TestIdentity& identity) {
    SSL_CTX* context = SSL_CTX_new(TLS_server_method());
    SSL_CTX_use_certificate(context, identity.certificate_.get());
    SSL_CTX_use_PrivateKey(context, identity.key_.get());
    ssl_.reset(SSL_new(context));
    SSL_CTX_free(context);
    SSL_set_fd(ssl_.get(), fd_);
    return SSL_accept(ssl_.get()) == 1;
  }

  // What the client sends up to an empty line, or until it hangs up.
  std::string readHead() {
    std::string head;
    for (char c; !head.ends_with("\r\n\r\n") && read(&c, 1) == 1;) head += c;
    return head;
  }
  std::string read(size_t n) {
    std::string bytes(n, 0);
    size_t length = 0;
    for (ssize_t got = 1; length < n && got > 0; length += got > 0 ? got : 0)
      got = read(&bytes[length], n - length);
    return bytes.substr(0, length);
  }
  // False when the client has hung up.
  bool write(std::string_view bytes) {
    if (ssl_) return SSL_write(ssl_.get(), bytes.data(), static_cast<int>(bytes.size())) > 0;
    return send(fd_, bytes.data(), bytes.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(bytes.size());
  }

  void close() {
    if (ssl_) SSL_shutdown(ssl_.get());
    ssl_.reset();
    if (fd_ >= 0) ::close(std::exchange(fd_, -1));
  }
  void cut() {  // without a word of TLS
    ssl_.reset();
    close();
  }
  void reset() {
    const linger atOnce{1, 0};
    setsockopt(fd_, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
    cut();
  }

 private:
  ssize_t read(char* bytes, size_t n) {
    return ssl_ ? SSL_read(ssl_.get(), bytes, static_cast<int>(n)) : recv(fd_, bytes, n, 0);
  }

  int fd_ = -1;
  std::unique_ptr<SSL, FreeWith<SSL_free>> ssl_;
};

// The name of a host that has an address; a test can't go on without.
inline const char* known(const char* host) {
  if (!GetHostByName(host, nullptr))
    throw std::runtime_error(std::string("This machine knows no address for ") + host + ": see /etc/hosts.");
  return host;
}

class TestServer {
 public:
  TestServer() : listener_(TCP::Listen(0, INADDR_LOOPBACK)) {
    sockaddr_in local{};
    socklen_t size = sizeof local;
    getsockname(listener_, reinterpret_cast<sockaddr*>(&local), &size);
    port = ntohs(local.sin_port);
  }
  ~TestServer() { close(listener_); }

  TestConnection accept() { return TestConnection(TCP::Accept(listener_)); }
  // Ends a thread that waits in accept.
  void stop() { shutdown(listener_, SHUT_RDWR); }

  std::string authority(const char* host = "127.0.0.1") const {
    return known(host) + (':' + std::to_string(port));
  }
  std::string url(const std::string& path) const { return "http://" + authority() + path; }

  uint16_t port;

 private:
  int listener_;
};

// For threads on which OpenSSL itself writes to sockets.
inline void blockSigpipe() {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}
