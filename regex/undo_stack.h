// What the matched elements of a search need to undo or revise their choices.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>

class zb_regex_stack {
 public:
  zb_regex_stack() = default;
  zb_regex_stack(const zb_regex_stack&) = delete;
  zb_regex_stack& operator=(const zb_regex_stack&) = delete;

  // False when it is full.
  bool push(uint32_t word) {
    if (count_ == capacity_ && !grow()) return false;
    data_[count_++] = word;
    return true;
  }
  uint32_t pop() { return data_[--count_]; }
  void clear() { count_ = 0; }

 private:
  static constexpr uint32_t inline_words = 2048;
  static constexpr uint32_t max_words = 1u << 28;

  bool grow() {
    if (capacity_ > max_words / 2) return false;
    std::unique_ptr<uint32_t[]> heap(new uint32_t[size_t{capacity_} * 2]);
    std::copy_n(data_, count_, heap.get());
    heap_ = std::move(heap);
    data_ = heap_.get();
    capacity_ *= 2;
    return true;
  }

  uint32_t items_[inline_words];  // not cleared: most searches use a few words
  std::unique_ptr<uint32_t[]> heap_;
  uint32_t* data_ = items_;
  uint32_t count_ = 0;
  uint32_t capacity_ = inline_words;
};
