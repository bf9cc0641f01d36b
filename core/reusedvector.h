// ReusedVector: a std::vector that keeps its memory when an empty one is assigned, so that what is renewed by
// value for each message, `facts = {}`, allocates nothing.
#pragma once

#include <utility>
#include <vector>

template <class T>
class ReusedVector : public std::vector<T> {
 public:
  using std::vector<T>::vector;
  ReusedVector() = default;
  ReusedVector(const ReusedVector&) = default;
  ReusedVector(ReusedVector&&) noexcept = default;
  ReusedVector& operator=(const ReusedVector&) = default;
  ReusedVector& operator=(ReusedVector&& other) noexcept {
    if (other.empty())
      this->clear();
    else
      std::vector<T>::operator=(std::move(other));
    return *this;
  }
};
