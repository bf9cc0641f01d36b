// The quoted-printable decoder behind DecodeQuotedPrintable and DecodeEncoding.
#pragma once

#include "core/tblock.h"

// Decodes src to `out`, which may be src's own start: the output never overtakes the input. Whatever isn't an
// escape or a soft line break stays as it is; dropNul leaves out NUL bytes that stand in src unescaped.
// Returns the end of the output.
uint8_t* decodeQuotedPrintable(TBLOCK src, uint8_t* out, bool dropNul);
