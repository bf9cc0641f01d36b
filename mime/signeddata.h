// The message in signed data (CMS), the form of S/MIME in which text and signature are one file.
#pragma once

#include "core/block.h"
#include "core/tblock.h"

// The signed text; empty when there is none. It may have been written in pieces: then it views `joined`,
// which may hold `data`.
TBLOCK SignedText(TBLOCK data, BLOCK& joined);
