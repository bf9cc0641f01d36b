// The newer fingerprint of Office documents, over their analyser.
#pragma once

#include <functional>
#include <string_view>

#include "core/str.h"
#include "core/strvect.h"
#include "core/tblock.h"
#include "dictionary/hstuff.h"

using OnInnerFile = std::function<void(std::string_view file, TBLOCK name)>;

// `fingerprint` receives what an Office document, old or new, is made of; the lists are given what it fetches
// from outside and the sources of its macros. `section` has the texts that speak against a macro. Other files
// are told only when they are named like such a document. `onInner` is handed those within that are none.
void newAdnFromBlockMSOF(TBLOCK document, bool isNamedSo, const HSTUFF& dico, const SectionName& section,
                         STR& fingerprint, STRVECT& uris, STRVECT& macros, const OnInnerFile& onInner = {});
