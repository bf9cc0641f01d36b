// Builds compound files for tests, sound ones, of which a test may then damage a few bytes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "office/allocation.h"
#include "office/compoundreader.h"

// A file's analysis, as parse_compound_document gives it.
struct ParsedCompound {
  OfficeResult result;
  // Owned here; tests may move it out and keep it after the rest is gone.
  std::unique_ptr<compound_document_s> document;
  bool isCostly;
};
inline ParsedCompound parseCompound(std::string_view file) {
  Analysis analysis;
  ParsedCompound parsed;
  // The allowance grows with the file, so a test of costly input has to reckon with the size of
  // the file it builds.
  Purse purse(Purse::kCommon + Purse::kForByte * file.size());
  purse.spendOn([&] { parsed.result = parse_compound_document(file, analysis, parsed.document); });
  parsed.isCostly = analysis.isCostly;
  return parsed;
}

// Writes a number little-endian over bytes that must already exist, as nothing is checked or
// extended. The argument's type sets the width: uint16_t{6} writes 06 00, whereas a plain 6 would
// write four bytes and overwrite the field behind it.
template <class T>
void put(std::string& bytes, size_t offset, T value) {
  for (size_t i = 0; i < sizeof(T); ++i)
    bytes[offset + i] = static_cast<char>(static_cast<uint64_t>(value) >> 8 * i);
}

// The directory begins at sector 0, so in a file with sectors of 512 bytes entry i stands at entryAt(i).
class TestCompound {
 public:
  static constexpr size_t entryAt(uint32_t i) { return 512 + i * compound_dir_entry_s::kSize; }
  // Where the FAT has the entry of a sector, one of the first 128.
  static size_t fatAt(const std::string& file, uint32_t sector) {
    // The header's first FAT sector, of which the low 16 bits are enough for small files. Sector n
    // starts at (n + 1) * 512, behind the header: with the FAT in sector 3, the entry of sector 2
    // is at 2048 + 8.
    const auto fat = static_cast<uint8_t>(file[76]) | static_cast<uint8_t>(file[77]) << 8;
    return (fat + 1) * 512 + sector * sizeof(uint32_t);
  }

  // Sectors have 2^9 or 2^12 bytes, according to the version.
  explicit TestCompound(uint16_t sectorShift = 9) : shift_(sectorShift), sector_(1u << sectorShift) {
    // Has to come first: entry 0 is the root, and add() links it to no parent.
    add(u"Root Entry", EntryType::root, {}, 0);
  }

  // Each answers the entry's index, for use as a parent; 0 is the root.
  uint32_t storage(std::u16string_view name, uint32_t parent = 0) {
    return add(name, EntryType::storage, {}, parent);
  }
  uint32_t stream(std::u16string_view name, std::string data, uint32_t parent = 0) {
    return add(name, EntryType::stream, std::move(data), parent);
  }

