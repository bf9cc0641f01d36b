#pragma once

#include <cstdint>

#include "core/str.h"
#include "core/strvect.h"
#include "core/tblock.h"
#include "dictionary/hstuff.h"

// `fingerprint` receives what a ZIP archive holds, with the archives and documents inside; `macros` the
// sources of their macros. Members of more than `limit` bytes stay packed.
void AdnFromBlockZIP(TBLOCK archive, const HSTUFF& dico, uint64_t limit, STR& fingerprint, STRVECT& macros);
