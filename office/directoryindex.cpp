/*
 * Lists the entries of a directory tree so that what is below a storage stands in one unbroken
 * range, and maps names to their places in that list. A search takes the first place of a name
 * that lies in the storage's range. The constructor fills the list and the maps; searches change
 * nothing.
 */
#include "office/directoryindex.h"

#include <algorithm>

#include "core/ascii.h"

namespace {

// The same for all names that count as equal, and for no others. The type stands in front.
std::u16string keyOf(std::u16string_view name, EntryType type) {
  std::u16string key(1, static_cast<char16_t>(type));
  for (char16_t c : name.substr(0, name.find(u'\0')))
    key += c < 0x80 ? static_cast<char16_t>(toLower(static_cast<char>(c))) : c;
  return key;
}

std::u16string lowBytes(std::u16string_view name) {
  std::u16string bytes(name);
  for (char16_t& c : bytes) c &= 0xFF;
  return bytes;
}

}  // namespace

DirectoryIndex::DirectoryIndex(compound_directory_s& directory)
    : first_(directory.entries.data()), below_(directory.entries.size()) {
  if (!directory.root) return;
  const auto range = [this](const compound_dir_entry_s* entry) -> Range& { return below_[entry - first_]; };

  std::vector<compound_dir_entry_s*> open = {directory.root}, visited;
  while (!open.empty()) {
    compound_dir_entry_s* entry = open.back();
    open.pop_back();
    visited.push_back(entry);
    // The children go to the end of the list, and what is below them follows. A root with A and B,
    // where A holds x and B holds y, gives A B x y; once the ends are widened below, the root has
    // the range 0 to 4, A has 2 to 3 and B has 3 to 4.
    range(entry) = {inOrder_.size(), inOrder_.size() + entry->children.size()};
    inOrder_.insert(inOrder_.end(), entry->children.begin(), entry->children.end());
    // Reversed, so that the first child is the next to be popped.
    open.insert(open.end(), entry->children.rbegin(), entry->children.rend());
  }
  // What is below the last child ends last; those are visited behind their parents.
  for (auto entry = visited.rbegin(); entry != visited.rend(); ++entry)
    for (const compound_dir_entry_s* child : (*entry)->children)
      range(*entry).end = std::max(range(*entry).end, range(child).end);

  for (size_t place = 0; place < inOrder_.size(); ++place) {
    const compound_dir_entry_s& entry = *inOrder_[place];
    const std::u16string_view name(entry.name.data(), entry.name.size());
    byBytes_[keyOf(lowBytes(name), entry.type)].push_back(place);
    byName_[keyOf(name, entry.type)].push_back(place);
  }
}

compound_dir_entry_s* DirectoryIndex::findIn(const Places& places, const std::u16string& key,
                                             const compound_dir_entry_s& storage) const {
  const auto named = places.find(key);
  if (named == places.end()) return nullptr;
  const Range range = below_[&storage - first_];
  // Places were added in rising order, so a binary search finds the first one that isn't before
  // the range.
  const auto place = std::lower_bound(named->second.begin(), named->second.end(), range.begin);
  return place != named->second.end() && *place < range.end ? inOrder_[*place] : nullptr;
}

compound_dir_entry_s* DirectoryIndex::find(const compound_dir_entry_s& storage, std::string_view name,
                                           EntryType type) const {
  std::u16string wide;
  // Without the cast a char such as 0xE9 could be sign-extended to 0xFFE9, which no key of low
  // bytes holds.
  for (char c : name.substr(0, storage.name.size())) wide += static_cast<uint8_t>(c);
  return findIn(byBytes_, keyOf(wide, type), storage);
}

compound_dir_entry_s* DirectoryIndex::find(const compound_dir_entry_s& storage, std::u16string_view name,
                                           EntryType type) const {
  return findIn(byName_, keyOf(name, type), storage);
}
