// The shape encoder: turns a text into letters for the kinds of its words, so that one rule knows a campaign.
#pragma once

#include <cstdint>

#include "core/str.h"
#include "core/tblock.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"
#include "mime/maildate.h"
#include "ostrel_export.h"

enum ShapeFlags : uint32_t {
  sfEachCharacter = 1,  // a letter for each character of a word instead of one
  sfRandomWords = 2,    // tells random words, and the parts of words that mix digits and letters
  sfLinks = 4,          // w with "www", z without
  sfNoBlanks = 8,
  sfIpAddresses = 16,  // i
  sfEmails = 32,       // @
};

// Replaces `shape`. Punctuation stays, line feeds become e. `keep`: words written as they stand there,
// between commas, with stars at either end. `known`: texts written as their index; they begin at a letter or
// digit. `reference`: the message's time, by which time stamps and dates in words are known; 0 none. Links
// and e-mails are looked for at each word as far as the text has no blank: give a short text with those
// flags.
//
// A word's letter is t, b, f, g or j for a time near the reference, d for digits, h or x for hexadecimal
// digits in upper or lower case, l, u, c or a for letters in lower, upper, capitalised or mixed case, v, m or
// s for digits and letters in upper, lower or mixed case, r for a random word.
void AdnFromBlock(TBLOCK text, STR& shape, const char* keep, uint32_t flags, mailtime_t reference,
                  const TBLOCKVECT* known, const HSTUFF* dico);
void AdnFromSubBlock(STR& shape, TBLOCK word, uint32_t flags,
                     mailtime_t reference);  // appends; for other programs

bool IsRandomSignatureToken(TBLOCK word);
OSTREL_EXPORT int FollowingConsonnantCount(TBLOCK b);  // the longest run of consonants
// Mode 1: bytes that repeat the one before; other modes: 0. The last argument isn't used.
OSTREL_EXPORT int BlockCharStats(TBLOCK b, int mode, const char* = nullptr);
