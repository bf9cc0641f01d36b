// The directory of a compound file: storages and streams, like folders and files.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/flagset.h"

enum class EntryType : uint8_t { unknown = 0, storage = 1, stream = 2, root = 5 };  // others are possible

enum class EntryFlag { vbaStream, suspiciousClsid };

enum class DirectoryFlag {
  invalidNameSize,
  invalidObjectType,
  invalidColor,
  invalidClsid,
  invalidState,
  invalidCreationTime,
  invalidStartingSector,
  invalidStreamSize,
  incorrectSectorChainLength,
  rootIsNotTheFirstEntry,
  noRootEntry,
  incorrectEntryNameLength,  // never set: a wrong length is corrected
  multipleRootEntries,
  incorrectRootEntryName,
  invalidRootSiblings,
};

struct compound_dir_entry_s {
  static constexpr uint32_t kSize = 128;         // as stored
  static constexpr uint32_t kNone = 0xFFFFFFFF;  // in place of another entry's index

  std::array<char16_t, 32> name{};  // ends at its first 0
  uint16_t nameSize = 0;            // in bytes, with the 0 behind the name
  uint32_t toldLength = 0;          // of the name as the file tells it, by which most readers go
  EntryType type = EntryType::unknown;
  uint8_t color = 0;  // 0 red, 1 black
  uint32_t leftSibling = kNone, rightSibling = kNone, child = kNone;
  std::array<uint8_t, 16> clsid{};
  uint32_t state = 0;
  uint64_t creationTime = 0, modificationTime = 0;  // FILETIME
  uint32_t startingSector = 0;
  uint32_t streamSize = 0;  // as declared

  const char* clsidDescription = nullptr;  // why the class is suspicious
  FlagSet<EntryFlag> flags;
  std::optional<std::string> stream;  // its bytes, as many as the file has; none when it can't be read

  bool inTree = false;
  compound_dir_entry_s* parent = nullptr;  // none for the root and what the tree doesn't reach
  std::vector<compound_dir_entry_s*> children;

  // Whether this is the whole name, by either of its ends, without regard to the case of ASCII letters. Of
  // the name only the low bytes count.
  bool isNamed(std::string_view text) const;
  std::string printableName() const;  // without what isn't printable ASCII, such as a leading 0x05
  // Printable names from the root down, joined by "/"; of very deep entries only the last levels.
  std::string fullPath() const;
  std::string clsidText() const;

  bool isStorage() const { return type == EntryType::storage; }
  bool isStream() const { return type == EntryType::stream; }
  bool hasData() const { return stream && !stream->empty(); }

  // The first child of this name and type, or null.
  compound_dir_entry_s* findChild(std::string_view text, EntryType wanted) const;
};

// Entries point at each other, so a directory is never copied or moved once its tree is built.
struct compound_directory_s {
  compound_directory_s() = default;
  compound_directory_s(const compound_directory_s&) = delete;
  compound_directory_s& operator=(const compound_directory_s&) = delete;

  std::vector<compound_dir_entry_s> entries;
  uint32_t entryCount = 0;  // also counts those that the file ends before, as unknown ones
  uint32_t unknownEntries = 0, storageEntries = 0, streamEntries = 0, rootEntries = 0, invalidEntries = 0;
  uint32_t orphanEntries = 0;            // not reached by the tree
  compound_dir_entry_s* root = nullptr;  // the first entry, whatever its type
  FlagSet<DirectoryFlag> flags;

  // Adds the entries of a sector, or of what there is of it.
  void append(std::string_view sector);
  // Looks for defects, and marks classes known from attacks; true when there are any such.
  bool check();
  // Links the entries that the root leads to. False when a link leads nowhere, or to an entry for the second
  // time; such links are passed over.
  bool buildTree();

  // The first entry of this name, wherever it is, or null.
  compound_dir_entry_s* find(std::string_view name);
};
