// Names of the members of an archive, read from its headers; nothing is unpacked.
#include <algorithm>
#include <set>
#include <vector>

#include "mime/blockpart.h"
#include "toolkit/reader.h"
#include "toolkit/zip.h"

namespace {

constexpr size_t kMaxNames = 20;        // in a listing
constexpr size_t kMaxMembers = 10'000;  // whose extensions are looked at

// Reads an archive from front to back. Positions are 64 bits wide, so that no size makes them wrap.
class Archive {
 public:
  explicit Archive(TBLOCK content) : content_(content) {}
  uint64_t left() const { return position_ < content_.len ? content_.len - position_ : 0; }
  const uint8_t* here() const { return content_.ptr + position_; }
  // The number that stands `offset` bytes on, where so much must be left.
  template <class T>
  uint32_t number(uint32_t offset) const {
    return numberAt<T>(reinterpret_cast<const char*>(here()) + offset);
  }
  // n bytes that stand `offset` bytes on; a null view when they aren't all there.
  TBLOCK text(uint32_t offset, uint32_t n) const {
    return uint64_t{offset} + n <= left() ? TBLOCK{n, here() + offset} : TBLOCK{};
  }
  void skip(uint64_t n) { position_ += n; }

 private:
  TBLOCK content_;
  uint64_t position_ = 0;
};

// Appends a name in which `separator` becomes '_'.
void addName(TBLOCK name, char separator, STR& out) {
  const auto start = static_cast<std::ptrdiff_t>(out.size());
  TBLOCK::AppendBlockToStr(name, out);
  std::replace(out.begin() + start, out.end(), separator, '_');
}

// Entries are separated by commas; a flag before the name tells whether the member is compressed.
void addEntry(const char* flag, TBLOCK name, STR& entries) {
  if (!entries.empty()) entries += ',';
  entries += flag;
  addName(name, ',', entries);
}

// The members as their own headers name them, one after the other.
std::vector<STR> walkZip(TBLOCK content) {
  constexpr uint32_t headerSize = 30;
  std::vector<STR> members;
  Archive zip(content);
  while (members.size() < kMaxMembers && zip.left() > headerSize) {
    const uint8_t* const header = zip.here();
    const std::string_view signature = zip.text(0, 4).view();
    if (signature == "PK00") {
      zip.skip(4);
    } else if (signature == "PK\1\2") {
      zip.skip(46);
    } else if (signature == "PK\3\4") {
      const uint32_t nameLength = zip.number<uint16_t>(26);
      if (header[6] & 0x10 || nameLength > zip.left() - headerSize) break;
      addEntry(zip.number<uint16_t>(8) ? "1" : "0", zip.text(headerSize, nameLength), members.emplace_back());
      zip.skip(uint64_t{headerSize} + nameLength + zip.number<uint16_t>(28) + zip.number<uint32_t>(18));
    } else {
      break;
    }
  }
  return members;
}

// The members as the archive's directory lists them, which is what unpackers go by; without one, as they
// follow one another.
std::vector<STR> zipMembers(TBLOCK content) {
  std::vector<STR> members;
  const ZipArchive archive(content.view());
  for (const ZipEntry& entry : archive.entries()) {
    if (members.size() == kMaxMembers) break;
    addEntry(entry.method ? "1" : "0", toBlock(entry.name), members.emplace_back());
  }
  return members.empty() ? walkZip(content) : members;
}

// What follows the last dot; all of an entry without one.
std::string_view extensionOf(std::string_view entry) {
  return entry.substr(entry.rfind('.') + 1);
}

// Reads a number of RAR 5: seven bits a byte, the lowest first; the last byte has no high bit.
bool readNumber(Reader& fields, uint64_t& value) {
  value = 0;
  uint8_t byte = 0x80;
  for (uint32_t shift = 0; byte & 0x80 && shift < 64; shift += 7) {
    if (!fields.read(byte)) return false;
    value |= uint64_t{byte & 0x7Fu} << shift;
  }
  return !(byte & 0x80);
}

// Reads the fields of a file header behind its type and flags, up to the name.
bool readRar5Name(Reader& fields, std::string_view& name) {
  uint64_t flags, size, attributes, method, system, length;
  if (!readNumber(fields, flags) || !readNumber(fields, size) || !readNumber(fields, attributes))
    return false;
  const uint64_t timeAndChecksum = (flags & 2 ? 4 : 0) + (flags & 4 ? 4 : 0);
  return fields.skip(timeAndChecksum) && readNumber(fields, method) && readNumber(fields, system) &&
         readNumber(fields, length) && fields.read(name, length);
}

STR rar5Entries(TBLOCK content) {
  constexpr uint64_t fileType = 2, hasExtra = 1, hasData = 2;
  STR entries;
  Reader rar(content.view(), 8);
  uint32_t checksum;
  uint64_t size;
  std::string_view header;
  while (rar.read(checksum) && readNumber(rar, size) && rar.read(header, size)) {
    Reader fields(header);
    uint64_t type, flags, extra = 0, data = 0;
    if (!readNumber(fields, type) || !readNumber(fields, flags) ||
        (flags & hasExtra && !readNumber(fields, extra)) || (flags & hasData && !readNumber(fields, data)))
      break;
    std::string_view name;
    if (type == fileType && readRar5Name(fields, name)) addEntry("1", toBlock(name), entries);
    if (!rar.skip(data)) break;
  }
  return entries;
}

STR rarEntries(TBLOCK content) {
  if (content.view().starts_with("Rar!\x1A\7\1")) return rar5Entries(content);
  constexpr uint8_t firstType = 0x72, fileType = 0x74, lastType = 0x79;
  STR entries;
  Archive rar(content);
  rar.skip(7);
  // Names that take more room than the archive are those of blocks made to overlap.
  while (rar.left() >= 8 && entries.size() <= content.len) {
    const uint8_t* const block = rar.here();
    if (block[2] < firstType || block[2] > lastType) break;
    if (const TBLOCK length = rar.text(26, 2); block[2] == fileType && !length.empty() && !length[1])
      if (const TBLOCK name = rar.text(32, length[0]); name.ptr) addEntry("1", name, entries);
    uint64_t size = rar.number<uint16_t>(5);
    if (block[4] & 0x80) {
      if (rar.left() < 11) break;
      size += rar.number<uint32_t>(7);
    }
    if (!size || size > rar.left()) break;
    rar.skip(size);
  }
  return entries;
}

STR tarEntries(TBLOCK content) {
  constexpr uint32_t record = 512;
  STR entries;
  Archive tar(content);
  for (uint32_t count = 0; count < kMaxNames && tar.left() > record;) {
    TBLOCK name = tar.text(0, 100).rightTrimmed();
    name = TBLOCK::BlockBeforeChar(name, 0);
    if (!name.empty()) {
      addEntry("", name, entries);
      ++count;
    }
    TBLOCK digits = tar.text(124, 12);
    const bool negative = digits[0] == '-';
    if (negative || digits[0] == '+') digits.advance(1);
    uint64_t size = 0;
    for (const uint8_t c : digits) {
      if (c < '0' || c > '7') break;
      size = size * 8 + (c - '0');
    }
    tar.skip(record + (negative ? 0 : (size + record - 1) / record * record));
  }
  return entries;
}

// The first name, UTF-16 text that begins behind the last mark of a names block.
STR first7zName(TBLOCK names) {
  STR name;
  int zeros = 0;
  for (const uint8_t c : names) {
    if (c) name += static_cast<char>(c);
    zeros += c ? -1 : 1;
    if (zeros < 0 || zeros == 2) break;
  }
  return name;
}

}  // namespace

