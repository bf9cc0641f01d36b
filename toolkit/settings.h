// Settings that a text file of lines "key = value" can change.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <new>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "core/lasting.h"

struct Setting {
  std::string_view name;  // matched without regard to case
  // What holds the value, or a function that takes it and tells whether it will do.
  std::variant<bool*, uint32_t*, std::vector<std::string>*, std::function<bool(std::string_view)>> target;
  uint32_t least = 0;  // of a number; smaller ones are refused
};

// False when the file can't be opened, and at the first line that isn't accepted; earlier ones hold then.
// Lines that are empty or begin with "#" are skipped; a value ends at white space.
bool readSettings(std::span<const Setting> settings, const char* path);

// The settings of an analyser, for all threads. Each analysis keeps those that it began with.
template <class Config>
class SettingsInForce {
 public:
  std::shared_ptr<const Config> get() {
    const std::lock_guard lock(mutex_);
    if (!config_.value) config_.value = std::make_shared<Config>();
    return config_.value;
  }
  // Puts in force what `read` makes of them, also when it refuses part of the file. Answers what it does.
  bool change(bool (*read)(Config&, const char* path), const char* path) try {
    auto config = std::make_shared<Config>(*get());
    const bool accepted = read(*config, path);
    const std::lock_guard lock(mutex_);
    config_.value = std::move(config);
    return accepted;
  } catch (const std::bad_alloc&) {
    return false;
  }
  // Returns to the defaults.
  void reset() {
    const std::lock_guard lock(mutex_);
    config_.value.reset();
  }

 private:
  std::mutex mutex_;
  // Null: the defaults, which nobody has asked for yet.
  Undestroyed<std::shared_ptr<const Config>> config_;
};

// A value that is a list: the texts between its commas, blanks included. Empty ones don't count.
std::vector<std::string> splitAtCommas(std::string_view text);
