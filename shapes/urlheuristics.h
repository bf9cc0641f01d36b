// URLs with random hosts, and URLs that forward through a commented-out address.
#pragma once

#include "content/url.h"
#include "core/tblockvect.h"
#include "ostrel_export.h"

// Whether the labels in front of a web link's registered domain look machine-made. Those of `cdn`, the domain
// of a content delivery network, always do, so its hosts are left alone.
OSTREL_EXPORT bool CheckRandomUrl(const TBLOCKURL& url, TBLOCK cdn = {});
// How many URLs hide an address of another domain behind "/*http:" or "/*-http:".
OSTREL_EXPORT int CheckUrlForward(const TBLOCKVECT& urls);
