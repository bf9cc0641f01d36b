// TKwObj: a keyword image under construction. Images are merged and patched in it, and keyword source text is
// compiled into it.
#pragma once

#include <map>
#include <set>
#include <string>

#include "core/block.h"
#include "core/tblockvect.h"
#include "dictionary/kwimage.h"

class TKwObj {
 public:
  void Clean();

  // Merging. False when a regular section of the same name is there already.
  bool AddKwFile(const TQKFILE* image);
  bool AddKwSection(const TQKFILE* image, const TQKSECTION* section);
  // Applies all patch sections to the sections of their names; false when one doesn't fit.
  bool ApplyPatch();
  void WriteToStream(BLOCK& out) const;  // appends the image
  uint32_t Space() const;                // bytes held

  // Compiles one section of source text; its name's first character tells its kind. The number of lines
  // given, 0 when nothing was added.
  uint32_t AddSection(TBLOCK name, const TBLOCKVECT& lines, bool patch);

  std::map<std::string, int32_t, std::less<>> values;  // named scores, by exact name
};
