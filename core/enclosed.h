#pragma once

#include "core/tblock.h"

// The text between two brackets that enclose it, or the text itself; trimmed.
inline TBLOCK Unenclosed(TBLOCK text, uint8_t open, uint8_t close) {
  text = text.trimmed();
  const bool enclosed = text.len > 1 && text.front() == open && text.back() == close;
  return enclosed ? text.from(1).first(text.len - 2).trimmed() : text;
}
