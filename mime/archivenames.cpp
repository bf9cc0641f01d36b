// Names of the members of an archive, read from its headers; no member is unpacked.
#include <algorithm>
#include <charconv>
#include <numeric>
#include <optional>
#include <set>
#include <vector>

#include "core/compare.h"
#include "core/numbers.h"
#include "core/purse.h"
#include "mime/blockpart.h"
#include "toolkit/coders.h"
#include "toolkit/reader.h"
#include "toolkit/sevenzip.h"
#include "toolkit/zip.h"

namespace {

constexpr size_t kMaxNames = 20;  // in a listing
// Stands for names that nobody sees without a password, that are packed in a way of their own, or that cost
// too much.
constexpr const char* kSecretNames = "?.secret";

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

void addMember(const char* flag, std::string_view name, std::vector<STR>& members) {
  constexpr uint64_t kForMember = 400, kForByte = 16;  // rules search the names
  Purse::pay(kForMember + kForByte * name.size());
  if (!name.empty()) members.push_back(entryOf(flag, toBlock(name)));
}

// What follows the last dot, but for those at the end, which Windows drops. Without a dot, all of an entry
// that begins with a flag.
std::string_view extensionOf(std::string_view entry, bool flagged) {
  entry = entry.substr(0, entry.find_last_not_of(" .") + 1);
  const size_t dot = entry.rfind('.');
  if (dot == entry.npos && !flagged) return {};
  return entry.substr(dot + 1);
}

// Appends the members of an archive, behind them those of archives among them. Answers how many are its own.
size_t addZipMembers(std::string_view content, std::vector<STR>& members, int depth = 0) {
  constexpr int kDeepest = 5;  // archives within archives
  ZipArchive archive(content);
  archive.recover();
  for (const ZipEntry& entry : archive.entries()) {
    const char* const flag = entry.method ? "1" : "0";
    addMember(flag, entry.name, members);
    for (const std::string& name : entry.otherNames) addMember(flag, name, members);
  }
  const size_t own = members.size();
  for (const ZipEntry& entry : archive.entries()) {
    if (depth == kDeepest || !syntax::isSame(toBlock(extensionOf(entry.name, false)), "zip")) continue;
    const bool isEnough = Purse::payHalfFor([&] {
      std::string inner;
      archive.extract(entry, inner);
      addZipMembers(inner, members, depth + 1);
    });
    if (!isEnough) Purse::tellShort();
  }
  return own;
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

std::vector<STR> rar5Members(std::string_view archive) {
  constexpr uint64_t fileType = 2, encryptionType = 4, hasExtra = 1, hasData = 2;
  std::vector<STR> members;
  Reader rar(archive, 8);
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
    if (type == fileType && readRar5Name(fields, name)) addMember("1", name, members);
    if (type == encryptionType) addMember("1", kSecretNames, members);
    if (!rar.skip(data)) break;
  }
  return members;
}

// Undoes the form of RAR 4 for names with letters beyond ASCII: two bits tell how each is made, perhaps from
// the `plain` name that stands in front of it. Those beyond Latin-1 become "?".
std::string unicodeName(std::string_view plain, std::string_view packed) {
  std::string name;
  Reader in(packed);
  uint8_t high = 0, kinds = 0, byte = 0;
  if (!in.read(high)) return {};
  const auto add = [&](uint32_t low, uint32_t page) { name += page ? '?' : static_cast<char>(low); };
  for (int left = 0; name.size() <= UINT16_MAX; kinds = static_cast<uint8_t>(kinds << 2), --left) {
    if (!left) {
      if (!in.read(kinds)) break;
      left = 4;
    }
    const int kind = kinds >> 6;
    uint8_t second = 0;
    if (!in.read(byte) || (kind == 2 && !in.read(second))) break;
    if (kind < 3) {
      add(byte, kind == 1 ? high : second);
      continue;
    }
    const bool isMoved = byte & 0x80;
    if (isMoved && !in.read(second)) break;
    for (int count = (byte & 0x7F) + 2; count && name.size() < plain.size(); --count)
      add(static_cast<uint8_t>(plain[name.size()] + second), isMoved ? high : 0);
  }
  return name;
}

std::vector<STR> rar4Members(std::string_view archive) {
  constexpr uint8_t firstType = 0x72, archiveType = 0x73, fileType = 0x74;
  constexpr uint16_t hasData = 0x8000, isLarge = 0x100, isUnicode = 0x200, hasSecretNames = 0x80;
  std::vector<STR> members;
  for (Reader rar(archive, 7);;) {
    Reader fields(rar.rest());
    uint16_t checksum, flags, size, nameSize;
    uint8_t type;
    uint32_t packed = 0, high = 0;
    if (!fields.read(checksum) || !fields.read(type) || !fields.read(flags) || !fields.read(size) ||
        type < firstType || size < 7)
      break;
    if ((flags & hasData || type == fileType) && !fields.read(packed)) break;
    if (type == archiveType && flags & hasSecretNames) {
      addMember("1", kSecretNames, members);
      break;
    }
    if (type == fileType) {
      std::string_view name;
      Reader file(rar.rest(), 26);
      if (!file.read(nameSize) || !file.skip(4) || (flags & isLarge && (!file.read(high) || !file.skip(4))) ||
          !file.read(name, nameSize))
        break;
      const size_t end = flags & isUnicode ? name.find('\0') : name.npos;
      addMember("1", name.substr(0, end), members);
      if (end != name.npos) {
        const std::string other = unicodeName(name.substr(0, end), name.substr(end + 1));
        if (other != name.substr(0, end)) addMember("1", other, members);
      }
    }
    if (!rar.skip(uint64_t{high} << 32 | packed) || !rar.skip(size)) break;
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

constexpr uint32_t kTarRecord = 512;

// Whether a text begins with the checksum of a header, in which its own eight bytes count as blanks.
bool isTarHeader(TBLOCK text) {
  constexpr uint32_t at = 148, length = 8;
  if (text.len < kTarRecord) return false;
  const TBLOCK record = text.first(kTarRecord);
  const std::string_view digits = record.first(at + length).from(at).leftTrimmed().view();
  uint32_t expected = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), expected, 8);
  if (error != std::errc() || !expected) return false;
  uint32_t sum = length * ' ', negative = 0;
  for (const TBLOCK bytes : {record.first(at), record.from(at + length)}) {
    sum = std::accumulate(bytes.begin(), bytes.end(), sum);
    negative += static_cast<uint32_t>(std::ranges::count_if(bytes, [](uint8_t c) { return c > 127; }));
  }
  return expected == sum || expected == sum - 256 * negative;  // as old programs add signed bytes
}

// What precedes a member whose name or size has no room in its header.
struct TarExtra {
  std::vector<std::string> names;  // programs go by one of them
  std::optional<uint64_t> size;

