// The attributes of a tag, and the microdata in them.
#pragma once

#include <string_view>

#include "content/htmllexer.h"
#include "core/str.h"
#include "core/tblock.h"

// The first attribute of that name, in small letters ('~' behind its first letter fits any byte); null when
// there is none.
const TagParam* SearchTagParams(const THITEM& tag, std::string_view name);
inline const TagParam* FindTagParam(const THITEM& tag, std::string_view name) {
  const bool mayHave = tag.paramMarks & THITEM::markOf(static_cast<uint8_t>(name.front()), name.size());
  return mayHave ? SearchTagParams(tag, name) : nullptr;
}

// Its value. False, value empty, when it is absent or empty.
inline bool GetTagParamValue(const THITEM& tag, std::string_view name, TBLOCK& value) {
  const TagParam* const param = FindTagParam(tag, name);
  value = param ? param->value.trimmed() : TBLOCK{};
  return !value.empty();
}
bool GetTagParamValue(TBLOCK tag, std::string_view name, TBLOCK& value);  // read from its text

struct TMICRODATA {
  STR itemType, itemProp, content;
};
TMICRODATA ReadMicroData(const THITEM& tag);
