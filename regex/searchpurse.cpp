/*
 * Defines the slot for each thread's open purse, null until one opens.
 */
#include "regex/searchpurse.h"

constinit thread_local SearchPurse* SearchPurse::open_ = nullptr;