void BLOCKPART::beginListing(char mark) {
  archiveListing += mark;
  addName(fileName, ':', archiveListing);
  archiveListing += ':';
}

void BLOCKPART::parseZipPart() {
  if (fileKind != fkZip) return;
  std::vector<STR> members;
  if (!parseRarPart()) {
    members = zipMembers(decodeContent());
    archiveListing.clear();
    beginListing('@');
    for (size_t i = 0; i < members.size() && i < kMaxNames; ++i) {
      if (i) archiveListing += ',';
      archiveListing += members[i];
    }
  }
  std::set<std::string_view> known;
  TBLOCK rest = archiveListing.block();
  TBLOCK::BlockBeforeChar(rest, ':');
  while (!rest.empty()) {
    const std::string_view ending = extensionOf(TBLOCK::BlockBeforeChar(rest, ',').view());
    if (ending.empty()) continue;
    memberExtensions.append(toBlock(ending));
    known.insert(ending);
  }
  // The extensions of members that aren't listed, each once.
  for (size_t i = kMaxNames; i < members.size(); ++i) {
    const std::string_view ending = extensionOf(members[i]);
    if (!ending.empty() && known.insert(ending).second) moreExtensions.append(ending) += ',';
  }
  for (TBLOCK more = moreExtensions.block(); !more.empty();)
    memberExtensions.append(TBLOCK::BlockBeforeChar(more, ','));
}

bool BLOCKPART::parseRarPart() {
  const TBLOCK content = decodeContent();
  if (content.len < 8 || !content.view().starts_with("Rar!")) return false;
  beginListing('!');
  archiveListing += rarEntries(content);
  return true;
}

void BLOCKPART::parseTarPart() {
  if (fileKind != fkTar || decodeContent().len < 512) return;
  beginListing('!');
  archiveListing += tarEntries(body);
}

void BLOCKPART::parse7ZipPart() {
  if (fileKind != fk7z) return;
  const TBLOCK content = decodeContent();
  // The mark of the names block and its size come before the names.
  const size_t mark = content.view().rfind('\x11');
  const TBLOCK names = content.from(mark == std::string_view::npos ? 1 : static_cast<uint32_t>(mark) + 2);
  if (names.empty()) return;
  beginListing('!');
  addName(first7zName(names).block(), ',', archiveListing);
}
