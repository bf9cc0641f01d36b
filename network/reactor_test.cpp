#include "network/reactor.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <vector>

#include "network/sockets.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Notes each callback with the name that the slot's user pointer gives.
struct EventRecorder : PollManager {
  void note(const char* what, void* user) {
    calls.push_back(std::string(what) + ' ' + static_cast<const char*>(user));
  }
  void ReadyToAccept(int, void* user, Poll&, _poll_el&) override { note("accept", user); }
  void ReadyToWrite(int, void* user, Poll&, _poll_el&) override { note("write", user); }
  void ReadyToRead(int fd, void* user, Poll&, _poll_el& slot) override {
    note("read", user);
    if (onRead) onRead(fd, slot);
  }
  void Down(int, void* user, Poll&, _poll_el&) override { note("down", user); }
  void Timeout(int, void* user, Poll&, _poll_el&, int64_t) override { note("timeout", user); }
  void ReadyAfterTime(int, void* user, Poll&, _poll_el&) override { note("timer", user); }
  std::vector<std::string> take() { return std::exchange(calls, {}); }

  std::vector<std::string> calls;
  std::function<void(int, _poll_el&)> onRead;
};

struct Pair {
  Pair() { EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0); }
  ~Pair() {
    close(ends[0]);
    close(ends[1]);
  }
  int ends[2];
};

char one[] = "one", two[] = "two", three[] = "three";
constexpr int kLongWait = 5000;  // milliseconds that no test waits in full

TEST(Reactor, TellsWhatIsReadyByMode) {
  EventRecorder recorder;
  Pair pair;
  Poll poll(recorder, 2);
  _poll_el* slot = poll.Add(pair.ends[0], one, poll_write);
  ASSERT_TRUE(slot);
  EXPECT_EQ(poll.Select(kLongWait), 1);
  EXPECT_THAT(recorder.take(), ElementsAre("write one"));

  EXPECT_TRUE(poll.SetMode(*slot, poll_read));
  EXPECT_EQ(poll.Select(0), 0);
  EXPECT_EQ(write(pair.ends[1], "x", 1), 1);
  poll.Select(kLongWait);
  EXPECT_TRUE(poll.SetMode(*slot, poll_accept));
  poll.Select(kLongWait);
  EXPECT_THAT(recorder.take(), ElementsAre("read one", "accept one"));

  EXPECT_TRUE(poll.SetMode(*slot, poll_idle));
  EXPECT_EQ(poll.Select(0), 0);
  EXPECT_FALSE(poll.SetMode(*slot, poll_event{3}));
  EXPECT_TRUE(poll.SetMode(*slot, poll_read));
  shutdown(pair.ends[1], SHUT_RDWR);  // readable too, but that is not told
  poll.Select(kLongWait);
  EXPECT_THAT(recorder.take(), ElementsAre("down one"));
}

TEST(Reactor, SlotsAreLimitedAndUsedAgain) {
  EventRecorder recorder;
  Pair a, b;
  Poll poll(recorder, 2);
  _poll_el* first = poll.Add(a.ends[0], one, poll_read);
  EXPECT_FALSE(poll.Add(-1, two, poll_read));
  EXPECT_FALSE(poll.Add(a.ends[0], two, poll_read));  // epoll refuses it twice
  EXPECT_TRUE(poll.Add(b.ends[0], two, poll_read));
  EXPECT_FALSE(poll.Add(b.ends[1], three, poll_read));

  EXPECT_FALSE(poll.Remove(b.ends[0], first));
  EXPECT_TRUE(poll.Remove(a.ends[0]));
  EXPECT_FALSE(poll.Remove(a.ends[0]));
  EXPECT_EQ(poll.Add(b.ends[1], three, poll_read), first);
}

TEST(Reactor, EventsOfRemovedSlotsAreForgotten) {
  EventRecorder recorder;
  Pair a, b, c;
  Poll poll(recorder, 2);
  _poll_el* slots[] = {poll.Add(a.ends[0], one, poll_read), poll.Add(b.ends[0], two, poll_read)};
  // Whoever is told first replaces the other, for whom an event is there already.
  recorder.onRead = [&](int fd, _poll_el& slot) {
    const bool first = &slot == slots[0];
    EXPECT_TRUE(poll.Remove(first ? b.ends[0] : a.ends[0]));
    EXPECT_EQ(poll.Add(c.ends[0], three, poll_read), slots[first]);
    EXPECT_TRUE(poll.Remove(fd));
  };
  EXPECT_EQ(write(a.ends[1], "x", 1) + write(b.ends[1], "x", 1), 2);
  EXPECT_EQ(poll.Select(kLongWait), 2);
  EXPECT_EQ(recorder.take().size(), 1u);
}

TEST(Reactor, AnUrgentByteIsReadOnce) {
  EventRecorder recorder;
  recorder.onRead = [](int fd, _poll_el&) {
    char bytes[8];
    while (recv(fd, bytes, sizeof bytes, MSG_DONTWAIT) > 0) continue;
  };
  const int listener = TCP::Listen(0, INADDR_LOOPBACK);
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  const int client = TCP::Connect(address), peer = TCP::Accept(listener);
  {
    Poll poll(recorder, 1);
    poll.Add(client, one, poll_read);
    EXPECT_EQ(send(peer, "!", 1, MSG_OOB), 1);
    poll.Select(kLongWait);
    EXPECT_THAT(recorder.take(), ElementsAre("read one"));
    EXPECT_EQ(poll.Select(0), 0);
  }
  EXPECT_THAT(recorder.take(), ElementsAre("down one"));  // still there when the reactor ended
  for (int fd : {client, peer, listener}) close(fd);
}

TEST(Reactor, IdleSlotsTimeOut) {
  EventRecorder recorder;
  Pair a, b;
  Poll poll(recorder, 3);
  const int64_t start = Poll::Now() + 1;  // the clock may have moved on before the slots were added
  _poll_el* slot = poll.Add(a.ends[0], one, poll_read);
  _poll_el* timer = poll.Add(b.ends[0], two, poll_timer);
  poll.Add(b.ends[1], three, poll_idle);
  slot->lastActivity = timer->lastActivity = start;
  poll.CheckTimeout(start + 300);
  EXPECT_THAT(recorder.take(), IsEmpty());
  slot->lastActivity = start - 1;
  poll.CheckTimeout(start + 300);  // a second look within the same second
  EXPECT_THAT(recorder.take(), IsEmpty());
  poll.CheckTimeout(start + 301);
  EXPECT_THAT(recorder.take(), ElementsAre("timeout one", "timer two"));
  poll.CheckTimeout(start + 602);
  EXPECT_THAT(recorder.take(), ElementsAre("timeout one", "timer two"));
}

TEST(Reactor, RefusesAllWhileThereAreNoDescriptors) {
  rlimit limit, none;
  getrlimit(RLIMIT_NOFILE, &limit);
  none = limit;
  none.rlim_cur = 0;
  setrlimit(RLIMIT_NOFILE, &none);
  EventRecorder recorder;
  Poll poll(recorder, 1);
  EXPECT_FALSE(poll.Add(0, one, poll_idle));
  EXPECT_EQ(poll.Select(1), 0);
  setrlimit(RLIMIT_NOFILE, &limit);
  EXPECT_TRUE(poll.Add(0, one, poll_idle));
}

}  // namespace
