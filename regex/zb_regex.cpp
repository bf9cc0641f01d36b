#include "regex/zb_regex.h"

#include <cstring>
#include <new>
#include <string_view>

#include "regex/element.h"
#include "regex/finaliser.h"
#include "regex/optimiser.h"
#include "regex/parser.h"
#include "regex/search.h"
#include "regex/write_back.h"

namespace {

// A backslash and a digit in the text, also where brackets make it no back-reference. The first byte doesn't
// count: no group stands before it.
bool has_back_reference(std::string_view pattern) {
  for (size_t i = 0; i + 1 < pattern.size(); ++i) {
    if (pattern[i] != '\\') continue;
    if (i && pattern[i + 1] >= '0' && pattern[i + 1] <= '9') return true;
    ++i;
  }
  return false;
}

void compile(zb_regex& re, std::string_view pattern, int cflags, zb_reg_errcode_t& err) {
  re.has_backref = has_back_reference(pattern);
  const bool captures = re.has_backref || !(cflags & ZB_REG_NOSUBMATCH);
  re.root = parse_pattern({pattern, !(cflags & ZB_REG_ICASE), captures}, re.group_count, err);
  if (err == ZB_REG_OK) err = optimise_tree(*re.root);
  if (err != ZB_REG_OK) return;
  finalise_pattern(re);
  re.compiled = true;
}

void clean(zb_regex& re) {
  re.root.reset();
  re.group_count = 0;
  re.compiled = re.has_backref = re.anchored_start = re.anchored_end = re.has_before = false;
  re.before = {};
}

}  // namespace

zb_regex::zb_regex() = default;
zb_regex::~zb_regex() = default;

zb_regex* zb_regalloc() {
  return new (std::nothrow) zb_regex;
}

zb_reg_errcode_t zb_regcomp(zb_regex* re, const char* pattern, int cflags) {
  return zb_regcomp_len(re, pattern, cflags, static_cast<uint32_t>(std::strlen(pattern)));
}

zb_reg_errcode_t zb_regcomp_len(zb_regex* re, const char* pattern, int cflags, uint32_t len) {
  clean(*re);
  zb_reg_errcode_t err = ZB_REG_OK;
  try {
    compile(*re, {pattern, len}, cflags, err);
  } catch (const std::bad_alloc&) {
    clean(*re);
    err = ZB_REG_MEMORY;
  }
  return err;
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
  delete re;
}
