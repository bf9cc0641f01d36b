#pragma once

#include "core/str.h"
#include "core/tblock.h"

// Appends the verdict on an RTF document: a malformed start, the exploit that its objects look like, or that
// it is sound.
void AdnFromBlockRTF(TBLOCK document, STR& fingerprint);
