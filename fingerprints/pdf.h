#pragma once

#include "core/str.h"
#include "core/strvect.h"
#include "core/tblock.h"
#include "regex/regexpool.h"

// `fingerprint` receives the version of a PDF document and the names in each of its objects, as they stand in
// the plain bytes, or what speaks against the document.
void AdnFromBlockPDF(TBLOCK document, const REGEXPOOL* pool, STR& fingerprint);
// Appends the targets of its links.
void listPdfUris(TBLOCK document, STRVECT& uris);
