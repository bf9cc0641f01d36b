#include "network/reactor.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "network/sockets.h"

namespace {

bool isWatched(poll_event mode) {
  return mode == poll_read || mode == poll_write || mode == poll_accept;
}

}  // namespace

int64_t Poll::Now() {
  using std::chrono::steady_clock;
  return std::chrono::duration_cast<std::chrono::seconds>(steady_clock::now().time_since_epoch()).count();
}

Poll::Poll(PollManager& manager, uint32_t capacity) noexcept
    : manager_(manager), slots_(capacity), events_(capacity) {}

Poll::~Poll() {
  for (_poll_el& slot : slots_)
    if (slot.descriptor >= 0) manager_.Down(slot.descriptor, slot.user, *this, slot);
  if (epoll_ >= 0) close(epoll_);
}

// The event data are the slot's index and registration: what an earlier callback of the same batch has
// removed or changed is known by its old number.
bool Poll::watch(_poll_el& slot) {
  if (!++registrations_) ++registrations_;
  epoll_event event{};
  event.events = slot.mode == poll_write ? EPOLLOUT : EPOLLIN | EPOLLPRI;
  event.data.u64 = uint64_t{registrations_} << 32 | static_cast<uint32_t>(&slot - slots_.data());
  const int operation = slot.registration ? EPOLL_CTL_MOD : EPOLL_CTL_ADD;
  if (epoll_ctl(epoll_, operation, slot.descriptor, &event)) return false;
  slot.registration = registrations_;
  return true;
}

bool Poll::unwatch(_poll_el& slot) {
  if (slot.registration && epoll_ctl(epoll_, EPOLL_CTL_DEL, slot.descriptor, nullptr)) return false;
  slot.registration = 0;
  return true;
}

_poll_el* Poll::Add(int descriptor, void* user, poll_event mode) {
  if (epoll_ < 0) epoll_ = aboveStandardStreams(epoll_create1(EPOLL_CLOEXEC));
  if (descriptor < 0 || epoll_ < 0 || used_ >= slots_.size()) return nullptr;
  while (slots_[cursor_].descriptor >= 0) cursor_ = (cursor_ + 1) % slots_.size();
  _poll_el& slot = slots_[cursor_];
  slot = {descriptor, user, mode, Now(), idleTimeout, 0};
  if (isWatched(mode) && !watch(slot)) {
    slot = {};
    return nullptr;
  }
  ++used_;
  return &slot;
}

bool Poll::Remove(int descriptor, _poll_el* slot) {
  if (descriptor < 0) return false;
  if (!slot) {
    const auto found = std::ranges::find(slots_, descriptor, &_poll_el::descriptor);
    if (found == slots_.end()) return false;
    slot = &*found;
  }
  if (slot->descriptor != descriptor || !unwatch(*slot)) return false;
  *slot = {};
  --used_;
  return true;
}

bool Poll::SetMode(_poll_el& slot, poll_event mode) {
  if (slot.descriptor < 0) return false;
  slot.lastActivity = Now();
  if (mode == slot.mode) return true;
  if (mode >= 0 && !isWatched(mode)) return false;
  slot.mode = mode;
  return mode < 0 ? unwatch(slot) : watch(slot);
}

void Poll::CheckTimeout(int64_t now) {
  if (used_ && now <= lastSweep_) return;
  lastSweep_ = now;
  if (!used_) return;
  for (_poll_el& slot : slots_) {
    if (slot.mode == poll_idle || now - slot.lastActivity <= slot.idleTimeout) continue;
    if (slot.mode == poll_timer)
      manager_.ReadyAfterTime(slot.descriptor, slot.user, *this, slot);
    else
      manager_.Timeout(slot.descriptor, slot.user, *this, slot, now);
    slot.lastActivity = now;
  }
}

void Poll::dispatch(const epoll_event& event) {
  _poll_el& slot = slots_[static_cast<uint32_t>(event.data.u64)];
  if (slot.registration != event.data.u64 >> 32) return;
  slot.lastActivity = Now();
  if (event.events & (EPOLLHUP | EPOLLERR))
    manager_.Down(slot.descriptor, slot.user, *this, slot);
  else if (event.events & (EPOLLIN | EPOLLPRI) && slot.mode == poll_read)
    manager_.ReadyToRead(slot.descriptor, slot.user, *this, slot);
  else if (event.events & (EPOLLIN | EPOLLPRI))
    manager_.ReadyToAccept(slot.descriptor, slot.user, *this, slot);
  else if (event.events & EPOLLOUT)
    manager_.ReadyToWrite(slot.descriptor, slot.user, *this, slot);
}

int Poll::Select(uint32_t milliseconds) {
  int ready = 0;
  do {
    if (!used_) {
      std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
      ready = 0;
      continue;
    }
    CheckTimeout(Now());
    ready =
        epoll_wait(epoll_, events_.data(), static_cast<int>(events_.size()), static_cast<int>(milliseconds));
    for (int i = 0; i < ready; ++i) dispatch(events_[i]);
  } while (!stop);
  return ready;
}
