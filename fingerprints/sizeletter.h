#pragma once

#include <cstddef>

#include "content/wordstats.h"

// A digit or letter for the kilobytes, "%" for 62 and more.
inline char sizeLetter(size_t bytes) {
  const size_t kilobytes = bytes / 1024;
  return kilobytes < 62 ? GetCountChar(static_cast<uint32_t>(kilobytes)) : '%';
}
