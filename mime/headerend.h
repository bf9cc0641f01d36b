// Where the header of a part ends, and which of its lines are fields.
#pragma once

#include "core/tblock.h"

bool IsHeaderField(TBLOCK line);

// Whether a line may be the field of this name: few names end where this one does, which spares most
// comparisons.
inline bool MayBeField(TBLOCK line, TBLOCK name) {
  if (line.len <= name.len) return line.len == name.len;
  const uint8_t behind = line[name.len];
  return behind == ':' || BitChars[behind] & bitWhiteSpace;
}

// The header that a part begins with, through its empty line. Without one it ends with its last field.
// `bodyLines`: lines of it that look like a multipart's body.
TBLOCK HeaderOf(TBLOCK part, int& bodyLines);
