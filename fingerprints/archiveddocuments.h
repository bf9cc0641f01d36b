// Office documents in ZIP archives, which their readers open there.
#pragma once

#include "core/str.h"
#include "core/strvect.h"
#include "core/tblock.h"
#include "dictionary/hstuff.h"
#include "toolkit/budget.h"

// Appends the shape of each document in an archive, or in archives inside it, as if it were attached itself;
// the links and macros found join the lists. An archive that is a document itself has none.
void describeArchivedDocuments(TBLOCK archive, const HSTUFF& dico, AttachmentBudget& budget, STRVECT& shapes,
                               STRVECT& uris, STRVECT& macros);
