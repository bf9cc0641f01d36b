// DebugCopy: a message as a file for as long as it is scanned, for those who look into a scan that goes
// wrong.
#pragma once

#include <string>

#include "core/tblock.h"

class DebugCopy {
 public:
  // Writes DIRECTORY/THREAD.eml, readable by its owner only. Nothing is written unless the directory belongs
  // to this user or root and nobody else may write there: then nobody can have put a link in the file's
  // place.
  DebugCopy(TBLOCK message, const char* directory);
  ~DebugCopy();
  DebugCopy(const DebugCopy&) = delete;
  DebugCopy& operator=(const DebugCopy&) = delete;

 private:
  int directory_ = -1;  // open while the file exists
  std::string name_;
};
