// The log of the analysers: off unless whoever starts them gives it a stream.
#pragma once

#include <cstdint>
#include <cstdio>
#include <span>
#include <string>
#include <string_view>

#include "toolkit/dump.h"

enum class LogLevel : uint32_t { debug, info, error, fatal };

// Messages below `least` aren't written. A second start replaces the first.
void startLog(std::FILE* stream, LogLevel least);
void stopLog();

struct LogOrigin {
  const char* name;
  int line;
};

// A line with the first 4095 characters of the message,
void logMessage(LogOrigin origin, LogLevel level, std::string_view message);
// and with the names of flags of which all bits are set, or with texts.
void logMessage(LogOrigin origin, LogLevel level, std::string_view message, uint64_t flags,
                std::span<const FlagName> names);
void logMessage(LogOrigin origin, LogLevel level, std::string_view message,
                std::span<const std::string> texts);