  // Lays out the directory, the large streams, the mini stream, its table, the FAT and the lists
  // of FAT sectors, in this order. Start sectors are known only once the contents are placed, so
  // the directory is first reserved as zeros and filled in at the end.
  std::string build() const {
    File file{sector_, {}, {}};
    std::string directory = file.padded(std::string(entries_.size() * compound_dir_entry_s::kSize, '\0'));
    file.add(directory);  // its place; the contents come last

    std::string miniStream;
    std::vector<uint32_t> miniFat;
    for (uint32_t i = 0; i < entries_.size(); ++i) {
      const Entry& entry = entries_[i];
      uint32_t start = 0;
      // The same limit as the header states at offset 56; a reader picks the table by it.
      if (entry.data.size() >= 4096) {
        start = file.add(entry.data);
      } else if (!entry.data.empty()) {
        // 100 bytes take 2 small sectors of 64. The mini stream is then filled up to 128 bytes, so
        // that the next stream begins where its id says.
        start = link(miniFat, (entry.data.size() + 63) / 64);
        miniStream += entry.data;
        miniStream.resize(miniFat.size() * 64);
      }
      write(directory, i, start, static_cast<uint32_t>(entry.data.size()));
    }
    // The loop wrote the root with no content; this overwrites it, since the root's start and size
    // are those of the mini stream.
    write(directory, 0, miniStream.empty() ? kEndOfChain : file.add(miniStream),
          static_cast<uint32_t>(miniStream.size()));
    const uint32_t idsInSector = sector_ / sizeof(uint32_t);
    const size_t miniFatSectors = (miniFat.size() + idsInSector - 1) / idsInSector;
    // The table fills whole sectors; entries without a small sector are marked free.
    miniFat.resize(miniFatSectors * idsInSector, kFreeSector);
    const uint32_t firstMiniFat = miniFat.empty() ? kEndOfChain : file.add(toBytes(miniFat));
    // Both have the same padded length, so nothing behind the directory moves.
    file.bytes.replace(0, directory.size(), directory);

    // Only now, when all contents have their sectors, can the FAT be sized.
    std::string header = addFat(file);
    // Only version 4 counts the directory's sectors; in version 3 the field stays 0.
    if (shift_ == 12) put(header, 40, static_cast<uint32_t>(directory.size() / sector_));
    put(header, 60, firstMiniFat);
    put(header, 64, static_cast<uint32_t>(miniFatSectors));
    return header + file.bytes;
  }

 private:
  struct Entry {
    std::u16string name;
    EntryType type;
    std::string data;
    // Children form a plain list: `child` is the first, `next` leads on. `lastChild` serves add()
    // alone and means nothing while `child` is kNone.
    uint32_t child = compound_dir_entry_s::kNone, next = compound_dir_entry_s::kNone, lastChild = 0;
  };

  // Adds a chain of so many sectors to an allocation table.
  static uint32_t link(std::vector<uint32_t>& table, size_t count) {
    const auto first = static_cast<uint32_t>(table.size());
    // Each entry names the one behind it. Three sectors added to a table of 5 give 6, 7 and the
    // end mark, and the chain starts at 5. The count must be at least 1, as the end mark is added
    // in any case.
    for (size_t i = 1; i < count; ++i) table.push_back(static_cast<uint32_t>(table.size() + 1));
    table.push_back(kEndOfChain);
    return first;
  }
  static std::string toBytes(const std::vector<uint32_t>& ids) {
    std::string bytes(ids.size() * sizeof(uint32_t), '\0');
    for (size_t i = 0; i < ids.size(); ++i) put(bytes, i * sizeof(uint32_t), ids[i]);
    return bytes;
  }

  // `bytes` and `fat` grow together, one entry for each sector, so that an id is also the sector's
  // place in `bytes`.
  struct File {
    uint32_t sector;
    std::string bytes;  // behind the header
    std::vector<uint32_t> fat;

    std::string padded(std::string data) const {
      data.resize((data.size() + sector - 1) / sector * sector);
      return data;
    }
    uint32_t add(const std::string& data) {
      const std::string sectors = padded(data);
      bytes += sectors;
      return link(fat, sectors.size() / sector);
    }
  };

  uint32_t add(std::u16string_view name, EntryType type, std::string data, uint32_t parent) {
    const auto index = static_cast<uint32_t>(entries_.size());
    entries_.push_back({std::u16string(name), type, std::move(data)});
    if (!index) return index;
    // Taken after push_back(), which may move the entries. The first child goes into the parent's
    // `child`, a later one into the `next` of the child before it.
    Entry& above = entries_[parent];
    (above.child == compound_dir_entry_s::kNone ? above.child : entries_[above.lastChild].next) = index;
    above.lastChild = index;
    return index;
  }

