// Write access to bytes that the caller knows to be writable.
#pragma once

#include "core/wblock.h"

inline uint8_t* writable(const uint8_t* p) {
  return const_cast<uint8_t*>(p);
}
