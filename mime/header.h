// HEADER: an editable copy of a message header.
#pragma once

#include <string>
#include <vector>

#include "core/str.h"
#include "core/tblock.h"

class HEADER {
 public:
  explicit HEADER(TBLOCK header);

  void removeEntry(const char* name);  // every entry of that name
  TBLOCK getEntryValue(const char* name, STR& value) const;
  void setEntryValue(const char* name, const char* value);  // of the first one, when there is one
  void prependEntry(const char* name, const char* value);
  void appendEntry(const char* name, const char* value);

  uint32_t length() const;  // bytes that copyTo writes before its NUL
  bool copyTo(char* buffer, uint32_t size) const;

 private:
  std::vector<STR> lines_;
};
