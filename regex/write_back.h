// Error messages and compiled patterns as text.
#pragma once

#include "regex/zb_regex.h"

// The message and, with an expression, its pattern as the engine reads it; NUL at most at buf[size]. MEMORY
// when it is cut.
zb_reg_errcode_t write_message(zb_reg_errcode_t errcode, const zb_regex* re, char* buf, uint32_t size);
