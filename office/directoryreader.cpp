/*
 * Turns directory sectors into entries, checks them and links them into a tree. append() has to be
 * done with before the rest, since adding entries can move the earlier ones; check() then points
 * `root` at the first entry, and buildTree() starts there and stores more pointers. Both of these
 * need entryCount, which they read but don't set.
 */
#include <algorithm>

#include "core/purse.h"
#include "office/directory.h"
#include "office/suspiciousclsid.h"
#include "toolkit/reader.h"

namespace {

void read(const char* bytes, compound_dir_entry_s& entry) {
  for (size_t i = 0; i < entry.name.size(); ++i) entry.name[i] = numberAt<uint16_t>(bytes + 2 * i);
  entry.nameSize = numberAt<uint16_t>(bytes + 64);
  // A stored size of 22 gives 10 characters without the 0; sizes from 0 to 3 give 0 instead of
  // wrapping round.
  entry.toldLength = std::max(entry.nameSize / 2, 1) - 1;
  entry.type = static_cast<EntryType>(bytes[66]);
  entry.color = static_cast<uint8_t>(bytes[67]);
  entry.leftSibling = numberAt<uint32_t>(bytes + 68);
  entry.rightSibling = numberAt<uint32_t>(bytes + 72);
  entry.child = numberAt<uint32_t>(bytes + 76);
  std::copy_n(bytes + 80, entry.clsid.size(), entry.clsid.begin());
  entry.state = numberAt<uint32_t>(bytes + 96);
  entry.creationTime = numberAt<uint64_t>(bytes + 100);
  entry.modificationTime = numberAt<uint64_t>(bytes + 108);
  entry.startingSector = numberAt<uint32_t>(bytes + 116);
  entry.streamSize = numberAt<uint32_t>(bytes + 120);
}

}  // namespace

void compound_directory_s::append(std::string_view sector) {
  constexpr uint64_t kCost = 1024;  // about what an entry takes in all steps
  for (; sector.size() >= compound_dir_entry_s::kSize; sector.remove_prefix(compound_dir_entry_s::kSize)) {
    Purse::pay(kCost);
    read(sector.data(), entries.emplace_back());
  }
}

bool compound_directory_s::check() {
  bool suspicious = false;
  for (auto& entry : entries) {
    entry.clsidDescription = suspiciousClass(entry.clsid);
    if (entry.clsidDescription) {
      entry.flags.set(EntryFlag::suspiciousClsid);
      suspicious = true;
    }
    const auto flagIf = [this](bool defect, DirectoryFlag flag) {
      if (defect) flags.set(flag);
    };
    flagIf(entry.nameSize > 2 * entry.name.size(), DirectoryFlag::invalidNameSize);
    // The search stops before the last character, so a name without a 0 gets length 31 and size
    // 64. The stored size had to be tested before it is replaced here; toldLength keeps what the
    // file said.
    const auto length = std::find(entry.name.begin(), entry.name.end() - 1, 0) - entry.name.begin();
    entry.nameSize = static_cast<uint16_t>(2 * (length + 1));
    flagIf(entry.color > 1, DirectoryFlag::invalidColor);

    switch (entry.type) {
      case EntryType::unknown:
        ++unknownEntries;
        break;
      case EntryType::storage:
        ++storageEntries;
        flagIf(entry.startingSector, DirectoryFlag::invalidStartingSector);
        flagIf(entry.streamSize, DirectoryFlag::invalidStreamSize);
        break;
      case EntryType::stream:
        ++streamEntries;
        flagIf(entry.clsid != std::array<uint8_t, 16>{}, DirectoryFlag::invalidClsid);
        flagIf(entry.state, DirectoryFlag::invalidState);
        flagIf(entry.creationTime, DirectoryFlag::invalidCreationTime);
        break;
      case EntryType::root:
        // The counter is tested before it goes up: the first root sees 0 and sets no flag, the
        // second sees 1.
        flagIf(rootEntries++, DirectoryFlag::multipleRootEntries);
        flagIf(!entry.isNamed("Root Entry"), DirectoryFlag::incorrectRootEntryName);
        // The AND has all its bits set just when both siblings are kNone.
        flagIf((entry.leftSibling & entry.rightSibling) != compound_dir_entry_s::kNone,
               DirectoryFlag::invalidRootSiblings);
        break;
      default:
        ++invalidEntries;
        flags.set(DirectoryFlag::invalidObjectType);
    }
  }
  // With 8 entries counted and 5 read this adds 3; a count below the number read would wrap round.
  unknownEntries += entryCount - static_cast<uint32_t>(entries.size());
  if (entryCount && (entries.empty() || entries.front().type != EntryType::root))
    flags.set(DirectoryFlag::rootIsNotTheFirstEntry);
  if (!rootEntries) flags.set(DirectoryFlag::noRootEntry);
  if (!entries.empty()) root = &entries.front();
  return suspicious;
}

bool compound_directory_s::buildTree() {
  constexpr uint32_t marks = 0xFFFFFFFB;  // from here on an id stands for no entry
  struct Link {
    uint32_t id;
    compound_dir_entry_s* parent;
    bool counts;  // those of an entry without a sound type may lead anywhere
  };
  std::vector<Link> open;  // the next one last; as deep as hostile files like, so no recursion
  // An entry is marked before its links are followed, so it is visited once and adds at most three
  // links, which bounds the loop. Siblings get the same parent, the child gets the entry itself.
  // The right sibling is pushed last and so followed first, which decides the order of `children`.
  const auto visit = [&](compound_dir_entry_s& entry, compound_dir_entry_s* parent) {
    entry.inTree = true;
    entry.parent = parent;
    if (parent) parent->children.push_back(&entry);
    --orphanEntries;
    const bool counts = entry.isStorage() || entry.isStream() || entry.type == EntryType::root;
    open.push_back({entry.child, &entry, counts});
    if (&entry == root) return;
    open.push_back({entry.leftSibling, parent, counts});
    open.push_back({entry.rightSibling, parent, counts});
  };

  bool sound = true;
  orphanEntries = entryCount;
  if (root) visit(*root, nullptr);
  while (!open.empty()) {
    const Link link = open.back();
    open.pop_back();
    if (link.id >= marks) continue;
    if (link.id >= entries.size()) {
      // An id below entryCount belongs to an entry that the file ends before, which is no defect
      // here; in a directory of 4 entries the id 77 is one.
      sound &= link.id < entryCount || !link.counts;
      continue;
    }
    auto& entry = entries[link.id];
    sound &= !entry.inTree || !link.counts;
    if (!entry.inTree) visit(entry, link.parent);
  }
  return sound;
}
