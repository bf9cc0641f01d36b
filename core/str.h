// STR: the owning string of the system, a std::string with the comparisons and edits that the analysers use.
// Case is ASCII case, whatever the host's locale.
#pragma once

#include <string>
#include <utility>

#include "core/purse.h"
#include "core/tblock.h"

class STR : public std::string {
 public:
  using std::string::string;
  using std::string::operator=;
  STR() = default;
  STR(std::string s) : std::string(std::move(s)) {}
  explicit STR(TBLOCK b) : std::string(paidFor(b.view())) {}
  STR(const char* s) : std::string(s ? s : "") {}
  STR& operator=(const char* s) {
    assign(s ? s : "");
    return *this;
  }
  using std::string::operator+=;
  STR& operator+=(const char* s) {
    if (s) append(s);
    return *this;
  }
  STR& operator+=(const STR& o) {  // a string is never appended to itself
    if (&o != this) append(paidFor(o));
    return *this;
  }

  TBLOCK block() const { return toBlock(*this); }
  void add(TBLOCK b) { append(paidFor(b.view())); }
  void add(const char* p, uint32_t n) {
    if (p) append(paidFor({p, n}));
  }
  void addLeft(const char* p, uint32_t n) {  // for other programs
    if (p) insert(0, p, n);
  }

  bool streq(const char* s) const;      // equal but for case; for other programs
  bool operator<(const char* s) const;  // true for equal strings too: no ordering for std::sort
  // Index of the first s (c) at or after `from`, or -1; a NUL c finds the end.
  int32_t hasin(const char* s, int32_t from = 0, bool icase = false) const;
  int32_t hasin(char c, int32_t from = 0, bool icase = false) const;
  void noFrontSpace();
  void noTrailSpace();
  void toUpper();
  void toLower();
  void reverse();

 private:
  static std::string_view paidFor(std::string_view copied) {
    Purse::payForCopy(copied.size());
    return copied;
  }
};

// Splits a text at a separator string. One leading separator is skipped; a trailing one gives no last token.
class STRTOKEN {
 public:
  STRTOKEN(const char* text, const char* sep);
  void init();         // back to the first token
  const char* next();  // null at the end; valid until the next call
  int32_t count() const { return count_; }

 private:
  static constexpr size_t npos = STR::npos;
  STR text_, sep_, token_;
  size_t pos_ = 0;
  int32_t count_ = 0;
};
