/*
 * Turns the engine into plain functions that report by error code. An expression comes from
 * zb_regalloc, is compiled, searched with and asked for messages, and ends in zb_regfree. The
 * forms without a length measure their text with strlen, so a NUL byte cuts it; the _len forms
 * take such bytes as part of it.
 */
#include "regex/zb_regex.h"

#include <cstring>
#include <new>
#include <string_view>

#include "regex/compile.h"
#include "regex/element.h"
#include "regex/search.h"
#include "regex/write_back.h"

zb_regex::zb_regex() = default;
zb_regex::~zb_regex() = default;

zb_regex* zb_regalloc() {
  // Null when memory is short, instead of an exception.
  return new (std::nothrow) zb_regex;
}

zb_reg_errcode_t zb_regcomp(zb_regex* re, const char* pattern, int cflags) {
  return zb_regcomp_len(re, pattern, cflags, static_cast<uint32_t>(std::strlen(pattern)));
}

zb_reg_errcode_t zb_regcomp_len(zb_regex* re, const char* pattern, int cflags, uint32_t len) {
  // Running out of memory becomes ZB_REG_MEMORY; another exception would pass to the caller.
  try {
    return compile_pattern(*re, {pattern, len}, cflags);
  } catch (const std::bad_alloc&) {
    discard_pattern(*re);
    return ZB_REG_MEMORY;
  }
}

zb_reg_errcode_t zb_regexec(const zb_regex* re, const char* text, uint32_t nmatch, zb_regmatch_t* pmatch,
                            int eflags) {
  return zb_regexec_len(re, text, nmatch, pmatch, eflags, static_cast<uint32_t>(std::strlen(text)));
}

zb_reg_errcode_t zb_regexec_len(const zb_regex* re, const char* text, uint32_t nmatch, zb_regmatch_t* pmatch,
                                int /*eflags*/, uint32_t len) {
  try {
    return search_text(*re, reinterpret_cast<const uint8_t*>(text), len, nmatch, pmatch);
  } catch (const std::bad_alloc&) {
    return ZB_REG_MEMORY;
  }
}

zb_reg_errcode_t zb_regerror(zb_reg_errcode_t errcode, const zb_regex* re, char* buf, uint32_t size) {
  return write_message(errcode, re, buf, size);
}

void zb_regfree(zb_regex* re) {
  // Null is fine: delete ignores it.
  delete re;
}
