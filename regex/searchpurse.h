// SearchPurse: what hard searches may cost together, such as all those of a message.
//
// A search has a little work free, which is enough for nearly all. What it needs beyond that, up to its own
// limit, it takes from the purse that is open on its thread. So thousands of short texts that are hard to
// search cost no more than one long text.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

class SearchPurse {
 public:
  static constexpr int64_t kForMessage = 500'000'000;  // steps, as the matcher counts them

  // Open until the end of its life, in place of the one before.
  explicit SearchPurse(int64_t steps = kForMessage) : left_(steps), before_(std::exchange(open_, this)) {}
  ~SearchPurse() { open_ = before_; }
  SearchPurse(const SearchPurse&) = delete;
  SearchPurse& operator=(const SearchPurse&) = delete;

  // Whether some search may have ended for want of more.
  static bool isEmpty() { return open_ && !open_->left_; }

  // So many steps, or what is left. Without a purse, as in a host's own searches, all are there.
  static int64_t take(int64_t steps) {
    if (!open_) return steps;
    const int64_t taken = std::min(steps, open_->left_);
    open_->left_ -= taken;
    return taken;
  }
  static void giveBack(int64_t steps) {
    if (open_) open_->left_ += steps;
  }

 private:
  int64_t left_;
  SearchPurse* const before_;
  static constinit thread_local SearchPurse* open_;
};
