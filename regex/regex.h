// REGEX: one pattern as the analysers use it, compiled once or taken from a pool. Matching changes nothing in
// it, so threads may share one.
#pragma once

#include <memory>
#include <vector>

#include "core/str.h"
#include "core/tblock.h"
#include "regex/regexpool.h"
#include "regex/zb_regex.h"

// The places of a match: pair 0 is the whole, pair i group i.
struct REGEXDETAILS {
  std::vector<zb_regmatch_t> pairs;

  // False when there is no pair i; (-1, -1) for a group that took no part.
  bool getDetail(uint32_t i, int32_t& start, int32_t& end) const;
  // The text of pair i, cut from the text that was matched; empty when it took no part.
  TBLOCK get(uint32_t i, TBLOCK text) const;
};

class REGEX {
 public:
  REGEX() = default;
  // The pattern's text must outlive the object, and so must the pool.
  explicit REGEX(TBLOCK pattern, const REGEXPOOL* pool = nullptr, bool noSubmatch = false) {
    set(pattern, pool, noSubmatch);
  }
  explicit REGEX(const char* pattern, const REGEXPOOL* pool = nullptr) : REGEX(toBlock(pattern), pool) {}
  REGEX(REGEX&&) = default;
  REGEX& operator=(REGEX&&) = default;

  // False when the pattern doesn't compile; getError tells why.
  bool set(TBLOCK pattern, const REGEXPOOL* pool, bool noSubmatch = false);
  // The same, but what the pool lacks is compiled into it, for all who need the pattern later.
  bool share(TBLOCK pattern, REGEXPOOL& pool, bool noSubmatch = false);
  void clear();
  TBLOCK pattern() const { return pattern_; }

  // 0 match, 1 no match, 2 no decision (no usable pattern, search abandoned).
  int match(TBLOCK text) const;
  // The number of pairs to read, 0 without a match.
  uint32_t matchWithDetails(TBLOCK text, REGEXDETAILS& details) const;

  // Of which every match holds at least one; see regex/needed.h.
  std::vector<std::string> neededLiterals() const;

  bool failed() const { return error_ != ZB_REG_OK; }
  // The engine's message and the pattern; always ends in NUL within `size` bytes.
  void getError(char* buf, uint32_t size) const;
  std::string getError() const;

 private:
  struct Free {
    void operator()(zb_regex* re) const { zb_regfree(re); }
  };
  zb_reg_errcode_t search(TBLOCK text, uint32_t count, zb_regmatch_t* pairs) const;

  TBLOCK pattern_;
  const zb_regex* pooled_ = nullptr;     // the pool's,
  std::unique_ptr<zb_regex, Free> own_;  // or this one; kept after an error for its message
  zb_reg_errcode_t error_ = ZB_REG_OK;
};

// 0, 1 or 2 as REGEX::match, but "." matches every text that isn't empty, line ends too. `re`, when given,
// must hold the pattern.
int BlockMatchRegex(TBLOCK text, TBLOCK pattern, const REGEXPOOL* pool, const REGEX* re = nullptr);
int BlockMatchRegex(TBLOCK text, const char* pattern, const REGEXPOOL* pool);

// `out` receives the text with every match replaced, and NUL bytes by 0xA7. Each search starts afresh behind
// the match before, so "^" matches there.
void ReplaceRegex(const REGEX& re, TBLOCK text, TBLOCK replacement, STR& out);
void ReplaceRegex(TBLOCK pattern, TBLOCK text, TBLOCK replacement, STR& out, const REGEXPOOL* pool);
