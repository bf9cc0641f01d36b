/*
 * Defines the version string; being const, it needs an extern declaration before it to be visible
 * outside.
 */
#include "ostrel.h"

const char* const ostrel_engine_version = "01.423.00";
