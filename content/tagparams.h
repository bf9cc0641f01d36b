// Attributes of a tag, microdata, and the decoding of URLs.
#pragma once

#include <string_view>

#include "content/htmllexer.h"
#include "core/byteset.h"
#include "core/str.h"
#include "core/tblock.h"

// The value of an attribute, searched anywhere in a tag's text ('~' in the name fits any byte). False, value
// empty, when it is absent or empty.
bool GetTagParamValue(TBLOCK text, std::string_view name, TBLOCK& value);
// The same for a tag that is asked for many attributes. When it was noted before, hardly any that is absent
// is looked for.
void NoteTagParams(THITEM& tag);
inline uint32_t letterBit(char c) {
  return 1u << (TBLOCK::LowerConvTable[static_cast<uint8_t>(c)] & 31);
}
inline bool GetTagParamValue(const THITEM& tag, std::string_view name, TBLOCK& value) {
  value = {};
  return tag.nameEnds & letterBit(name.back()) && GetTagParamValue(tag.text, name, value);
}
bool GetFirstTagParam(TBLOCK& cursor, TBLOCK& name, TBLOCK& value);
bool GetNextTagParam(TBLOCK& cursor, TBLOCK& name, TBLOCK& value, bool allowNoValue);
// The text up to the first byte of `stops`; the cursor moves behind that byte.
TBLOCK BlockCutAtChars(TBLOCK& cursor, const ByteSet& stops);

// Decodes a URL in place; raises `obfuscations` when it looks disguised.
TBLOCK DecodeUrl(TBLOCK url, int32_t& obfuscations, bool decodeReserved);

struct TMICRODATA {
  STR itemType, itemProp, content;
};
TMICRODATA ReadMicroData(const THITEM& tag);
