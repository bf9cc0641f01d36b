/*
 * Compares and prints what directory entries hold, and searches for entries by name. Both searches
 * rest on isNamed(): findChild() looks at the direct children of an entry, find() at the whole
 * directory, whether the tree reaches an entry or not.
 */
#include "office/directory.h"

#include <algorithm>
#include <cstdio>

#include "core/ascii.h"
#include "core/purse.h"
#include "toolkit/reader.h"

bool compound_dir_entry_s::isNamed(std::string_view text) const {
  text = text.substr(0, name.size());
  for (size_t i = 0; i < text.size(); ++i)
    if (toLower(static_cast<char>(name[i])) != toLower(text[i])) return false;
  // A name ends at the told length or at a 0: "Book1" with a told length of 4 answers to "Book"
  // and to "Book1". The full size is tested first, as name[32] would be out of range.
  return text.size() == name.size() || text.size() == toldLength || !(name[text.size()] & 0xFF);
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
  constexpr size_t kMostLevels = 100;
  std::vector<const compound_dir_entry_s*> road;
  for (const auto* entry = this; entry && road.size() < kMostLevels; entry = entry->parent)
    road.push_back(entry);
  std::string path = road.back()->printableName();
  // The road leads from this entry upwards, so it is walked backwards; its last element is already
  // in the path.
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

compound_dir_entry_s* compound_dir_entry_s::findChild(std::string_view text, EntryType wanted) const {
  // Paid by the number of children and before the search, which may have to look at all of them.
  Purse::pay(uint64_t{8} * children.size());
  const auto found = std::find_if(children.begin(), children.end(), [&](const compound_dir_entry_s* entry) {
    return entry->type == wanted && entry->isNamed(text);
  });
  return found == children.end() ? nullptr : *found;
}

compound_dir_entry_s* compound_directory_s::find(std::string_view name) {
  const auto found =
      std::find_if(entries.begin(), entries.end(), [&](const auto& entry) { return entry.isNamed(name); });
  return found == entries.end() ? nullptr : &*found;
}