  // The directory must be zeroed beforehand: the end of the name and the fields not set here rely
  // on it. Names may have 31 characters, as the length field begins at 64.
  void write(std::string& directory, uint32_t i, uint32_t start, uint32_t size) const {
    const Entry& entry = entries_[i];
    const size_t at = i * compound_dir_entry_s::kSize;
    for (size_t c = 0; c < entry.name.size(); ++c) put(directory, at + 2 * c, uint16_t{entry.name[c]});
    // In bytes, with the closing zero: "Root Entry" has 22.
    put(directory, at + 64, static_cast<uint16_t>(2 * entry.name.size() + 2));
    put(directory, at + 66, static_cast<uint8_t>(entry.type));
    put(directory, at + 67, uint8_t{1});
    put(directory, at + 68, compound_dir_entry_s::kNone);
    put(directory, at + 72, entry.next);
    put(directory, at + 76, entry.child);
    put(directory, at + 116, start);
    put(directory, at + 120, size);
  }

  // Adds the FAT, which lists its own sectors too, and the sectors that list those which the header can't.
  // Gives the header.
  std::string addFat(File& file) const {
    constexpr uint32_t inHeader = compound_header_s::kDifatIds;
    const uint32_t inSector = sector_ / sizeof(uint32_t);
    const auto first = static_cast<uint32_t>(file.fat.size());
    uint32_t count = 0, lists;
    // The FAT must cover its own sectors and the lists too, so it grows until it does. With 128
    // ids in a sector, 127 sectors of content need one FAT sector, but 128 need two. A list holds
    // one id less than a sector could, as its last one leads to the next list.
    do {
      ++count;
      lists = count > inHeader ? (count - inHeader - 1) / (inSector - 1) + 1 : 0;
    } while (first + count + lists > count * inSector);
    // The marks follow the order in which the bytes are appended: FAT sectors, then lists. The
    // loop above made sure that the last resize doesn't cut any off.
    file.fat.resize(first + count, kFatSector);
    file.fat.resize(first + count + lists, kDifatSector);
    file.fat.resize(count * inSector, kFreeSector);
    file.bytes += toBytes(file.fat);
    // `i` runs on from list to list, starting with the first FAT sector that the header has no
    // room for.
    for (uint32_t list = 0, i = inHeader; list < lists; ++list) {
      std::vector<uint32_t> ids(inSector, kFreeSector);
      for (uint32_t& id : ids)
        if (i < count && &id != &ids.back()) id = first + i++;
      ids.back() = list + 1 < lists ? first + count + list + 1 : kEndOfChain;
      file.bytes += toBytes(ids);
    }

    // A whole sector, so that sector 0 starts one sector size into the file. The directory's first
    // sector, at offset 48, stays 0, which is where build() puts it.
    std::string bytes(sector_, '\0');
    // Unused places read as free sectors.
    std::fill_n(bytes.begin() + compound_header_s::kDifatOffset, inHeader * sizeof(uint32_t), '\xFF');
    put(bytes, 0, compound_header_s::kMagic);
    put(bytes, 24, uint16_t{0x3E});
    put(bytes, 26, static_cast<uint16_t>(shift_ == 12 ? 4 : 3));
    put(bytes, 28, uint16_t{0xFFFE});
    put(bytes, 30, shift_);
    // Small sectors have 2^6 bytes, the 64 that build() reckons with.
    put(bytes, 32, uint16_t{6});
    put(bytes, 44, count);
    put(bytes, 56, uint32_t{4096});
    put(bytes, 68, lists ? first + count : kEndOfChain);
    put(bytes, 72, lists);
    for (uint32_t i = 0; i < std::min(count, inHeader); ++i)
      put(bytes, compound_header_s::kDifatOffset + i * sizeof(uint32_t), first + i);
    return bytes;
  }

  uint16_t shift_;
  uint32_t sector_;
  std::vector<Entry> entries_;
};

// A file with one stream.
inline std::string withStream(std::u16string_view name, std::string data) {
  TestCompound compound;
  compound.stream(name, std::move(data));
  return compound.build();
}
