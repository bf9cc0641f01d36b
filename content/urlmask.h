// Hiding personal data in URLs before they leave the host.
#pragma once

#include "core/str.h"
#include "core/tblock.h"

// A copy whose letters and digits behind the host are replaced by random ones of their kind, always the same
// for the same URL. `mask` is the URL's shape: its letters tell which characters of the path to replace. User
// name and password are replaced whatever it says. True when there was something to replace.
bool AnonymizeUrl(TBLOCK url, TBLOCK mask, STR& out);
// A copy with mail addresses, user name and password replaced by placeholders. True when there were any.
bool HideUrlPII(TBLOCK url, STR& out);
