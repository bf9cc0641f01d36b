// Whether keyword lines fit the words that they are written of: texts are cut into words at many signs, so a
// keyword that has one of them never fits.
#pragma once

#include <string>

#include "dictionary/tqxdico.h"

// Whether a line fits whatever words there are.
bool fitsEveryText(const TQKFILE& image, const TQKLINE& line);
// Empty when a line of the dictionary is sound. Words of links are `plain`: cut at fewer signs.
std::string faultOfKeywords(TQXDICO& dictionary, const TQKLINE& line, bool plain);
