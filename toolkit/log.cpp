/*
 * Writes messages as single lines to a stream that startLog sets and stopLog takes away. The three
 * forms of logMessage differ only in the tail they build; `write` then drops or prints the line.
 */
#include "toolkit/log.h"

#include <atomic>

namespace {

// Null while the log is off. The stream stays the caller's: stopLog doesn't close it.
std::atomic<std::FILE*> openLog{nullptr};
std::atomic<LogLevel> leastLevel{};

void write(LogOrigin origin, LogLevel level, std::string_view message, const std::string& more) {
  constexpr const char* names[] = {"DEBUG", "INFO", "ERROR", "FATAL"};
  // Read once, so that a stopLog in between can't make it null after the test.
  std::FILE* stream = openLog;
  if (!stream || level < leastLevel) return;
  // Only the message is cut, not the flags or texts behind it.
  message = message.substr(0, 4095);
  std::fprintf(stream, "%-5s:%15s:%-4d: %.*s%s\n", names[static_cast<size_t>(level)], origin.name,
               origin.line, static_cast<int>(message.size()), message.data(), more.c_str());
}

}  // namespace

void startLog(std::FILE* stream, LogLevel least) {
  // Set before the stream, so that whoever sees the new stream also sees its level.
  leastLevel = least;
  openLog = stream;
}

void stopLog() {
  openLog = nullptr;
}

void logMessage(LogOrigin origin, LogLevel level, std::string_view message) {
  write(origin, level, message, "");
}

void logMessage(LogOrigin origin, LogLevel level, std::string_view message, uint64_t flags,
                std::span<const FlagName> names) {
  std::string more;
  for (const FlagName& flag : names) {
    if ((flags & flag.mask) == flag.mask) more += (more.empty() ? ": " : ", ") + std::string(flag.name);
  }
  // Without a flag to name, the line still ends in ": ".
  write(origin, level, message, more.empty() ? ": " : more);
}

void logMessage(LogOrigin origin, LogLevel level, std::string_view message,
                std::span<const std::string> texts) {
  std::string more = ": ";
  for (const std::string& text : texts) more += text + " ";
  write(origin, level, message, more);
}
