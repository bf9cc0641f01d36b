// Hiding personal data in URLs before they leave the host.
#pragma once

#include "core/str.h"
#include "core/tblock.h"

// A copy whose characters are replaced by random ones of their class, as the mask tells. True when any was.
bool AnonymizeUrl(TBLOCK url, TBLOCK mask, STR& out);
// A copy with addresses (and user names and passwords) replaced by placeholders. True when any was.
bool HideUrlPII(TBLOCK url, STR& out);
