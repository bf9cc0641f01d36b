// The lists of senders whose mail a mailbox always accepts, kept by the administrators of the mail host:
// FOLDER/domain/user/whitedomains and whiteaddresses, an entry a line.
#pragma once

#include "core/strvect.h"

extern const char* mailboxFolder;  // tests have one of their own

// The entries in small letters, sorted, each once; none when the file can't be read.
void readClientListFile(STRVECT& list, const char* domain, const char* local, const char* file);
