#include "network/sockets.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace {

const sockaddr* general(const sockaddr_in& address) {
  return reinterpret_cast<const sockaddr*>(&address);
}

void tellPeer(const sockaddr_in& address, char* text, uint16_t* port) {
  if (text) inet_ntop(AF_INET, &address.sin_addr, text, INET_ADDRSTRLEN);
  if (port) *port = address.sin_port;
}

bool changeFlags(int fd, int set, int clear) {
  const int flags = std::max(fcntl(fd, F_GETFL), 0);
  return fcntl(fd, F_SETFL, (flags | set) & ~clear) == 0;
}

}  // namespace

int aboveStandardStreams(int fd) {
  if (fd < 0 || fd > STDERR_FILENO) return fd;
  const int moved = fcntl(fd, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
  close(fd);
  return moved;
}

void closeSocket(int fd) {
  const int error = errno;
  shutdown(fd, SHUT_RDWR);
  close(fd);
  errno = error;
}

sockaddr_in internetAddress(uint32_t networkAddress, uint16_t hostPort) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(hostPort);
  address.sin_addr.s_addr = networkAddress;
  return address;
}

int TCP::Socket() {
  return aboveStandardStreams(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, IPPROTO_TCP));
}

int TCP::Listen(uint16_t port, uint32_t address) {
  const int fd = Socket();
  if (fd < 0) return -1;
  const int on = 1;
  const sockaddr_in local = internetAddress(htonl(address), port);
  if (!setsockopt(fd, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) && !bind(fd, general(local), sizeof local) &&
      !listen(fd, 128))
    return fd;
  closeSocket(fd);
  return -1;
}

int TCP::Accept(int listener, char* text, uint16_t* port) {
  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  const int fd =
      aboveStandardStreams(accept4(listener, reinterpret_cast<sockaddr*>(&peer), &size, SOCK_CLOEXEC));
  if (fd >= 0) tellPeer(peer, text, port);
  return fd;
}

int TCP::Connect(const sockaddr_in& address, char* text, int fd, uint16_t* port) {
  const int used = fd < 0 ? Socket() : fd;
  if (used < 0) return -1;
  if (connect(used, general(address), sizeof address)) {
    if (fd < 0) closeSocket(used);
    return -1;
  }
  tellPeer(address, text, port);
  return used;
}

int TCP::Connect(uint32_t networkAddress, uint16_t hostPort, char* text, int fd, uint16_t* port) {
  return Connect(internetAddress(networkAddress, hostPort), text, fd, port);
}

int TCP::Connect(const char* host, uint16_t hostPort, char* text, int fd, uint16_t* port) {
  const uint32_t address = GetHostByName(host, nullptr);
  return address ? Connect(address, hostPort, text, fd, port) : -1;
}

uint32_t GetHostByName(const char* node, const char* service, sockaddr_in* addresses, int* count) {
  addrinfo wanted{}, *found = nullptr;
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  if (!node || getaddrinfo(node, service, &wanted, &found)) return 0;

  const int room = addresses && count ? *count : 0;
  int copied = 0;
  uint32_t first = 0;
  for (const addrinfo* result = found; result; result = result->ai_next) {
    const auto& address = *reinterpret_cast<const sockaddr_in*>(result->ai_addr);
    if (!first) first = address.sin_addr.s_addr;
    if (copied < room) addresses[copied++] = address;
  }
  freeaddrinfo(found);
  if (count) *count = copied;
  return first;
}

bool setNonblocking(int fd) {
  return changeFlags(fd, O_NONBLOCK, 0);
}

bool setBlocking(int fd) {
  return changeFlags(fd, 0, O_NONBLOCK);
}

int IsReadyForWrite(int fd, int milliseconds) {
  pollfd wait{fd, POLLOUT, 0};
  const int result = poll(&wait, 1, milliseconds);
  return wait.revents & POLLNVAL ? -1 : result;
}

int inet_write(uint8_t* buffer, uint32_t& position, uint32_t size, const void* value, uint32_t n) {
  if (position > size || n > size - position) return -1;
  const auto* bytes = static_cast<const uint8_t*>(value);
  std::reverse_copy(bytes, bytes + n, buffer + position);
  position += n;
  return static_cast<int>(n);
}

int inet_read(const uint8_t* buffer, uint32_t& position, uint32_t size, void* value, uint32_t n) {
  if (position > size || n > size - position) return -1;
  std::reverse_copy(buffer + position, buffer + position + n, static_cast<uint8_t*>(value));
  position += n;
  return static_cast<int>(n);
}
