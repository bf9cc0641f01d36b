// Looks for the signatures of known viruses in a parsed message. Hosts call it with a section of their own;
// no scan does.
#pragma once

#include "dictionary/tqxdico.h"
#include "mime/blockmsg.h"
#include "ostrel_export.h"

// The first line "name=signature", counted from 1, whose signature is found in a part, or in a message
// within; 0 without one.
OSTREL_EXPORT uint32_t VirusScanMsg(TQXDICO* dico, const TQKSECTION* section, const BLOCKMSG* msg);
// The name that line `index` gives; empty when there is no such line.
OSTREL_EXPORT TBLOCK GetVirusName(TQXDICO* dico, const TQKSECTION* section, uint32_t index);
