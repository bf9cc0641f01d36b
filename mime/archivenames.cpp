// Names of the members of an archive, read from its headers; nothing is unpacked.
#include <algorithm>

#include "mime/blockpart.h"

namespace {

constexpr uint32_t kMaxNames = 20;

uint32_t u16(const uint8_t* p) {
  return static_cast<uint32_t>(p[0] | p[1] << 8);
}

uint32_t u32(const uint8_t* p) {
  return u16(p) | u16(p + 2) << 16;
}

// Reads an archive from front to back. Positions are 64 bits wide, so that no size makes them wrap.
class Archive {
 public:
  explicit Archive(TBLOCK content) : content_(content) {}
  uint64_t left() const { return position_ < content_.len ? content_.len - position_ : 0; }
  const uint8_t* here() const { return content_.ptr + position_; }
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

uint32_t ZipLocalNameLength(const uint8_t* header) {
  return u16(header + 26);
}

STR zipEntries(TBLOCK content) {
  constexpr uint32_t headerSize = 30;
  STR entries;
  Archive zip(content);
  for (uint32_t count = 0; count < kMaxNames && zip.left() > headerSize;) {
    const uint8_t* const header = zip.here();
    const std::string_view signature = zip.text(0, 4).view();
    if (signature == "PK00") {
      zip.skip(4);
    } else if (signature == "PK\1\2") {
      zip.skip(46);
    } else if (signature == "PK\3\4") {
      const uint32_t nameLength = ZipLocalNameLength(header);
      if (header[6] & 0x10 || nameLength > zip.left() - headerSize) break;
      addEntry(u16(header + 8) ? "1" : "0", zip.text(headerSize, nameLength), entries);
      ++count;
      zip.skip(uint64_t{headerSize} + nameLength + u16(header + 28) + u32(header + 18));
    } else {
      break;
    }
  }
  return entries;
}

STR rarEntries(TBLOCK content) {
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
    uint64_t size = u16(block + 5);
    if (block[4] & 0x80) {
      const TBLOCK added = rar.text(7, 4);
      if (added.empty()) break;
      size += u32(added.ptr);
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
  if (!parseRarPart()) {
    archiveListing.clear();
    beginListing('@');
    archiveListing += zipEntries(decodeContent());
  }
  TBLOCK rest = archiveListing.block();
  TBLOCK::BlockBeforeChar(rest, ':');
  while (!rest.empty()) {
    const std::string_view entry = TBLOCK::BlockBeforeChar(rest, ',').view();
    const std::string_view memberExtension = entry.substr(entry.rfind('.') + 1);  // all without a "."
    if (!memberExtension.empty()) memberExtensions.append(toBlock(memberExtension));
  }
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
