// The older fingerprint of Office documents.
#pragma once

#include "core/str.h"
#include "core/strvect.h"
#include "core/tblock.h"
#include "dictionary/hstuff.h"

// Appends to `fingerprint` what a compound file, be it an Office document or another, is made of, and to
// `macros` the source of each. `section` has the texts that speak against a macro. Without `strict` a file
// that breaks off is read as far as it goes, and its summary left out.
void AdnFromBlockMSOF(TBLOCK file, const HSTUFF& dico, const SectionName& section, bool strict,
                      STR& fingerprint, STRVECT& macros);
