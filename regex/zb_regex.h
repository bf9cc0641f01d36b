// The regular-expression engine: compile a pattern once, search any number of texts with it.
//
// A compiled expression is only read while searching, so any number of threads may search with one
// expression at once. Compiling and freeing need it for themselves alone.
#pragma once

#include <cstdint>
#include <memory>

#include "core/byteset.h"
#include "ostrel_export.h"

enum zb_reg_errcode_t : int32_t {
  ZB_REG_OK = 0,  // compiled; matched
  ZB_REG_NOMATCH = 1,
  ZB_REG_ABANDONED = 2,  // the search used up its limits: neither a match nor its absence is known
  ZB_REG_MEMORY = 3,     // out of memory; for zb_regerror also: the buffer is full
  ZB_REG_REPEAT = 4,
  ZB_REG_INTERVAL = 5,
  ZB_REG_ESCAPE = 6,
  ZB_REG_BACKREF = 7,
  ZB_REG_MISSING_BRACE = 8,  // has a message but is never answered
  ZB_REG_PAREN = 9,
  ZB_REG_BRACKET = 10,
  ZB_REG_BRACE = 11,
  ZB_REG_UNSPECIFIED = 12,
  ZB_REG_CLOSING_PAREN = 13,  // also an empty group or pattern
  ZB_REG_CHARACTER = 14,
};

// Compile flags.
inline constexpr int ZB_REG_ICASE = 1;  // the pattern starts in case-insensitive mode
inline constexpr int ZB_REG_NOSUBMATCH =
    2;  // parentheses only group, unless the pattern has a back-reference

// A place in the searched text, `end` exclusive; (-1, -1) for a group that took no part.
struct zb_regmatch_t {
  int32_t start;
  int32_t end;
};

struct zb_regex_element;

// A compiled expression. Callers may read `group_count`; the rest belongs to the engine.
struct zb_regex {
  zb_regex();
  ~zb_regex();
  zb_regex(const zb_regex&) = delete;
  zb_regex& operator=(const zb_regex&) = delete;

  uint32_t group_count = 0;  // pairs that a match fills, the whole match included
  bool compiled = false;
  bool has_backref = false;
  bool anchored_start = false;
  bool anchored_end = false;
  uint32_t pivot_index = 0;                // the child of the root that a search looks for first
  bool has_before = false;                 // something stands before it,
  ByteSet before;                          // ending with one of these bytes
  std::unique_ptr<zb_regex_element> root;  // after a failed compilation what was read of the pattern
};

extern "C" OSTREL_EXPORT zb_regex* zb_regalloc();

// Discards any earlier compilation. After a failure `re` only serves zb_regerror.
extern "C" OSTREL_EXPORT zb_reg_errcode_t zb_regcomp(zb_regex* re, const char* pattern, int cflags);
extern "C" OSTREL_EXPORT zb_reg_errcode_t zb_regcomp_len(zb_regex* re, const char* pattern, int cflags,
                                                         uint32_t len);

// Answers ZB_REG_OK, ZB_REG_NOMATCH, ZB_REG_ABANDONED or ZB_REG_MEMORY. Only a match writes to `pmatch`: the
// first min(nmatch, group_count) pairs. `eflags` is ignored.
extern "C" OSTREL_EXPORT zb_reg_errcode_t zb_regexec(const zb_regex* re, const char* text, uint32_t nmatch,
                                                     zb_regmatch_t* pmatch, int eflags);
extern "C" OSTREL_EXPORT zb_reg_errcode_t zb_regexec_len(const zb_regex* re, const char* text,
                                                         uint32_t nmatch, zb_regmatch_t* pmatch, int eflags,
                                                         uint32_t len);

// Writes the message of `errcode` and, when `re` is not null, the pattern as the engine reads it.
// `buf` holds `size` + 1 bytes.
extern "C" OSTREL_EXPORT zb_reg_errcode_t zb_regerror(zb_reg_errcode_t errcode, const zb_regex* re, char* buf,
                                                      uint32_t size);

extern "C" OSTREL_EXPORT void zb_regfree(zb_regex* re);  // null is fine
