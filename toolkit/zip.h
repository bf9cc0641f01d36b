// ZIP archives in memory, also damaged ones: what their directory lists before the damage can be extracted.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class Dump;

enum class ZipResult : uint32_t {
  ok = 0,
  empty = 2,        // an entry that declares no bytes
  brokenList = 3,   // the directory is damaged behind its first entry
  damaged = 4,      // the archive can't be opened, or the entry can't be read
  tooLarge = 5,     // of 4 GB and more
  unsupported = 6,  // encrypted, or packed by an unknown method
};

struct ZipEntry {
  std::string name;                     // never empty
  std::vector<std::string> otherNames;  // some readers show one of these
  uint64_t compressedSize = 0;          // these two as the directory declares them
  uint64_t size = 0;
  uint32_t method = 0;  // 0 stored, 8 deflate, 12 bzip2, 14 LZMA, 99 AES
  uint32_t checksum = 0;
  uint64_t offset = 0;  // of its local header
  bool encrypted = false;
  mutable bool extracted = false;  // told by print
};

class ZipArchive {
 public:
  // The data must outlive the archive.
  explicit ZipArchive(std::string_view data);

  // How the listing went: ok, brokenList or damaged.
  ZipResult result() const { return result_; }
  // In the order of the directory. Two may have one name.
  const std::vector<ZipEntry>& entries() const { return entries_; }
  // The first of that name, or null.
  const ZipEntry* find(std::string_view name) const;

  // Adds what only the headers of single entries tell, as readers see it that repair archives or go through
  // them from front to back. The result stays.
  void recover();

  // `out` receives exactly the declared size, or the first `most` bytes, with zeros behind what the archive
  // has of it; nothing unless the result is ok, or `damaged` for nothing but a wrong checksum.
  ZipResult extract(const ZipEntry& entry, std::string& out, uint64_t most = UINT64_MAX) const;
  // As many bytes as tell the type of a file.
  std::string startOf(const ZipEntry& entry) const;

  void print(Dump& out, const char* name) const;

 private:
  ZipResult list();
  ZipResult readEntries(uint64_t at, uint64_t shift);

  std::string_view data_;
  uint64_t flags_ = 0;  // defects of the end record, by their names in print
  std::vector<ZipEntry> entries_;
  ZipResult result_;
};
