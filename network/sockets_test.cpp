/*
 * Runs the socket and resolver functions against the system itself, with connections over the
 * loopback address. The connection tests need no second thread: a connect succeeds as soon as the
 * listener's queue holds the connection, and accepting it can follow later on the same thread.
 * Failures are provoked with descriptors just closed, a malformed host name and an address whose
 * listener is gone.
 */
#include "network/sockets.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>

#include "network/testserver.h"

namespace {

TEST(Sockets, PeersConnectByAddressAndByName) {
  TestServer server;
  char text[16], peer[16];
  uint16_t port = 0, peerPort = 0;
  const int byAddress = TCP::Connect(htonl(INADDR_LOOPBACK), server.port, text, -1, &port);
  ASSERT_GE(byAddress, 0);
  EXPECT_STREQ(text, "127.0.0.1");
  EXPECT_EQ(port, htons(server.port));
  const int byName = TCP::Connect(known("localhost"), server.port);
  ASSERT_GE(byName, 0);

  // The queue is served in order, so this is the connection of byAddress; that of byName stays
  // unaccepted.
  TestConnection accepted = server.accept();
  EXPECT_EQ(send(byAddress, "hello", 5, 0), 5);
  EXPECT_EQ(accepted.read(5), "hello");
  EXPECT_EQ(IsReadyForWrite(byAddress, 0), 1);
  close(byAddress);
  close(byName);
  EXPECT_EQ(IsReadyForWrite(byName, 0), -1);
  EXPECT_EQ(TCP::Connect("no..host", 1), -1);

  // Nobody listens there any more.
  const int listener = TCP::Listen(0, INADDR_LOOPBACK);
  sockaddr_in gone{};
  socklen_t size = sizeof gone;
  getsockname(listener, reinterpret_cast<sockaddr*>(&gone), &size);
  // Connecting once while the listener lives shows that the address is right, so the failure at
  // the end comes from its closing.
  const int client = TCP::Connect(gone);
  close(TCP::Accept(listener, peer, &peerPort));
  EXPECT_STREQ(peer, "127.0.0.1");
  EXPECT_NE(peerPort, 0);
  close(client);
  close(listener);
  EXPECT_EQ(TCP::Connect(gone), -1);
}

TEST(Sockets, NeverStandForAStandardStream) {
  // In a child, since gtest needs its streams.
  const auto openWithoutStreams = [] {
    close(0);
    close(1);
    // The kernel hands out the lowest free number, here 0, so Socket has to move the descriptor up
    // and close the low one again.
    const int fd = TCP::Socket();
    const bool clean = fcntl(0, F_GETFD) < 0 && fcntl(1, F_GETFD) < 0;
    _exit(fd > 2 && clean && fcntl(fd, F_GETFD) == FD_CLOEXEC ? 0 : 1);
  };
  EXPECT_EXIT(openWithoutStreams(), testing::ExitedWithCode(0), "");
}

TEST(Sockets, SwitchBetweenBlockingAndNot) {
  const int fd = TCP::Socket();
  EXPECT_TRUE(setNonblocking(fd));
  EXPECT_TRUE(fcntl(fd, F_GETFL) & O_NONBLOCK);
  EXPECT_TRUE(setBlocking(fd));
  EXPECT_FALSE(fcntl(fd, F_GETFL) & O_NONBLOCK);
  close(fd);
  EXPECT_FALSE(setNonblocking(fd));
}

TEST(Sockets, HostsAreFoundByName) {
  sockaddr_in addresses[2]{};
  int count = 2;
  EXPECT_EQ(GetHostByName("127.0.0.1", "8080", addresses, &count), htonl(INADDR_LOOPBACK));
  EXPECT_EQ(count, 1);
  EXPECT_EQ(addresses[0].sin_port, htons(8080));
  count = 2;
  EXPECT_EQ(GetHostByName("no..host", "80", addresses, &count), 0u);
  EXPECT_EQ(GetHostByName(nullptr, "80", addresses, &count), 0u);
  EXPECT_EQ(count, 2);
}

TEST(Sockets, IntegersTravelMostSignificantByteFirst) {
  uint8_t buffer[6]{};
  uint32_t position = 1;
  const uint32_t value = 0x01020304;
  EXPECT_EQ(inet_write(buffer, position, 6, &value, 4), 4);
  EXPECT_EQ(position, 5u);
  EXPECT_EQ(std::string(buffer, buffer + 6), std::string("\0\1\2\3\4\0", 6));
  // Two bytes from position 5 would end at 7, past the 6 there are; the position must not move
  // then.
  EXPECT_EQ(inet_write(buffer, position, 6, &value, 2), -1);
  EXPECT_EQ(position, 5u);

  position = 1;
  uint32_t read = 0;
  EXPECT_EQ(inet_read(buffer, position, 6, &read, 4), 4);
  EXPECT_EQ(read, value);
  // Position 5 plus 0xFFFFFFFF wraps to 4 in 32 bits, which would seem to fit into 6 bytes.
  EXPECT_EQ(inet_read(buffer, position, 6, &read, 0xFFFFFFFF), -1);
}

}  // namespace
