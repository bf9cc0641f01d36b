// The engine's version, as hosts read it.
#pragma once

#include "ostrel_export.h"

extern "C" OSTREL_EXPORT const char* const ostrel_engine_version;
