// Reads fields of binary structures, never behind the end of the data.
#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <type_traits>

#include "core/purse.h"

// The number in the first sizeof(T) bytes, of which there must be so many.
template <std::unsigned_integral T>
constexpr T numberAt(const char* bytes, std::endian order = std::endian::little) {
  T value = 0;
  for (size_t i = 0; i < sizeof(T); ++i) {
    const size_t shift = 8 * (order == std::endian::little ? i : sizeof(T) - 1 - i);
    value = static_cast<T>(value | static_cast<T>(static_cast<uint8_t>(bytes[i])) << shift);
  }
  return value;
}

// A cursor over data that must outlive it. What fails answers false and leaves the cursor and the results as
// they were.
class Reader {
 public:
  // From an offset behind the end all reads fail.
  explicit Reader(std::string_view data, size_t offset = 0) : data_(data), offset_(offset) {}

  size_t offset() const { return offset_; }
  size_t left() const { return offset_ < data_.size() ? data_.size() - offset_ : 0; }
  std::string_view rest() const { return data_.substr(data_.size() - left()); }

  template <std::unsigned_integral T>
  [[nodiscard]] bool read(T& value, std::endian order = std::endian::little) {
    if (left() < sizeof(T)) return false;
    Purse::pay(sizeof(T));
    value = numberAt<T>(data_.data() + offset_, order);
    offset_ += sizeof(T);
    return true;
  }

  // Passes a number that must be this one, such as the id of a record that may be absent.
  template <std::unsigned_integral T>
  [[nodiscard]] bool expect(std::type_identity_t<T> expected, std::endian order = std::endian::little) {
    const size_t before = offset_;
    T value;
    if (read(value, order) && value == expected) return true;
    offset_ = before;
    return false;
  }

  [[nodiscard]] bool skip(uint64_t count) {
    std::string_view skipped;
    return read(skipped, count);
  }

  // The next `count` bytes, in place.
  [[nodiscard]] bool read(std::string_view& bytes, uint64_t count) {
    if (offset_ > data_.size() || count > left()) return false;
    bytes = data_.substr(offset_, static_cast<size_t>(count));
    offset_ += bytes.size();
    return true;
  }

  // Bytes behind their 32-bit count.
  [[nodiscard]] bool readCounted(std::string_view& bytes, std::endian order = std::endian::little) {
    const size_t before = offset_;
    uint32_t count;
    if (read(count, order) && read(bytes, count)) return true;
    offset_ = before;
    return false;
  }

  // Bytes up to a NUL, which is passed but isn't among them.
  [[nodiscard]] bool readTerminated(std::string_view& bytes) {
    const size_t length = rest().find('\0');
    Purse::pay(std::min(length, left()));
    if (length == std::string_view::npos) return false;
    bytes = rest().substr(0, length);
    offset_ += length + 1;
    return true;
  }

 private:
  std::string_view data_;
  size_t offset_;
};

// Bytes of a text in 16-bit units, its zero unit counted. Without one it takes all whole units, or nothing
// when it has to be terminated.
size_t utf16Size(std::string_view text, bool terminated);
