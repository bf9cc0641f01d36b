/*
 * Implements the growable byte buffer: growth, editing, search, file access and a heap sort for
 * fixed-size records. Appending and inserting go through makeRoom or addSpace, which is the one
 * place that allocates. Sizes are summed in 64 bits before they are compared with the 32-bit
 * limits, so a sum can't wrap. Throughout, length_ stays at or below capacity_, and the allocation
 * is one byte larger than capacity_.
 */
#include "core/block.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <new>
#include <utility>

#include "core/purse.h"

namespace {

constexpr uint32_t maxFileSize = 0x7FFFFFFF;

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

File openFile(const char* path, const char* mode) {
  // A null path gives an empty pointer, for which unique_ptr doesn't call fclose.
  return {path ? std::fopen(path, mode) : nullptr, std::fclose};
}

bool fileStatus(const char* path, struct stat& status) {
  // The upper bound makes the later casts of st_size to uint32_t lossless.
  return path && stat(path, &status) == 0 && status.st_size >= 0 && status.st_size <= maxFileSize;
}

}  // namespace

BLOCK::BLOCK(uint32_t initial, uint32_t growBy) : growBy_(growBy) {
  if (initial && !addSpace(initial)) throw std::bad_alloc();
}

BLOCK::BLOCK(const char* path) : growBy_(_DEFALLOCSIZE) {
  loadFrom(path);
}

// The source is left with null data and zero sizes, so its destructor frees nothing.
BLOCK::BLOCK(BLOCK&& other) noexcept
    : growBy_(other.growBy_),
      capacity_(std::exchange(other.capacity_, 0)),
      length_(std::exchange(other.length_, 0)),
      data_(std::exchange(other.data_, nullptr)) {}

// A source with bytes swaps everything, including the growth step, and takes over the old
// allocation to free it later. An empty source changes nothing here but the length.
BLOCK& BLOCK::operator=(BLOCK&& other) noexcept {
  if (!other.length_) {
    length_ = 0;
    return *this;
  }
  std::swap(growBy_, other.growBy_);
  std::swap(capacity_, other.capacity_);
  std::swap(length_, other.length_);
  std::swap(data_, other.data_);
  return *this;
}

BLOCK::~BLOCK() {
  std::free(data_);
}

void BLOCK::reset() {
  std::free(data_);
  data_ = nullptr;
  capacity_ = length_ = 0;
}

bool BLOCK::addSpace(uint32_t n) {
  // The 1 is the spare byte. With capacity 16, n = UINT32_MAX - 16 makes exactly 2^32 and is
  // refused.
  const uint64_t size = uint64_t{capacity_} + n + 1;
  if (size > UINT32_MAX) return false;
  void* grown = std::realloc(data_, static_cast<size_t>(size));
  // A failed realloc leaves the old memory valid and data_ still owns it, so the buffer is intact
  // when this throws.
  if (!grown) throw std::bad_alloc();
  data_ = static_cast<uint8_t*>(grown);
  capacity_ += n;
  return true;
}

bool BLOCK::makeRoom(uint32_t n, uint32_t extra) {
  const uint64_t needed = uint64_t{length_} + n;
  if (needed <= capacity_) return true;
  // An empty buffer with step 1024 that takes 10 bytes gets capacity 0 + 10 + 1024 = 1034.
  const uint64_t more = needed - capacity_ + extra;
  return more <= UINT32_MAX && addSpace(static_cast<uint32_t>(more));
}

bool BLOCK::add(uint8_t b) {
  // At length 1034 with step 1024 the capacity grows by 2058 to 3092. The minimum of 1 lets an
  // empty buffer with step 0 grow at all; it then goes 1, 2, 4, 8.
  if (length_ == capacity_) {
    // Doubling keeps bytewise appending cheap.
    const uint64_t more = std::max<uint64_t>(uint64_t{length_} + growBy_, 1);
    if (more > UINT32_MAX || !addSpace(static_cast<uint32_t>(more))) return false;
  }
  data_[length_++] = b;
  return true;
}

bool BLOCK::add(const uint8_t* p, uint32_t n) {
  if (!n || !p) return true;
  // The caller wrote into spare capacity through data(), so there is nothing to copy. If n exceeds
  // the spare room, the bytes can't have been written there, and the normal path runs.
  const bool written = p == data_ + length_ && n <= capacity_ - length_;
  if (!written) {
    if (!makeRoom(n, growBy_)) return false;
    Purse::payForCopy(n);
    std::memcpy(data_ + length_, p, n);
  }
  length_ += n;
  return true;
}

bool BLOCK::add(uint32_t pos, const uint8_t* p, uint32_t n) {
  if (pos > length_) return false;
  if (!n || !p) return true;
  if (!makeRoom(n, growBy_)) return false;
  // Pays for the tail that moves as well: 2 bytes inserted at 1 into 4 bytes cost 2 + 3 = 5.
  Purse::payForCopy(uint64_t{n} + length_ - pos);
  std::memmove(data_ + pos + n, data_ + pos, length_ - pos);
  std::memcpy(data_ + pos, p, n);
  length_ += n;
  return true;
}

