/* The regular-expression engine, usable from C and C++: compile a pattern once, search any number of texts
 * with it. Patterns are those of the dictionary's rules. A search takes bounded time, whatever is searched.
 *
 *   zb_regex* name = zb_regalloc();
 *   zb_regmatch_t found[2];
 *   if (zb_regcomp(name, "name=(\\w+)", ZB_REG_ICASE) == ZB_REG_OK &&
 *       zb_regexec(name, text, 2, found, 0) == ZB_REG_OK)
 *     printf("%.*s\n", (int)(found[1].end - found[1].start), text + found[1].start);
 *   zb_regfree(name);
 *
 * A compiled expression is only read while searching, so any number of threads may search with one at once.
 * Compiling and freeing need it for themselves alone. */
#ifndef OSTREL_REGEX_H
#define OSTREL_REGEX_H

#include <stdint.h>

#include "ostrel_export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef enum zb_reg_errcode_t {
  ZB_REG_OK = 0, /* compiled; matched */
  ZB_REG_NOMATCH = 1,
  ZB_REG_ABANDONED = 2, /* the search used up its limits: neither a match nor its absence is known */
  ZB_REG_MEMORY = 3,    /* out of memory; for zb_regerror also: the buffer is full */
  ZB_REG_REPEAT = 4,
  ZB_REG_INTERVAL = 5,
  ZB_REG_ESCAPE = 6,
  ZB_REG_BACKREF = 7,
  ZB_REG_MISSING_BRACE = 8, /* has a message but is never answered */
  ZB_REG_PAREN = 9,
  ZB_REG_BRACKET = 10,
  ZB_REG_BRACE = 11,
  ZB_REG_UNSPECIFIED = 12,
  ZB_REG_CLOSING_PAREN = 13, /* also an empty group or pattern */
  ZB_REG_CHARACTER = 14
} zb_reg_errcode_t;

/* Compile flags. */
enum {
  ZB_REG_ICASE = 1,     /* the pattern starts in case-insensitive mode */
  ZB_REG_NOSUBMATCH = 2 /* parentheses only group, unless the pattern has a back-reference */
};

/* A place in the searched text, `end` exclusive; (-1, -1) for a group that took no part. */
typedef struct zb_regmatch_t {
  int32_t start;
  int32_t end;
} zb_regmatch_t;

typedef struct zb_regex zb_regex; /* a compiled expression */

OSTREL_EXPORT zb_regex* zb_regalloc(void); /* null without memory */

/* Discards any earlier compilation. After a failure `re` only serves zb_regerror. */
OSTREL_EXPORT zb_reg_errcode_t zb_regcomp(zb_regex* re, const char* pattern, int cflags);
OSTREL_EXPORT zb_reg_errcode_t zb_regcomp_len(zb_regex* re, const char* pattern, int cflags, uint32_t len);

/* Answers ZB_REG_OK, ZB_REG_NOMATCH, ZB_REG_ABANDONED or ZB_REG_MEMORY. Only a match writes to `pmatch`: as
 * many of the first `nmatch` pairs as the pattern has, the whole match and its groups. `eflags` is ignored. */
OSTREL_EXPORT zb_reg_errcode_t zb_regexec(const zb_regex* re, const char* text, uint32_t nmatch,
                                          zb_regmatch_t* pmatch, int eflags);
OSTREL_EXPORT zb_reg_errcode_t zb_regexec_len(const zb_regex* re, const char* text, uint32_t nmatch,
                                              zb_regmatch_t* pmatch, int eflags, uint32_t len);

/* Writes the message of `errcode` and, when `re` is not null, the pattern as the engine reads it.
 * `buf` holds `size` + 1 bytes. */
OSTREL_EXPORT zb_reg_errcode_t zb_regerror(zb_reg_errcode_t errcode, const zb_regex* re, char* buf,
                                           uint32_t size);

OSTREL_EXPORT void zb_regfree(zb_regex* re); /* null is fine */

#ifdef __cplusplus
}
#endif
#endif
