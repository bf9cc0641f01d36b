#include "regex/compile.h"

#include "core/ascii.h"
#include "regex/element.h"
#include "regex/finaliser.h"
#include "regex/optimiser.h"
#include "regex/parser.h"

namespace {

// A backslash and a digit in the text, also where brackets make it no back-reference. The first byte doesn't
// count: no group stands before it.
bool has_back_reference(std::string_view pattern) {
  for (size_t i = 0; i + 1 < pattern.size(); ++i) {
    if (pattern[i] != '\\') continue;
    if (i && isDigit(pattern[i + 1])) return true;
    ++i;
  }
  return false;
}

}  // namespace

void discard_pattern(zb_regex& re) {
  re.first = re.literal = nullptr;
  re.root.reset();
  re.group_count = 0;
  re.compiled = re.has_backref = re.anchored_start = re.anchored_end = re.has_before = false;
  re.before = {};
}

zb_reg_errcode_t compile_pattern(zb_regex& re, std::string_view pattern, int cflags) {
  discard_pattern(re);
  zb_reg_errcode_t err = ZB_REG_OK;
  re.has_backref = has_back_reference(pattern);
  const bool captures = re.has_backref || !(cflags & ZB_REG_NOSUBMATCH);
  re.root = parse_pattern({pattern, !(cflags & ZB_REG_ICASE), captures}, re.group_count, err);
  if (err == ZB_REG_OK) err = optimise_tree(*re.root);
  if (err != ZB_REG_OK) return err;
  finalise_pattern(re);
  re.compiled = true;
  return err;
}
