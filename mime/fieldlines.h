// FieldLines: the lines of a header, one a field. It knows at once most names that none of them has.
#pragma once

#include "core/byteset.h"
#include "core/tblockvect.h"
#include "core/wblock.h"

class FieldLines {
 public:
  // Unfolds the header in place; its lines replace the contents.
  void read(WBLOCK header);
  void append(TBLOCK line);
  void clear();

  const TBLOCKVECT& all() const { return lines_; }
  uint32_t count() const { return lines_.count(); }
  TBLOCK operator[](uint32_t i) const { return lines_[i]; }
  const TBLOCK* begin() const { return lines_.begin(); }
  const TBLOCK* end() const { return lines_.end(); }

  // False when no line is the field of this name.
  bool mayHave(TBLOCK name) const { return marks_.has(markOf(name)); }

 private:
  // The same for a line and for its name; few other names share it.
  static uint8_t markOf(TBLOCK line);

  TBLOCKVECT lines_;
  ByteSet marks_;
};
