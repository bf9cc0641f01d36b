// For tools that try what an operator has written.
#pragma once

#include <string>
#include <vector>

#include "ostrel.h"

// The context of a host that has this directory in place of /etc/ostrel and finds nothing in its working
// directory. Null without memory.
OSTREL_EXPORT RO_CONTEXT* createTrialContext(const char* directory);

// Of the message scanned last, if its fields were asked for: the groups of words that nearly fired, and what
// was found before others did, a line each and one for each thing found.
OSTREL_EXPORT std::string groupNotes(const TQXMSG* message);

// What a group of words finds in the message scanned last, whose bytes must still be there: for each block of
// its text a line for each thing, like those of the field "WordGroup". With `opening` its text ends after so
// many words.
OSTREL_EXPORT std::vector<std::string> groupFindings(const TQXMSG* message, const std::string& group,
                                                     uint32_t opening = 0);
