// OpenSSL takes itself down when the process exits, while threads of the host still scan. So whoever calls it
// holds one of these meanwhile: the exit waits for the calls under way, and then there are no more.
#pragma once

class OpensslUse {
 public:
  OpensslUse();
  ~OpensslUse();
  OpensslUse(const OpensslUse&) = delete;
  OpensslUse& operator=(const OpensslUse&) = delete;
  // For the thread that makes ready what others use: OpenSSL shouldn't begin while the process exits.
  static void prepare() { const OpensslUse use; }
  explicit operator bool() const { return allowed_; }  // false: the process exits, call nothing

 private:
  const bool allowed_;
};
