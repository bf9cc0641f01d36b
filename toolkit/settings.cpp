#include "toolkit/settings.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>

#include "core/ascii.h"
#include "core/numbers.h"

namespace {

bool store(bool& target, std::string_view value) {
  constexpr std::string_view words[] = {"false", "0", "off", "true", "1", "on"};
  for (size_t i = 0; i < std::size(words); ++i) {
    if (!equalsNoCase(value, words[i])) continue;
    target = i >= 3;
    return true;
  }
  return false;
}

bool apply(const Setting& setting, std::string_view value) {
  if (const auto* flag = std::get_if<bool*>(&setting.target)) return store(**flag, value);
  if (const auto* number = std::get_if<uint32_t*>(&setting.target)) {
    uint32_t parsed = **number;
    const bool valid = parseUint32(value, parsed);
    if (parsed < setting.least) return false;
    **number = parsed;
    return valid;
  }
  if (const auto* texts = std::get_if<std::vector<std::string>*>(&setting.target)) {
    **texts = splitAtCommas(value);
    return true;
  }
  return std::get<3>(setting.target)(value);
}

// A line: white space, key, white space, "=", white space, value.
bool readLine(std::span<const Setting> settings, std::string_view line) {
  const auto skipSpace = [&] {
    line.remove_prefix(std::find_if_not(line.begin(), line.end(), isSpace) - line.begin());
  };
  const auto word = [&](auto ends) {
    const auto length = std::find_if(line.begin(), line.end(), ends) - line.begin();
    const std::string_view found = line.substr(0, length);
    line.remove_prefix(length);
    return found;
  };
  skipSpace();
  const std::string_view key = word([](char c) { return isSpace(c) || c == '='; });
  skipSpace();
  if (key.empty() || !line.starts_with('=')) return false;
  line.remove_prefix(1);
  skipSpace();
  const std::string_view value = word(isSpace);
  const auto setting = std::find_if(settings.begin(), settings.end(),
                                    [&](const Setting& s) { return equalsNoCase(s.name, key); });
  return setting != settings.end() && apply(*setting, value);
}

}  // namespace

bool readSettings(std::span<const Setting> settings, const char* path) {
  const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path, "r"), std::fclose);
  if (!file) return false;
  char buffer[4096];  // longer lines are read as several
  while (std::fgets(buffer, sizeof buffer, file.get())) {
    const std::string_view line(buffer, std::strcspn(buffer, "\n"));
    if (!line.empty() && line.front() != '#' && !readLine(settings, line)) return false;
  }
  return true;
}

std::vector<std::string> splitAtCommas(std::string_view text) {
  std::vector<std::string> texts;
  while (!text.empty()) {
    const size_t length = std::min(text.find(','), text.size());
    if (length) texts.emplace_back(text.substr(0, length));
    text.remove_prefix(std::min(length + 1, text.size()));
  }
  return texts;
}
