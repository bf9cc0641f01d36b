// Tell the outside what the dictionary asks for: each rule of a section that holds gives its name and the
// values that it matched.
#pragma once

#include "core/kvdata.h"
#include "message/tqxmsg.h"

// Appends "; name=value,value" for each.
void writeRegexFieldsInline(const TQXMSG& message, const SectionName& section, STR& text);
void writeRegexFields(const TQXMSG& message, const SectionName& section, KVData& writer);
// Appends "name=value" lines to the text that `out` views, in a buffer of `size` bytes; a NUL follows.
void writeRegexFields(const TQXMSG& message, const SectionName& section, WBLOCK& out, uint32_t size);
