// Names of the members of an archive, read from its headers; nothing is unpacked.
#include <algorithm>
#include <optional>
#include <set>
#include <vector>

#include "core/numbers.h"
#include "mime/blockpart.h"
#include "toolkit/reader.h"
#include "toolkit/sevenzip.h"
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

// As a listing names a member, where commas separate them. ZIP and RAR archives tell by a flag before the
// name whether it is compressed.
STR entryOf(const char* flag, TBLOCK name) {
  STR entry = flag;
  addName(name, ',', entry);
  return entry;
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
      members.push_back(entryOf(zip.number<uint16_t>(8) ? "1" : "0", zip.text(headerSize, nameLength)));
      zip.skip(uint64_t{headerSize} + nameLength + zip.number<uint16_t>(28) + zip.number<uint32_t>(18));
    } else {
      break;
    }
  }
  return members;
}

// The members as the archive's directory lists them, which is what most unpackers go by, and those that are
// only found one after the other: of two archives in one file each shows some readers the first, others the
// last.
std::vector<STR> zipMembers(TBLOCK content) {
  std::vector<STR> members;
  const ZipArchive archive(content.view());
  for (const ZipEntry& entry : archive.entries()) {
    if (members.size() == kMaxMembers) break;
    members.push_back(entryOf(entry.method ? "1" : "0", toBlock(entry.name)));
  }
  const std::set<std::string> known(members.begin(), members.end());
  for (STR& member : walkZip(content)) {
    if (!known.contains(member)) members.push_back(std::move(member));
  }
  return members;
}

// What follows the last dot, but for those at the end, which Windows drops. Without a dot, all of an entry
// that begins with a flag.
std::string_view extensionOf(std::string_view entry, bool flagged) {
  entry = entry.substr(0, entry.find_last_not_of(" .") + 1);
  const size_t dot = entry.rfind('.');
  if (dot == entry.npos && !flagged) return {};
  return entry.substr(dot + 1);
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

std::vector<STR> rar5Members(TBLOCK content) {
  constexpr uint64_t fileType = 2, hasExtra = 1, hasData = 2;
  std::vector<STR> members;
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
    if (type == fileType && readRar5Name(fields, name)) members.push_back(entryOf("1", toBlock(name)));
    if (!rar.skip(data)) break;
  }
  return members;
}

std::vector<STR> rarMembers(TBLOCK content) {
  if (content.view().starts_with("Rar!\x1A\7\1")) return rar5Members(content);
  constexpr uint8_t firstType = 0x72, fileType = 0x74, lastType = 0x79;
  std::vector<STR> members;
  size_t size = 0;  // of the names; they take more room than the archive where blocks are made to overlap
  Archive rar(content);
  rar.skip(7);
  while (rar.left() >= 8 && size <= content.len) {
    const uint8_t* const block = rar.here();
    if (block[2] < firstType || block[2] > lastType) break;
    if (const TBLOCK length = rar.text(26, 2); block[2] == fileType && !length.empty() && !length[1])
      if (const TBLOCK name = rar.text(32, length[0]); name.ptr)
        size += members.emplace_back(entryOf("1", name)).size() + 1;
    uint64_t blockSize = rar.number<uint16_t>(5);
    if (block[4] & 0x80) {
      if (rar.left() < 11) break;
      blockSize += rar.number<uint32_t>(7);
    }
    if (!blockSize || blockSize > rar.left()) break;
    rar.skip(blockSize);
  }
  return members;
}

// The size that a TAR header tells: octal digits, or a binary number where the first bit is set.
uint64_t tarSize(TBLOCK field) {
  uint64_t size = 0;
  if (field[0] & 0x80) {
    for (const uint8_t c : field.from(1)) size = size << 8 | c;
    return size;
  }
  field = field.leftTrimmed();
  const bool negative = !field.empty() && field[0] == '-';
  if (negative || (!field.empty() && field[0] == '+')) field.advance(1);
  for (const uint8_t c : field) {
    if (c < '0' || c > '7') break;
    size = size * 8 + (c - '0');
  }
  return negative ? 0 : size;
}

// What precedes a member whose name or size has no room in its header.
struct TarExtra {
  TBLOCK name;
  std::optional<uint64_t> size;

