// How an e-mail address relates to the name beside it.
#pragma once

#include "mime/mailbox.h"

bool CheckCommonEmail(const TMAILBOX& mailbox);   // of a role: webmaster, postmaster ...
int CheckEmailScheme(const TMAILBOX& mailbox);    // 1 follows from the name, -1 with a hidden filler, 0 no
int CheckForgedMailBox(const TMAILBOX& mailbox);  // code of the forgery, 0 none
int GetFallScheme(const TMAILBOX& mailbox);
