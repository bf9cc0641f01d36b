// KVData: writes lines "key=value" CR LF into the capacity that a BLOCK already has; it never grows it.
#pragma once

#include "core/block.h"

class KVData {
 public:
  // `b` must be empty and left alone until finish().
  explicit KVData(BLOCK& b) : block_(b) {}

  // One line. False, nothing written, when it doesn't fit whole. Keys and values are copied as they are.
  bool writeBlock(TBLOCK key, TBLOCK value);
  bool writeString(TBLOCK key, const char* value);  // null: an empty value; for other programs
  bool writeTime(TBLOCK key, int32_t value);
  // Makes the lines the content of the block, with a NUL behind them.
  bool finish();

 private:
  BLOCK& block_;
  uint32_t cursor_ = 0;
};
