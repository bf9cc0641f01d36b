// Poll, the reactor: watches non-blocking descriptors and tells one manager which of them are ready, hung up
// or idle for too long. One thread uses it; all callbacks run inside Select, on that thread.
#pragma once

#include <sys/epoll.h>

#include <cstdint>
#include <vector>

enum poll_event : int32_t {
  poll_timer = -2,  // not watched; ReadyAfterTime whenever the idle time-out has passed
  poll_idle = -1,   // not watched, never times out
  poll_read = 0,
  poll_write = 1,
  poll_accept = 2,
};

struct _poll_el {
  int descriptor = -1;  // -1: a free slot
  void* user = nullptr;
  poll_event mode = poll_idle;
  int64_t lastActivity = 0;   // seconds of Poll::Now
  uint32_t idleTimeout = 0;   // seconds
  uint32_t registration = 0;  // with epoll: a new number for each change, 0 for none
};

class Poll;

class PollManager {
 public:
  virtual ~PollManager() = default;
  virtual void ReadyToAccept(int, void* /*user*/, Poll&, _poll_el&) {}
  virtual void ReadyToWrite(int, void*, Poll&, _poll_el&) {}
  virtual void ReadyToRead(int, void*, Poll&, _poll_el&) {}
  virtual void Down(int, void*, Poll&, _poll_el&) {}  // hung up or failed; unread bytes may be left
  virtual void Timeout(int, void*, Poll&, _poll_el&, int64_t /*now*/) {}
  virtual void ReadyAfterTime(int, void*, Poll&, _poll_el&) {}
};

class Poll {
 public:
  // Without memory the process is aborted.
  Poll(PollManager& manager, uint32_t capacity) noexcept;
  ~Poll();  // reports every slot in use as down; closes none of their descriptors
  Poll(const Poll&) = delete;
  Poll& operator=(const Poll&) = delete;

  _poll_el* Add(int descriptor, void* user, poll_event mode);  // null when refused
  bool Remove(int descriptor, _poll_el* slot = nullptr);       // finds the slot itself when it is null
  bool SetMode(_poll_el& slot, poll_event mode);

  // Calls back for slots that were idle for longer than their time-out; at most once a second.
  void CheckTimeout(int64_t now);
  // One pass, or passes until `stop` is set: the result of the last epoll_wait, 0 after a mere sleep.
  int Select(uint32_t milliseconds);

  static int64_t Now();  // seconds that only go forward

  bool stop = true;
  uint32_t idleTimeout = 300;  // seconds, for slots added from now on

 private:
  bool watch(_poll_el& slot);
  bool unwatch(_poll_el& slot);
  void dispatch(const epoll_event& event);

  PollManager& manager_;
  std::vector<_poll_el> slots_;
  std::vector<epoll_event> events_;
  uint32_t used_ = 0;
  uint32_t cursor_ = 0;  // where the search for a free slot starts
  uint32_t registrations_ = 0;
  int64_t lastSweep_ = Now();
  int epoll_ = -1;  // made when first needed: then there may be no free descriptor, but later
};
