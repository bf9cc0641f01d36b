// Words of a text: what each is, and lists of them.
#pragma once

#include "core/str.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"

enum WordKind : int { wkNone, wkWord, wkMail, wkUrl, wkFile, wkNumber, wkData };

inline constexpr uint32_t wordLimit = 4096;  // entries of a word list

// Recognisers: each reads one word at the start of text and moves text behind it, or answers false.
bool CheckWordData(TBLOCK& text, TBLOCK& word);
bool CheckWordMail(TBLOCK& text, TBLOCK& word, const HSTUFF* dico);
bool CheckWordNumber(TBLOCK& text, TBLOCK& word);
bool CheckWordUrl(TBLOCK& text, TBLOCK& word);
bool CheckWordFile(TBLOCK& text, TBLOCK& word);
// The next word of any kind.
WordKind CheckWordKind(TBLOCK& text, TBLOCK& word, const HSTUFF* dico);

void ParseMergedWords(TBLOCKVECT& words, uint32_t minLower);
void ParseBlockWords(TBLOCK& text, TBLOCKVECT& words, TBLOCKVECT* mails, const TBLOCKVECT* exclude,
                     const HSTUFF* dico);
// Writes the lines' bytes.
void ParseLinesWords(TBLOCKVECT& lines, TBLOCKVECT& words, STR& shape, TBLOCKVECT* mails,
                     const TBLOCKVECT* exclude, const REGEXPOOL* pool, const HSTUFF* dico);
