// Compiles patterns. Throws std::bad_alloc when memory runs out: a pattern that is missing then would look
// like one that matches nothing.
#pragma once

#include <string_view>

#include "regex/zb_regex.h"

zb_reg_errcode_t compile_pattern(zb_regex& re, std::string_view pattern, int cflags = 0);
void discard_pattern(zb_regex& re);
