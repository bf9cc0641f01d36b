// The shape encoder: turns a text into letters for the kinds of its words, so that one rule knows a campaign.
#pragma once

#include <cstdint>

#include "core/str.h"
#include "core/tblock.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"
#include "mime/maildate.h"

// Replaces `shape`. `keep`: words kept as they are, joined by commas.
void AdnFromBlock(TBLOCK text, STR& shape, const char* keep, uint32_t flags, mailtime_t reference,
                  const TBLOCKVECT* known, const HSTUFF* dico);
void AdnFromSubBlock(STR& shape, TBLOCK word, uint32_t flags, mailtime_t reference);
bool IsRandomSignatureToken(TBLOCK word);
int FollowingConsonnantCount(TBLOCK b);
int BlockCharStats(TBLOCK b, int mode);
