// The signatures of a PDF document over its analyser.
#pragma once

#include <string>
#include <vector>

#include "core/strvect.h"
#include "core/tblock.h"
#include "dictionary/hstuff.h"

// Appends to `signatures` a line of counters and metadata, and "PDF:" with the fingerprint of the document's
// structure; to the other lists its links, its valid addresses (`dico` knows the top-level domains) and, as
// one text, what its first pages show. Answers the documents inside it. Throws std::bad_alloc when memory
// runs out.
std::vector<std::string> newAdnFromBlockPDF(TBLOCK document, const HSTUFF& dico, STRVECT& uris,
                                            STRVECT& emails, STRVECT& signatures, STRVECT& texts);
