// URLs with random hosts, and URLs that forward through a commented-out address.
#pragma once

#include "content/url.h"
#include "core/tblockvect.h"

bool CheckRandomUrl(const TBLOCKURL& url);
int CheckUrlForward(const TBLOCKVECT& urls);
