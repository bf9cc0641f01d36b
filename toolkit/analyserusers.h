// Counts the hosts that use an analyser, from the call that begins such a use to the one that ends it.
#pragma once

#include <mutex>
#include <new>

#include "toolkit/log.h"
#include "toolkit/pattern.h"

class AnalyserUsers {
 public:
  // False when the patterns aren't ready. The first user starts the log, if there is a stream.
  bool enter(const PatternTable& (*patterns)(), std::FILE* log, uint32_t level) try {
    const std::lock_guard lock(mutex_);
    if (!count_) {
      if (!patterns().ready()) return false;
      if (log) startLog(log, static_cast<LogLevel>(level));
    }
    ++count_;
    return true;
  } catch (const std::bad_alloc&) {
    return false;
  }
  // The last user stops the log and resets the settings.
  void leave(void (*resetSettings)()) {
    const std::lock_guard lock(mutex_);
    if (!count_ || --count_) return;
    resetSettings();
    stopLog();
  }

 private:
  std::mutex mutex_;
  uint32_t count_ = 0;
};
