// Attributes of a tag, microdata, and the decoding of URLs.
#pragma once

#include <string_view>

#include "content/htmllexer.h"
#include "core/str.h"
#include "core/tblock.h"

// The value of the first attribute of that name ('~' in it fits any byte). False, value empty, when it is
// absent or empty.
bool GetTagParamValue(const THITEM& tag, std::string_view name, TBLOCK& value);
bool GetTagParamValue(TBLOCK tag, std::string_view name, TBLOCK& value);  // read from its text

// Decodes a URL in place; raises `obfuscations` when it looks disguised.
WBLOCK DecodeUrl(WBLOCK url, int32_t& obfuscations, bool decodeReserved);

struct TMICRODATA {
  STR itemType, itemProp, content;
};
TMICRODATA ReadMicroData(const THITEM& tag);
