// Objects that the whole process shares: made when first asked for, deleted when the library is unloaded. A
// process may end while its threads still scan: then they stay.
#pragma once

#include <atomic>
#include <memory>
#include <type_traits>

// Whoever reads them has one of these.
class LastingReader {
 public:
  LastingReader() { ++count_; }
  ~LastingReader() { --count_; }
  LastingReader(const LastingReader&) : LastingReader() {}  // one more
  LastingReader& operator=(const LastingReader&) = delete;
  static bool any() { return count_; }

 private:
  static inline std::atomic<uint32_t> count_ = 0;
};

// What make() answers in a unique_ptr, one object for each place in the code.
template <class Make>
auto& lasting(Make make) {
  static_assert(std::is_class_v<Make>, "a lambda: functions of one type would share the object");
  using Object = std::remove_reference_t<decltype(*make())>;
  static const struct Owner {
    Object* const object;
    ~Owner() {
      if (!LastingReader::any()) delete object;
    }
  } owner{make().release()};
  static Object& object = *owner.object;  // can be read even when its owner is gone
  return object;
}

// An object without a destructor, for what others clear in time.
template <class T>
union Undestroyed {
  constexpr Undestroyed() : value() {}
  ~Undestroyed() {}
  T value;
};
