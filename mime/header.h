// HEADER: an editable copy of a message header. And parameters of its fields.
#pragma once

#include <vector>

#include "core/str.h"
#include "core/tblock.h"

// The value of a parameter in a field such as "text/plain; charset=x"; empty without it.
TBLOCK HeaderParam(TBLOCK field, const char* name);

class HEADER {
 public:
  explicit HEADER(TBLOCK header);

  void removeEntry(const char* name);  // every entry of that name
  // Of the first entry, without its continuation lines; the text of `value`.
  const char* getEntryValue(const char* name, STR& value) const;
  void setEntryValue(const char* name, const char* value);  // of the first one, when there is one
  void prependEntry(const char* name, const char* value);   // for other programs
  void appendEntry(const char* name, const char* value);

  uint32_t length() const;  // bytes that copyTo writes before its NUL
  bool copyTo(char* buffer, uint32_t size) const;

 private:
  size_t findEntry(const char* name) const;  // its line, or their number

  std::vector<STR> lines_;  // without their ends
};
