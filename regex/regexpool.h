// REGEXPOOL: compiled patterns by their text, shared by the scans of a context, and the built-in patterns.
//
// The pool is filled while a context is built and only read afterwards: scans take it as const and compile
// privately what it lacks, so that no scan ever writes what another reads.
#pragma once

#include <memory>

#include "core/tblock.h"
#include "ostrel_export.h"
#include "regex/zb_regex.h"

class REGEXPOOL {
 public:
  REGEXPOOL();
  ~REGEXPOOL();

  // Compiles a pattern into the pool unless it is there. A pattern that doesn't compile isn't kept.
  void addCompiledRegex(TBLOCK pattern, zb_reg_errcode_t& err, bool noSubmatch = false);
  void addAllHardCodedRegexes();
  // The compiled pattern, or null. With noSubmatch one compiled with groups serves as well.
  const zb_regex* find(TBLOCK pattern, bool noSubmatch = false) const;
  uint32_t count() const;

  // The built-in patterns; pass them by these names.
#define HARD_CODED_REGEX(name, pattern) static OSTREL_CONSTANT char name[] = pattern;
#include "regex/hardcoded_regexes.inc"
#undef HARD_CODED_REGEX

 private:
  struct Table;
  std::unique_ptr<Table> table_;
};
