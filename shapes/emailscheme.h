// How an e-mail address relates to the name beside it: people and firms derive it from their name or from a
// role, mass mailers make it up.
#pragma once

#include "mime/mailbox.h"
#include "ostrel_export.h"

OSTREL_EXPORT bool CheckCommonEmail(const TMAILBOX& mailbox);  // begins with a role: webmaster, info ...
// Whether the address follows from the name; -1 when it repeats a filler between and behind its words.
OSTREL_EXPORT int CheckEmailScheme(const TMAILBOX& mailbox);

// 0 not forged; 1 a repeated filler; 2 random letters; 3 random letters that are the quoted name too; 4 a
// random surname; 5 random letters in name and address together.
OSTREL_EXPORT int CheckForgedMailBox(const TMAILBOX& mailbox);

// Tells addresses made of a capitalised name and two random letters: 'A' to 'P', by how the name is written,
// and 'a' to 'p' with "_" before the letters. 0 none, -1 for a role.
OSTREL_EXPORT int GetFallScheme(const TMAILBOX& mailbox);
