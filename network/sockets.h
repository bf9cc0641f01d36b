// Thin functions over IPv4 sockets. Where nothing else is said they return -1 on failure and leave errno.
#pragma once

#include <netinet/in.h>

#include <cstdint>

// Descriptors are closed on exec and never stand for a standard stream, even when the host has closed its
// own.
struct TCP {
  static int Socket();
  // A listening socket; address and port in host order, port 0 for any free one.
  static int Listen(uint16_t port, uint32_t address);  // for other programs
  // `text` (16 bytes) and `port` (network order) receive the peer's address; both may be null.
  static int Accept(int listener, char* text = nullptr, uint16_t* port = nullptr);

  // Connect `fd`, or a new socket when it is -1, and return it. A non-blocking attempt that goes on returns
  // -1 with errno EINPROGRESS. An `fd` of the caller stays open on failure.
  static int Connect(const sockaddr_in& address, char* text = nullptr, int fd = -1, uint16_t* port = nullptr);
  static int Connect(uint32_t networkAddress, uint16_t hostPort, char* text = nullptr, int fd = -1,
                     uint16_t* port = nullptr);
  static int Connect(const char* host, uint16_t hostPort, char* text = nullptr, int fd = -1,
                     uint16_t* port = nullptr);
};

// Moves a new descriptor behind those of the standard streams.
int aboveStandardStreams(int fd);

// Shuts the connection down, too. Keeps errno.
void closeSocket(int fd);

// The address is in network order, the port in host order.
sockaddr_in internetAddress(uint32_t networkAddress, uint16_t hostPort);

// The first address of a host, in network order; 0 without one. `count` has the room in `addresses` on entry
// and the number written on return; it stays as it was when the name doesn't resolve.
uint32_t GetHostByName(const char* node, const char* service, sockaddr_in* addresses = nullptr,
                       int* count = nullptr);

bool setNonblocking(int fd);
bool setBlocking(int fd);                       // for other programs
int IsReadyForWrite(int fd, int milliseconds);  // 1 writable, 0 time-out; for other programs

// Store and read n bytes of a host integer, most significant first; `position` moves on. -1 when they pass
// the end of the buffer, else n.
int inet_write(uint8_t* buffer, uint32_t& position, uint32_t size, const void* value,
               uint32_t n);  // for other programs
int inet_read(const uint8_t* buffer, uint32_t& position, uint32_t size, void* value,
              uint32_t n);  // for other programs
