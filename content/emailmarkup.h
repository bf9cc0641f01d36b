// The structured data of a page, JSON-LD or microdata.
#pragma once

#include <vector>

#include "content/htmllexer.h"
#include "core/str.h"

// The public vocabulary of structured data in mail.
inline constexpr char kMarkupVocabulary[] = "http://schema.org/";

// What begins at one of these items, a script or an element with an item type, as one JSON text.
STR parseEmailMarkup(const std::vector<THITEM>& items, const THITEM& start);
