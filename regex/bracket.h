// The members of bracket classes.
#pragma once

#include "regex/element.h"

// While a class is negated (positive false) adding takes the value out of the stored set, so that it becomes
// a member either way.
void add_member(zb_regex_element& bracket, uint32_t c);
void add_range(zb_regex_element& bracket, zb_regex_range range);

// Whether the class matches a character, which is folded first in a folded class.
bool bracket_matches(const zb_regex_element& bracket, uint32_t c);
