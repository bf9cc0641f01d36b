// The scan driver behind the exported functions.
#pragma once

#include "ostrel.h"

inline constexpr QXGLOBALSETUP defaultGlobalSetup = {8, 0};
inline constexpr QXUSERSETUP defaultUserSetup = {{20, -100, 200, 0}, 0};

// Scans as the record asks, in the given context and message object or, for null, without one and in one of
// its own. The status or an error. `mostWork`: as in Judge.
int QxScanMessageInternal(QXSCANPARAMS* record, RO_CONTEXT* context, TQXMSG* reused,
                          uint64_t mostWork = UINT64_MAX);
