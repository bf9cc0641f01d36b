// Walks a vector of owning pointers as if it held what they point to.
#pragma once

#include <iterator>
#include <memory>
#include <vector>

template <class T>
class PointeeIterator {
 public:
  using iterator_category = std::forward_iterator_tag;
  using value_type = T;
  using difference_type = std::ptrdiff_t;
  using pointer = const T*;
  using reference = const T&;

  PointeeIterator() = default;
  explicit PointeeIterator(std::vector<std::unique_ptr<T>>::const_iterator i) : i_(i) {}
  const T& operator*() const { return **i_; }
  const T* operator->() const { return i_->get(); }
  PointeeIterator& operator++() {
    ++i_;
    return *this;
  }
  PointeeIterator operator++(int) { return PointeeIterator(i_++); }
  bool operator==(const PointeeIterator&) const = default;

 private:
  std::vector<std::unique_ptr<T>>::const_iterator i_;
};