  // Reads lines like "20 path=folder/name\n", each behind its own length.
  void read(TBLOCK lines) {
    while (!lines.empty()) {
      const auto length = static_cast<uint32_t>(std::clamp(toInt32(lines.view()), 0, INT32_MAX));
      if (!length || length > lines.len) break;
      TBLOCK line = lines.first(length - 1);
      lines.advance(length);
      TBLOCK::BlockBeforeChar(line, ' ');
      const TBLOCK key = TBLOCK::BlockBeforeChar(line, '=');
      if (key.view() == "path") name = line;
      if (key.view() == "size") size = static_cast<uint64_t>(std::max<int64_t>(0, toInt64(line.view())));
    }
  }
};

std::vector<STR> tarMembers(TBLOCK content) {
  constexpr uint32_t record = 512;
  std::vector<STR> members;
  Archive tar(content);
  TarExtra extra;
  while (members.size() < kMaxMembers && tar.left() > record) {
    const char type = static_cast<char>(tar.here()[156]);
    // No longer than the archive: rounded up, a huge one would wrap and lead nowhere.
    const uint64_t size = std::min(extra.size.value_or(tarSize(tar.text(124, 12))), tar.left());
    const TBLOCK data = tar.text(record, static_cast<uint32_t>(std::min(size, tar.left() - record)));
    if (type == 'L') {
      extra.name = data;
    } else if (type == 'x') {
      extra.read(data);
    } else if (type != 'K') {  // where a link leads
      TBLOCK name = (extra.name.empty() ? tar.text(0, 100) : extra.name).rightTrimmed();
      name = TBLOCK::BlockBeforeChar(name, 0);
      if (!name.empty()) members.push_back(entryOf("", name));
      extra = {};
    }
    const bool hasData = type < '1' || type > '6';  // links and folders have none, whatever they tell
    tar.skip(record + (hasData ? (size + record - 1) / record * record : 0));
  }
  return members;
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

void BLOCKPART::listMembers(char mark, const std::vector<STR>& members, size_t listed, bool flagged) {
  archiveListing += mark;
  addName(fileName, ':', archiveListing);
  archiveListing += ':';
  const auto begin = static_cast<uint32_t>(archiveListing.size());
  listed = std::min(listed, members.size());
  for (size_t i = 0; i < listed; ++i) {
    if (i) archiveListing += ',';
    archiveListing += members[i];
  }
  std::set<std::string_view> known;
  for (TBLOCK rest = archiveListing.block().from(begin); !rest.empty();) {
    const std::string_view ending = extensionOf(TBLOCK::BlockBeforeChar(rest, ',').view(), flagged);
    if (ending.empty()) continue;
    memberExtensions.append(toBlock(ending));
    known.insert(ending);
  }
  // Those of members that aren't listed, each once.
  for (size_t i = listed; i < members.size(); ++i) {
    const std::string_view ending = extensionOf(members[i], flagged);
    if (!ending.empty() && known.insert(ending).second) moreExtensions.append(ending) += ',';
  }
  for (TBLOCK more = moreExtensions.block(); !more.empty();)
    memberExtensions.append(TBLOCK::BlockBeforeChar(more, ','));
}

void BLOCKPART::parseZipPart() {
  if (fileKind != fkZip || parseRarPart()) return;
  const std::vector<STR> members = zipMembers(decodeContent());
  archiveListing.clear();
  listMembers('@', members, kMaxNames, true);
}

bool BLOCKPART::parseRarPart() {
  const TBLOCK content = decodeContent();
  if (content.len < 8 || !content.view().starts_with("Rar!")) return false;
  listMembers('!', rarMembers(content), SIZE_MAX, true);
  return true;
}

void BLOCKPART::parseTarPart() {
  if (fileKind != fkTar || decodeContent().len < 512) return;
  listMembers('!', tarMembers(body), kMaxNames, false);
}

void BLOCKPART::parse7ZipPart() {
  if (fileKind != fk7z) return;
  const TBLOCK content = decodeContent();
  std::vector<STR> members;
  for (const std::string& name : sevenZipNames(content.view(), kMaxMembers))
    members.push_back(entryOf("", toBlock(name)));
  if (members.empty()) {
    // The mark of the names block and its size come before the names.
    const size_t mark = content.view().rfind('\x11');
    const TBLOCK names = content.from(mark == std::string_view::npos ? 1 : static_cast<uint32_t>(mark) + 2);
    if (names.empty()) return;
    members.push_back(entryOf("", first7zName(names).block()));
  }
  listMembers('!', members, 1, false);
}
