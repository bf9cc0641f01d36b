// Writes all of a text, whatever a single call takes; false when that fails.
#pragma once

#include <unistd.h>

#include "core/tblock.h"

inline bool writeAll(int file, TBLOCK text) {
  while (!text.empty()) {
    const ssize_t n = write(file, text.ptr, text.len);
    if (n <= 0) return false;
    text.advance(static_cast<uint32_t>(n));
  }
  return true;
}
