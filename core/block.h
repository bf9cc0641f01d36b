// BLOCK: the owning, growable byte buffer. One spare byte always follows the capacity, so that a NUL may be
// stored behind the last byte. Every growth may move the bytes and ends the validity of views into them.
#pragma once

#include <cstdint>

#include "core/tblock.h"
#include "core/wblock.h"
#include "ostrel_export.h"

class BLOCK {
 public:
  static constexpr uint32_t _DEFALLOCSIZE = 1024;

  BLOCK() : BLOCK(uint32_t{0}) {}
  OSTREL_EXPORT explicit BLOCK(uint32_t initial, uint32_t growBy = _DEFALLOCSIZE);
  explicit BLOCK(const char* path);  // the file's bytes; empty when it can't be read
  BLOCK(BLOCK&& other) noexcept;
  BLOCK& operator=(BLOCK&& other) noexcept;  // keeps its memory when the other is empty
  OSTREL_EXPORT ~BLOCK();

  uint8_t* data() { return data_; }
  const uint8_t* data() const { return data_; }
  uint32_t length() const { return length_; }
  uint32_t capacity() const { return capacity_; }
  TBLOCK block() const { return {length_, data_}; }
  WBLOCK writable() { return {length_, data_}; }

  // Room for n more bytes of capacity. Like all that grow: false, buffer unchanged, when 32-bit sizes don't
  // suffice; throws std::bad_alloc without memory.
  bool addSpace(uint32_t n);
  void empty() { length_ = 0; }  // clears it, and keeps the allocation
  void reset();                  // frees it
  bool add(uint8_t b);
  // Appends n bytes. With p just behind the last byte it only commits what the caller has written there.
  bool add(const uint8_t* p, uint32_t n);
  bool add(TBLOCK b) { return add(b.ptr, b.len); }
  bool add(uint32_t pos, const uint8_t* p, uint32_t n);  // inserts at pos
  bool remove(uint32_t pos, uint32_t n);
  void removeEnd(uint32_t n);
  void shiftLeft(uint32_t n);  // for other programs

  bool has(const uint8_t* needle, uint32_t n, uint32_t& pos, uint32_t start, uint32_t stride = 1) const;
  bool endsBy(const uint8_t* s, uint32_t n) const;  // for other programs

  // False for files of 2 GiB and more too.
  static bool IsFile(const char* path, uint32_t* size);  // for other programs
  // Reads `size` bytes (0: the whole file, not a pipe). Files of 2 GiB and more are refused.
  bool loadFrom(const char* path, uint32_t size = 0, bool append = false);
  bool saveTo(const char* path, bool append = false) const;

  // For other programs: sorts `count` records (-1: all) that start `offset` bytes in, through tmp, the room
  // for one record. The order of equal records is visible in some results, so it must stay this very heap
  // sort.
  void heapsort(uint32_t recSize, int (*cmp)(const void*, const void*), uint8_t* tmp, uint32_t count = -1u,
                uint32_t offset = 0);

  BLOCK encode64() const;
  BLOCK decode64() const;  // for other programs
  // The first uuencoded file; false without one.
  bool uudecode(BLOCK& out) const;  // for other programs

 private:
  bool makeRoom(uint32_t n, uint32_t extra);  // for n bytes behind the last; grows by `extra` more

  uint32_t growBy_;
  uint32_t capacity_ = 0;
  uint32_t length_ = 0;
  uint8_t* data_ = nullptr;
};

// The heap sort of BLOCK over any record array.
void heapSortRecords(uint8_t* base, uint32_t recSize, uint32_t count, int (*cmp)(const void*, const void*),
                     uint8_t* tmp);
