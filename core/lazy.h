// Lazy: a value that is worked out when first asked for, and shown to nobody before.
#pragma once

template <class T>
class Lazy {
 public:
  // make(value) fills a value as new.
  template <class Make>
  const T& get(Make make) {
    if (!known_) {
      value_ = T();
      make(value_);
      known_ = true;
    }
    return value_;
  }
  void forget() { known_ = false; }

 private:
  T value_;
  bool known_ = false;
};
