// The newer fingerprint of Office documents, over their analyser.
#pragma once

#include "core/str.h"
#include "core/strvect.h"
#include "core/tblock.h"
#include "dictionary/hstuff.h"

// `fingerprint` receives what an Office document, old or new, is made of; the lists are given what it fetches
// from outside and the sources of its macros. `section` has the texts that speak against a macro. Other files
// are told only when they are named like such a document.
void newAdnFromBlockMSOF(TBLOCK document, bool isNamedSo, const HSTUFF& dico, const SectionName& section,
                         STR& fingerprint, STRVECT& uris, STRVECT& macros);
