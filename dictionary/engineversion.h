// The engine's version, as hosts read it.
#pragma once

extern "C" __attribute__((visibility("default"))) const char* const ostrel_engine_version;