  void addName(TBLOCK name) {
    constexpr uint64_t kForName = 200;
    Purse::pay(kForName);
    names.emplace_back(TBLOCK::BlockBeforeChar(name, 0).rightTrimmed().view());
  }
  // Reads lines like "20 path=folder/name\n", each behind its own length.
  void read(TBLOCK lines) {
    constexpr uint64_t kForLine = 32;
    while (!lines.empty()) {
      const auto length = static_cast<uint32_t>(std::clamp(toInt32(lines.view()), 0, INT32_MAX));
      if (!length || length > lines.len) break;
      Purse::pay(kForLine);
      TBLOCK line = lines.first(length - 1).leftTrimmed();
      lines.advance(length);
      TBLOCK::BlockBeforeChar(line, ' ');
      const std::string_view key = TBLOCK::BlockBeforeChar(line, '=').view();
      if (key == "path" || key == "GNU.sparse.name") addName(line);
      if (key == "size") size = static_cast<uint64_t>(std::max<int64_t>(0, toInt64(line.view())));
    }
  }
};

// Lists the members of an archive that comes in pieces, of which it keeps nothing but names.
class TarReader {
 public:
  // A header counts only when more follows it.
  void read(std::string_view piece) {
    while (!piece.empty()) {
      if (record_.size() == kTarRecord) {
        readRecord(toBlock(record_));
        record_.clear();
      }
      const size_t length = std::min(kTarRecord - record_.size(), piece.size());
      record_ += piece.substr(0, length);
      piece.remove_prefix(length);
    }
  }
  // Whether it began with a header, and whether it still may.
  bool isTar() const { return at_ ? isTar_ : isTarHeader(toBlock(record_)); }
  bool mayBeTar() const { return isTar() || (!at_ && record_.size() < kTarRecord); }
  const std::vector<STR>& members() const { return members_; }

 private:
  void readRecord(TBLOCK record) {
    const bool isHeader = isTarHeader(record);
    if (!at_) isTar_ = isHeader;
    const uint64_t at = at_++;
    if (at == next_ || isHeader)
      readHeader(record, at);
    else if (textLeft_)
      addText(record);
  }
  void addText(TBLOCK record) {
    record = record.first(static_cast<uint32_t>(std::min<uint64_t>(record.len, textLeft_)));
    Purse::pay(kForText * record.len);
    text_ += record.view();
    textLeft_ -= record.len;
  }
  // What stood behind the last header, if that was no member's.
  void readText() {
    const TBLOCK text = toBlock(text_);
    if (textType_ == 'L') extra_.addName(text);
    if (textType_ == 'x' || textType_ == 'X') extra_.read(text);
    if (textType_ == 'g') common_.read(text);
    text_.clear();
    textType_ = 0;
    textLeft_ = 0;
  }
  void readHeader(TBLOCK header, uint64_t at) {
    readText();
    const char type = static_cast<char>(header[156]);
    const uint64_t size = extra_.size.value_or(tarSize(header.from(124).first(12)));
    if (type == 'L' || type == 'x' || type == 'X' || type == 'g') {
      textType_ = type;
      textLeft_ = size;
    } else if (type != 'K') {  // where a link leads
      addNames(header.first(100).rightTrimmed());
      extra_ = {};
    }
    const bool hasData = type < '1' || type > '6';  // links and folders have none, whatever they tell
    if (at >= next_) next_ = at + 1 + (hasData ? size / kTarRecord + (size % kTarRecord != 0) : 0);
  }
  void addNames(TBLOCK own) {
    own = TBLOCK::BlockBeforeChar(own, 0);
    bool isWhole = true;
    for (const TarExtra* extra : {&extra_, &common_})
      for (const std::string& name : extra->names) {
        isWhole &= !name.starts_with(own.view());
        addMember("", name, members_);
      }
    if (isWhole) addMember("", own.rightTrimmed().view(), members_);
  }

