// What in the lines of the section "LiveList" can't work.
#pragma once

#include <string>

#include "core/tblock.h"

// Empty when there is nothing to tell.
std::string faultOfLiveList(TBLOCK line);
