// Undoing content transfer encodings and encoded words.
#pragma once

#include "core/block.h"
#include "core/charset.h"
#include "core/tblock.h"

// Decodes src by the name of its transfer encoding into the buffer that out views (see BlockUnbase64); may
// work in place. True also for an empty name (out = src), false for one that isn't known.
bool DecodeEncoding(WBLOCK src, WBLOCK& out, TBLOCK encoding, bool raw);

// Undoes the transfer encoding over the source bytes, then converts the charset; without a charset object the
// decoded bytes go to out's buffer, which must hold src's length.
bool DecodeCharset(WBLOCK src, WBLOCK& out, TCharset* cs, TBLOCK encoding, bool raw);  // for other programs

// A header value with its encoded words decoded, in `out`; the value itself when it has none. cs keeps the
// charset of the last word.
TBLOCK DecodeInlineCharset(TBLOCK text, TCharset& cs, BLOCK& out);  // for other programs

// The same for texts that people read, such as the Subject: there "_" in a Q word stands for a blank.
TBLOCK DecodeHeaderText(TBLOCK text, TCharset& cs, BLOCK& out);

// The same for names of files, whose characters stay in their order.
TBLOCK DecodeFileName(TBLOCK text, TCharset& cs, BLOCK& out);

// The same for senders and recipients: a decoded name with commas or quotes in it stands in quotes, so that
// it parts no list and hides no address.
TBLOCK DecodeAddressText(TBLOCK text, TCharset& cs, BLOCK& out);
