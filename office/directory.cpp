#include "office/directory.h"

#include <algorithm>
#include <cstdio>

#include "toolkit/ascii.h"
#include "toolkit/reader.h"

namespace {

char16_t lower(char16_t c) {
  return c < 0x80 ? static_cast<char16_t>(toLower(static_cast<char>(c))) : c;
}

compound_dir_entry_s* findIn(const std::vector<compound_dir_entry_s*>& entries, std::string_view text,
                             EntryType wanted) {
  const auto found = std::find_if(entries.begin(), entries.end(), [&](const compound_dir_entry_s* entry) {
    return entry->type == wanted && entry->isNamed(text);
  });
  return found == entries.end() ? nullptr : *found;
}

}  // namespace

bool compound_dir_entry_s::isNamed(std::string_view text) const {
  text = text.substr(0, name.size());
  for (size_t i = 0; i < text.size(); ++i)
    if (toLower(static_cast<char>(name[i])) != toLower(text[i])) return false;
  return text.size() == name.size() || !(name[text.size()] & 0xFF);
}

bool compound_dir_entry_s::isNamed(std::u16string_view text) const {
  const std::u16string_view own(name.data(), std::find(name.begin(), name.end(), 0) - name.begin());
  return std::equal(own.begin(), own.end(), text.begin(), text.end(),
                    [](char16_t a, char16_t b) { return lower(a) == lower(b); });
}

std::string compound_dir_entry_s::printableName() const {
  std::string printable;
  for (char16_t c : name) {
    if (!c) break;
    if (c < 0x80 && isPrint(static_cast<char>(c))) printable += static_cast<char>(c);
  }
  return printable.substr(0, name.size() - 1);
}

std::string compound_dir_entry_s::fullPath() const {
  std::vector<const compound_dir_entry_s*> road;
  for (const auto* entry = this; entry; entry = entry->parent) road.push_back(entry);
  std::string path = road.back()->printableName();
  for (size_t i = road.size() - 1; i-- > 0;) path += '/' + road[i]->printableName();
  return path;
}

std::string compound_dir_entry_s::clsidText() const {
  const char* bytes = reinterpret_cast<const char*>(clsid.data());
  char text[37];
  snprintf(text, sizeof text, "%08x-%04x-%04x-%04x-%04x%08x", numberAt<uint32_t>(bytes),
           numberAt<uint16_t>(bytes + 4), numberAt<uint16_t>(bytes + 6),
           numberAt<uint16_t>(bytes + 8, std::endian::big), numberAt<uint16_t>(bytes + 10, std::endian::big),
           numberAt<uint32_t>(bytes + 12, std::endian::big));
  return text;
}

std::vector<compound_dir_entry_s*> compound_dir_entry_s::descendants() const {
  std::vector<compound_dir_entry_s*> found;
  std::vector<const compound_dir_entry_s*> open = {this};
  while (!open.empty()) {
    const auto& below = open.back()->children;
    open.pop_back();
    found.insert(found.end(), below.begin(), below.end());
    open.insert(open.end(), below.rbegin(), below.rend());
  }
  return found;
}

compound_dir_entry_s* compound_dir_entry_s::findChild(std::string_view text, EntryType wanted) const {
  return findIn(children, text, wanted);
}

compound_dir_entry_s* compound_dir_entry_s::findBelow(std::string_view text, EntryType wanted) const {
  return findIn(descendants(), text, wanted);
}

compound_dir_entry_s* compound_directory_s::find(std::string_view name) {
  const auto found =
      std::find_if(entries.begin(), entries.end(), [&](const auto& entry) { return entry.isNamed(name); });
  return found == entries.end() ? nullptr : &*found;
}
