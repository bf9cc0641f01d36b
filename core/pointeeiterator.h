// Walks a vector of pointers as if it held what they point to.
#pragma once

#include <iterator>
#include <memory>
#include <vector>

template <class T, class Pointer = std::unique_ptr<T>>
class PointeeIterator {
  using Base = typename std::vector<Pointer>::const_iterator;

 public:
  using iterator_category = std::forward_iterator_tag;
  using value_type = T;
  using difference_type = std::ptrdiff_t;
  using pointer = const T*;
  using reference = const T&;

  PointeeIterator() = default;
  explicit PointeeIterator(Base i) : i_(i) {}
  // Goes first to the pointer in the vector, then to its element, so no null may stand in the
  // vector.
  const T& operator*() const { return **i_; }
  // Gives a plain pointer for a raw Pointer as for a smart one.
  const T* operator->() const { return &**i_; }
  PointeeIterator& operator++() {
    ++i_;
    return *this;
  }
  PointeeIterator operator++(int) { return PointeeIterator(i_++); }
  // Compares places in the vector, not the elements.
  bool operator==(const PointeeIterator&) const = default;

 private:
  Base i_;
};
