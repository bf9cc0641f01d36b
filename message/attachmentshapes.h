// Shapes and fingerprints of attachments, by the format of the file. Each replaces `out`, which stays empty
// when the format isn't known.
#pragma once

#include "core/str.h"
#include "core/strvect.h"
#include "dictionary/tqxdico.h"
#include "mime/blockpart.h"

// The fingerprint of a PDF document joins `signatures`; its links, addresses and texts the other lists.
void newAdnFromBlockPDF(BLOCKPART& part, STRVECT& urls, STRVECT& emails, STRVECT& signatures, STRVECT& texts,
                        TQXDICO& dico);
// `virusSection` lists what no macro should have.
void newAdnFromBlockMSOF(TBLOCK document, TQXDICO& dico, const SectionName& virusSection, TBLOCK fileName,
                         STR& out, STRVECT& urls, STRVECT& macros);
void AdnFromBlockZIP(BLOCKPART& part, TQXDICO& dico, uint32_t limit, STR& out, STRVECT& macros);