bool BLOCK::remove(uint32_t pos, uint32_t n) {
  if (uint64_t{pos} + n > length_) return false;
  // The check for n also keeps the null data_ of an unallocated buffer away from memmove.
  if (n) std::memmove(data_ + pos, data_ + pos + n, length_ - pos - n);
  length_ -= n;
  return true;
}

void BLOCK::removeEnd(uint32_t n) {
  // A larger n removes nothing, whereas shiftLeft cuts it down to the length.
  if (n <= length_) length_ -= n;
}

void BLOCK::shiftLeft(uint32_t n) {
  remove(0, std::min(n, length_));
}

bool BLOCK::has(const uint8_t* needle, uint32_t n, uint32_t& pos, uint32_t start, uint32_t stride) const {
  if (!needle || !n || uint64_t{start} + n > length_) return false;
  if (stride <= 1) {
    const void* found = memmem(data_ + start, length_ - start, needle, n);
    if (!found) return false;
    pos = static_cast<uint32_t>(static_cast<const uint8_t*>(found) - data_);
    return true;
  }
  // Looks at start, start + stride and so on, nowhere between. `pos` is written on success alone.
  for (uint64_t at = start; at + n <= length_; at += stride) {
    if (std::memcmp(data_ + at, needle, n) != 0) continue;
    pos = static_cast<uint32_t>(at);
    return true;
  }
  return false;
}

bool BLOCK::endsBy(const uint8_t* s, uint32_t n) const {
  return s && n && n <= length_ && std::memcmp(data_ + length_ - n, s, n) == 0;
}

bool BLOCK::IsFile(const char* path, uint32_t* size) {
  struct stat status;
  if (!fileStatus(path, status)) return false;
  if (size) *size = static_cast<uint32_t>(status.st_size);
  return true;
}

bool BLOCK::loadFrom(const char* path, uint32_t size, bool append) {
  if (!size) {
    struct stat status;
    // A pipe has no size that tells how much to read: it mustn't pass for an empty file.
    if (!fileStatus(path, status) || !(S_ISREG(status.st_mode) || S_ISCHR(status.st_mode))) return false;
    size = static_cast<uint32_t>(status.st_size);
  }
  // A failed status check above leaves the old bytes in place. From here on they are gone unless
  // appending, even if opening or reading fails.
  if (!append) empty();
  if (!size) return true;
  if (size > maxFileSize || !makeRoom(size, 0)) return false;
  const File file = openFile(path, "rb");
  if (!file) return false;
  const size_t read = std::fread(data_ + length_, 1, size, file.get());
  if (std::ferror(file.get())) return false;
  // Grows by what was read, so a file shorter than `size` is no error.
  length_ += static_cast<uint32_t>(read);
  return true;
}

bool BLOCK::saveTo(const char* path, bool append) const {
  File file = openFile(path, append ? "ab" : "wb");
  if (!file) return false;
  const bool written = !length_ || std::fwrite(data_, 1, length_, file.get()) == length_;
  // A full disk may show only when the last bytes are flushed.
  return std::fclose(file.release()) == 0 && written;
}

void BLOCK::heapsort(uint32_t recSize, int (*cmp)(const void*, const void*), uint8_t* tmp, uint32_t count,
                     uint32_t offset) {
  // The early return keeps length_ - offset from wrapping. An incomplete record at the end is left
  // unsorted.
  if (!recSize || offset >= length_) return;
  heapSortRecords(data_ + offset, recSize, std::min(count, (length_ - offset) / recSize), cmp, tmp);
}

void heapSortRecords(uint8_t* base, uint32_t recSize, uint32_t count, int (*cmp)(const void*, const void*),
                     uint8_t* tmp) {
  // Records are numbered from 1: the children of k are 2k and 2k + 1.
  const auto record = [=](uint64_t i) { return base + static_cast<size_t>((i - 1) * recSize); };
  // Keeps record k in tmp while larger children move up, then puts it into the gap. Between equal
  // children the left one is taken, and a child equal to tmp stops the descent; both choices fix
  // the order of equal records.
  const auto siftDown = [=](uint64_t k, uint64_t heap) {
    std::memcpy(tmp, record(k), recSize);
    for (uint64_t child = 2 * k; child <= heap; child = 2 * k) {
      if (child < heap && cmp(record(child + 1), record(child)) > 0) ++child;
      if (cmp(record(child), tmp) <= 0) break;
      std::memcpy(record(k), record(child), recSize);
      k = child;
    }
    std::memcpy(record(k), tmp, recSize);
  };
  // Records above count / 2 have no children and are heaps already. With 0 or 1 records neither
  // loop runs.
  for (uint32_t k = count / 2; k >= 1; --k) siftDown(k, count);
  for (uint32_t heap = count; heap > 1;) {
    // The root is the largest, so it goes to the end of the heap, which then shrinks by one.
    std::swap_ranges(record(1), record(1) + recSize, record(heap));
    siftDown(1, --heap);
  }
}
