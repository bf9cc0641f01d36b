// MsofFile: the compound files in which offices kept their documents until 2007, as the older fingerprint
// reads them. It tells less than the Office analyser but opens more, and knows no format inside.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/reader.h"

class MsofFile {
 public:
  // An entry of the directory, in place.
  class Entry {
   public:
    explicit Entry(const char* bytes) : bytes_(bytes) {}
    bool isStream() const { return bytes_[66] == 2; }
    bool isRoot() const { return bytes_[66] == 5; }
    uint32_t start() const { return numberAt<uint32_t>(bytes_ + 116); }
    uint32_t size() const { return numberAt<uint32_t>(bytes_ + 120); }
    // The low bytes of its characters.
    std::string name() const;
    bool isNamed(std::u16string_view name) const;

   private:
    const char* bytes_;
  };

  // The file must outlive the object. A strict reader refuses what runs past the end of the file, another
  // keeps the bytes that there are.
  MsofFile(std::string_view file, bool strict);

  // Reads header, tables and directory. Null, or the token that names what is wrong.
  const char* open();
  const std::vector<Entry>& entries() const { return entries_; }

  struct Stream {
    std::string data;   // whole sectors
    uint32_t size = 0;  // as the directory declares it
    std::string_view content() const { return std::string_view(data).substr(0, size); }
  };
  // False when it can't be read.
  bool read(const Entry& entry, Stream& stream);

 private:
  // Sectors of one size and the table that links them to chains.
  struct Sectors {
    std::string_view bytes;
    size_t size = 0;
    size_t first = 0;                // where the sector 0 begins
    std::vector<const char*> table;  // its parts, each as long as a sector of the file
    uint32_t perPart = 0;            // ids in each part

    // What there is of a sector.
    std::string_view at(uint32_t id) const;
    uint32_t linkCount() const { return static_cast<uint32_t>(table.size()) * perPart; }
    uint32_t after(uint32_t id) const {
      return numberAt<uint32_t>(table[id / perPart] + size_t{id % perPart} * sizeof id);
    }
  };

  const char* checkHeader() const;
  const char* readTable();
  bool listSectors(uint32_t start, std::vector<const char*>& sectors);
  bool checkChain(const Sectors& sectors, uint32_t start);
  bool readChain(const Sectors& sectors, uint32_t start, std::string& data);
  template <std::unsigned_integral T>
  T header(size_t offset) const {
    return numberAt<T>(header_.data() + offset);
  }

  bool strict_;
  std::string header_;
  Sectors sectors_, shortSectors_;
  std::vector<Entry> entries_;
  std::string shortData_;  // of the short sectors
};
