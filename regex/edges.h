// The bytes at the edges of what an element matches.
#pragma once

#include "core/byteset.h"
#include "regex/element.h"

// Those that an occurrence can begin with when it isn't empty; `starts` of its children is known.
ByteSet starts_of(const zb_regex_element& element);

// Those that it can end with when it isn't empty; `starts` is known.
ByteSet ends_of(const zb_regex_element& element);

// Those that a character takes as they are and that can't begin what follows it; `starts` and `follows` are
// known.
ByteSet passed_by(const zb_regex_element& element);
