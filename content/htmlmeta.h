// META elements: what they tell of a page, and where it goes on by itself.
#pragma once

#include "content/htmlcontext.h"
#include "core/wblock.h"

void parseMeta(const THITEM& tag, WBLOCK source, THTMLCONTEXT& page);