  static constexpr uint64_t kForText = 16;
  std::string record_;  // the last one, perhaps not whole yet
  uint64_t at_ = 0;     // records that were read
  uint64_t next_ = 0;   // the next header by what the last one tells: other programs may find another
  bool isTar_ = false;
  TarExtra extra_, common_;
  std::string text_;
  char textType_ = 0;
  uint64_t textLeft_ = 0;
  std::vector<STR> members_;
};

// Of a single file that is packed: that of the archive without its ending, and the one that gzip keeps.
std::vector<STR> packedNames(TBLOCK fileName, std::string_view content) {
  constexpr uint8_t hasExtra = 4, hasName = 8;
  std::vector<STR> names;
  const std::string_view shown = fileName.view().substr(0, fileName.view().rfind('.'));
  addMember("", shown, names);
  Reader header(content, 3);
  uint8_t flags;
  uint16_t extra = 0;
  std::string_view name;
  if (content.starts_with('\x1F') && header.read(flags) && flags & hasName && header.skip(6) &&
      (!(flags & hasExtra) || (header.read(extra) && header.skip(extra))) && header.readTerminated(name) &&
      name != shown)
    addMember("", name, names);
  return names;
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
  std::vector<STR> members;
  const size_t own = addZipMembers(decodeContent().view(), members);
  archiveListing.clear();
  listMembers('@', members, std::min(own, kMaxNames), true);
}

bool BLOCKPART::parseRarPart() {
  std::string_view content = decodeContent().view();
  // Programs pass over what stands before it.
  if (syntax::isSame(extension, "rar"))
    content.remove_prefix(std::min(content.find("Rar!\x1A\7"), content.size()));
  if (content.size() < 8 || !content.starts_with("Rar!")) return false;
  const bool isNewer = content.starts_with("Rar!\x1A\7\1");
  listMembers('!', isNewer ? rar5Members(content) : rar4Members(content), SIZE_MAX, true);
  return true;
}

void BLOCKPART::parseTarPart() {
  if (!mayHoldTar(fileKind)) return;
  const TBLOCK content = decodeContent();
  TarReader tar;
  bool isPacked = false, isTar = false;
  try {
    // Programs unpack it whatever its name is.
    isPacked = undoCompression(content.view(), [&](std::string_view piece) {
      tar.read(piece);
      return tar.mayBeTar();
    });
    isTar = isPacked ? tar.isTar() : content.len >= kTarRecord && (fileKind == fkTar || isTarHeader(content));
    if (isTar && !isPacked) tar.read(content.view());
  } catch (const Purse::Empty&) {  // the names found until then are told
    if (tar.isTar()) listMembers('!', tar.members(), kMaxNames, false);
    throw;
  }
  if (isTar) {
    listMembers('!', tar.members(), kMaxNames, false);
  } else if (isPacked) {
    listMembers('!', packedNames(fileName, content.view()), kMaxNames, false);
    memberExtensions.append(extension);  // a packed file is no archive
  }
}

void BLOCKPART::parse7ZipPart() {
  if (fileKind != fk7z) return;
  const TBLOCK content = decodeContent();
  std::vector<STR> members;
  try {
    if (const auto names = sevenZipNames(content.view()))
      for (const std::string& name : *names) addMember("", name, members);
    else
      addMember("", kSecretNames, members);
  } catch (const Purse::Empty&) {
    members.push_back(entryOf("", toBlock(std::string_view(kSecretNames))));
    listMembers('!', members, 1, false);
    throw;
  }
  if (members.empty()) {
    // The mark of the names block and its size come before the names.
    const size_t mark = content.view().rfind('\x11');
    const TBLOCK names = content.from(mark == std::string_view::npos ? 1 : static_cast<uint32_t>(mark) + 2);
    if (names.empty()) return;
    members.push_back(entryOf("", first7zName(names).block()));
  }
  listMembers('!', members, 1, false);
}
