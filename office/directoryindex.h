// Finds the entries below a storage by name. Hostile files nest thousands of storages that are all searched,
// so none of these searches walks through what is below.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "office/directory.h"

class DirectoryIndex {
 public:
  // The directory must outlive it, with its tree as it is.
  explicit DirectoryIndex(compound_directory_s& directory);

  // The first of this name and type: among the storage's children, then below the first of them, and so on.
  // Names compare as compound_dir_entry_s::isNamed does. Null when there is none.
  compound_dir_entry_s* find(const compound_dir_entry_s& storage, std::string_view name,
                             EntryType type) const;
  compound_dir_entry_s* find(const compound_dir_entry_s& storage, std::u16string_view name,
                             EntryType type) const;

 private:
  using Places = std::map<std::u16string, std::vector<size_t>, std::less<>>;

  compound_dir_entry_s* findIn(const Places& places, const std::u16string& key,
                               const compound_dir_entry_s& storage) const;

  struct Range {
    size_t begin = 0, end = 0;
  };
  const compound_dir_entry_s* first_;
  std::vector<compound_dir_entry_s*> inOrder_;  // what is below an entry stands together,
  std::vector<Range> below_;                    // at these places
  Places byBytes_, byName_;
};
