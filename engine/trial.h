// For tools that try what an operator has written.
#pragma once

#include <string>

#include "ostrel.h"

// The context of a host that has this directory in place of /etc/ostrel and finds nothing in its working
// directory. Null without memory.
OSTREL_EXPORT RO_CONTEXT* createTrialContext(const char* directory);

// The groups of words that nearly fired for the message scanned last, a line each and one for each word.
OSTREL_EXPORT std::string nearGroups(const TQXMSG* message);
