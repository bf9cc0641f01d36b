/*
 * A line is measured whole before its first byte is copied, so a refused one leaves block and
 * cursor untouched; finish() then hands over the lines gathered.
 */
#include "core/kvdata.h"

#include <charconv>

bool KVData::writeBlock(TBLOCK key, TBLOCK value) {
  const TBLOCK pieces[] = {key, equalBlock, value, crlfBlock};
  uint64_t end = cursor_;
  for (TBLOCK piece : pieces) end += piece.view().size();
  if (end > block_.capacity()) return false;
  for (TBLOCK piece : pieces) {
    if (piece.empty()) continue;
    std::memcpy(block_.data() + cursor_, piece.ptr, piece.len);
    cursor_ += piece.len;
  }
  return true;
}

bool KVData::writeString(TBLOCK key, const char* value) {
  return writeBlock(key, toBlock(value ? value : ""));
}

bool KVData::writeTime(TBLOCK key, int32_t value) {
  char digits[12];
  const char* end = std::to_chars(digits, digits + sizeof digits, value).ptr;
  return writeBlock(key, toBlock({digits, end}));
}

bool KVData::finish() {
  if (!block_.data()) return false;
  // After a line that filled the block exactly, the NUL goes to index capacity(), one behind the
  // counted bytes.
  block_.data()[cursor_] = 0;
  return block_.add(block_.data(), cursor_);
}
