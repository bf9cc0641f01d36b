// Templates of subjects, sender names and file names: what differs between the copies of a mass mailing
// becomes macros, so that one rule fits them all.
#pragma once

#include "core/str.h"
#include "core/tblock.h"
#include "dictionary/hstuff.h"
#include "mime/mailbox.h"

// Replaces `out` by the template of a text: without case, accents and separators; parts of the addresses and
// names of the sender and the first three recipients, dates, numbers and random words as macros. Without
// `senderName` the sender's display name isn't looked for.
void WriteAlphaTemplate(TBLOCK text, const TMAILBOX& sender, bool senderName, const TMAILBOXVECT& recipients,
                        const HSTUFF& dico, STR& out);
