// What rules ask of fields that can't have it.
#pragma once

#include <string>

#include "core/tblock.h"
#include "dictionary/tqexpr.h"

// Why no value of a field fits a pattern, such as ".exe" for "AttExt". Empty when one may.
std::string faultOfValue(int field, TBLOCK pattern);
// What in the way a field is named or changed keeps a pattern from fitting.
std::string faultOfVariable(const TQEXPR& criterion);
// Whether a field tells of the body, which rules for the header don't know yet.
bool isOfBody(int field);
// Why no value fits a line of a hashed section of the engine, such as "http://b.example" in "BlackHost".
std::string faultOfKey(std::string_view section, TBLOCK key);
