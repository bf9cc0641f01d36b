// What can be wrong with the entries of the configuration's lists.
#pragma once

#include "dictionary/hstuff.h"
#include "dictionary/qxconfig.h"

// Why an entry never fits what messages have (see clientlists.cpp), and what would fit. Empty when it can.
std::string faultOfEntry(ListKind kind, TBLOCK entry, const HSTUFF& dictionary);
