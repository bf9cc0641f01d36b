// Bracket classes: how they are read, and what they match.
#pragma once

#include "regex/element.h"
#include "regex/pattern_reader.h"
#include "regex/zb_regex.h"

// The class whose opening bracket was read; on an error what was read of it.
ElementPtr read_bracket(PatternReader& in, bool case_sensitive, zb_reg_errcode_t& err);

// Whether the class matches a character, which is folded first in a folded class.
bool bracket_matches(const zb_regex_element& bracket, uint32_t c);
