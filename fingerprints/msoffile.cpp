/*
 * Reads compound files: a header, a table that links sectors to chains, a directory, and streams
 * in ordinary or short sectors. open must succeed before read is called, since it builds
 * everything in order: the header gives the sector size, the sector table makes chains readable,
 * and chains lead to the short sectors' table, the directory and the short data. Table parts and
 * entries are pointers into the file, while streams are copied. Each chain passes checkChain
 * before it is followed, which bounds its length and keeps its links inside the table.
 */
#include "fingerprints/msoffile.h"

#include <algorithm>

#include "core/purse.h"
#include "toolkit/filetype.h"

namespace {

constexpr size_t kHeaderSize = 512, kEntrySize = 128, kShortSector = 64;
constexpr uint32_t kCutoff = 4096;  // smaller streams lie in short sectors
// With sectors of 512 bytes this limits a stream to about 5 MB.
constexpr uint32_t kLongestChain = 10000;
constexpr uint32_t kEndOfChain = 0xFFFFFFFE, kUnused = 0xFFFFFFFF;

// Such numbers are marks: of the end, or of sectors that no chain may have.
bool isMark(uint32_t id) {
  return id >> 31;
}

}  // namespace

std::string MsofFile::Entry::name() const {
  std::string name;
  // Takes every second byte of the 64 and stops at the first that is zero, so a character above
  // 255 is reduced to its low byte. Use isNamed where that matters.
  for (size_t i = 0; i < 64 && bytes_[i]; i += 2) name += bytes_[i];
  return name;
}

bool MsofFile::Entry::isNamed(std::u16string_view name) const {
  const auto unit = [this](size_t i) { return numberAt<uint16_t>(bytes_ + 2 * i); };
  for (size_t i = 0; i < name.size(); ++i) {
    if (unit(i) != name[i]) return false;
  }
  // The zero behind the name must match too, or a longer name with the same start would pass. It
  // has to lie within the 64 bytes, so `name` may have up to 31 characters.
  return !unit(name.size());
}

std::string_view MsofFile::Sectors::at(uint32_t id) const {
  // Computed in 64 bits, as a large id times the size would overflow 32. The result is empty
  // behind the end of the file and shorter than a sector at a broken end.
  const uint64_t offset = first + uint64_t{id} * size;
  return offset < bytes.size() ? bytes.substr(static_cast<size_t>(offset), size) : std::string_view();
}

MsofFile::MsofFile(std::string_view file, bool strict)
    : strict_(strict), header_(file.substr(0, kHeaderSize)) {
  // Padded with zeros so that header() can read any field of a short file without a check.
  header_.resize(kHeaderSize);
  sectors_.bytes = file;
}

const char* MsofFile::open() {
  if (const char* token = checkHeader()) return token;
  // The header fills one whole sector, so sector 0 begins at 512 or 4096. checkHeader has made
  // sure that the shift is 9 or 12.
  sectors_.size = sectors_.first = size_t{1} << header<uint16_t>(30);
  // 128 or 1024 ids. The table of the short sectors lies in ordinary sectors too, so its parts are
  // as long.
  sectors_.perPart = shortSectors_.perPart = static_cast<uint32_t>(sectors_.size / sizeof(uint32_t));
  if (const char* token = readTable()) return token;
  if (!listSectors(header<uint32_t>(60), shortSectors_.table)) return ":BAD-SSAT";

  std::vector<const char*> directory;
  if (!listSectors(header<uint32_t>(48), directory)) return ":BAD-DIR";
  for (const char* entries : directory) {
    // Four or 32 entries in a sector. Unused ones are kept as well; users filter by type.
    for (size_t at = 0; at < sectors_.size; at += kEntrySize) entries_.emplace_back(entries + at);
  }
  const auto root = std::ranges::find_if(entries_, &Entry::isRoot);
  // The chain of the root entry holds the short sectors, one behind the other.
  if (root == entries_.end() || !readChain(sectors_, root->start(), shortData_)) return ":BAD-SHORTSTREAM";
  // A view into shortData_, which must not change from here on. A copy of the object would still
  // look into the original's string.
  shortSectors_.bytes = shortData_;
  shortSectors_.size = kShortSector;
  return nullptr;
}

const char* MsofFile::checkHeader() const {
  if (fileType(header_) != FileType::compound) return ":BAD-MAGIC";
  // The 16 bytes from 8 on must be zero. If all the rest is, the search gives npos, which passes.
  if (header_.find_first_not_of('\0', 8) < 24) return ":BAD-CLSID";
  if (header<uint16_t>(28) != 0xFFFE) return ":BAD-BO";
  const auto minor = header<uint16_t>(24), major = header<uint16_t>(26), sectorShift = header<uint16_t>(30);
  if (major == 3) {
    if (minor != 0x3E && minor != 0x3B) return ":BAD-mV3";
    if (sectorShift != 9) return ":BAD-SectorShift3";
    if (header<uint32_t>(40)) return ":BAD-NumDS3";
  } else if (major == 4) {
    if (minor != 0x3E) return ":BAD-mV4";
    if (sectorShift != 12) return ":BAD-SectorShift4";
  } else {
    return ":BAD-MV";
  }
  if (header<uint16_t>(32) != 6) return ":BAD-MiniSectorShift";
  if (header<uint32_t>(56) != kCutoff) return ":BAD-MiniStreamCutoffSize";
  return nullptr;
}

// The table of the file's sectors lies in sectors that the header lists, and from the 110th on a chain of
// lists.
const char* MsofFile::readTable() {
  constexpr uint32_t inHeader = 109;
  const uint32_t perList = sectors_.perPart - 1, lists = header<uint32_t>(72);
  // Keeps the product below from overflowing. With sectors of 512 bytes up to 16512 lists are
  // accepted.
  if (lists > UINT32_MAX / (4 * sectors_.size) / perList) return ":BIG";

  const auto add = [this](uint32_t id) -> const char* {
    const std::string_view part = sectors_.at(id);
    if (part.size() < sectors_.size) return ":BAD-SAT";
    // No sound table has more parts than the file has sectors. This stops lists that repeat
    // themselves.
    if (sectors_.table.size() >= sectors_.bytes.size() / sectors_.size) return ":BIG";
    sectors_.table.push_back(part.data());
    return nullptr;
  };
  uint32_t listed = 0;
  while (listed < inHeader && header<uint32_t>(76 + 4 * listed) != kUnused) ++listed;
  for (uint32_t i = 0; i < listed; ++i) {
    const auto id = header<uint32_t>(76 + 4 * i);
    if (isMark(id)) break;
    if (const char* token = add(id)) return token;
  }

  const uint32_t room = listed + perList * lists;
  auto list = header<uint32_t>(68);
  for (uint32_t n = 0; n < lists && !isMark(list); ++n) {
    if (n == kLongestChain) return ":BIG";
    const std::string_view ids = sectors_.at(list);
    if (ids.size() < sectors_.size) return ":BAD-SAT";
    for (uint32_t i = 0; i < perList; ++i) {
      const auto id = numberAt<uint32_t>(ids.data() + size_t{i} * 4);
      // The ids are listed without gaps, so the first mark ends the table and not just this list.
      if (isMark(id)) return nullptr;
      if (sectors_.table.size() == room) return ":BAD-SAT";
      if (const char* token = add(id)) return token;
    }
    // The last number of a list isn't part of the table but names the next list.
    list = numberAt<uint32_t>(ids.data() + size_t{perList} * 4);
  }
  return nullptr;
}

// Whether a chain stays in the table and ends.
bool MsofFile::checkChain(const Sectors& sectors, uint32_t start) {
  // A chain may be empty, but then it must say so with the proper mark.
  if (isMark(start)) return start == kEndOfChain;
  const uint32_t longest = std::min(sectors.linkCount(), kLongestChain);
  uint32_t count = 0;
  for (uint32_t id = start; !isMark(id); id = sectors.after(id)) {
    // The range is checked before `after` uses the id as an index. A chain with more links than
    // the table has must have come back to an earlier sector.
    if (id >= sectors.linkCount() || ++count > longest) return false;
    Purse::pay(4);
  }
  return true;
}

// The sectors of a chain, in place. All must be whole.
bool MsofFile::listSectors(uint32_t start, std::vector<const char*>& sectors) {
  if (!checkChain(sectors_, start)) return false;
  for (uint32_t id = start; !isMark(id); id = sectors_.after(id)) {
    const std::string_view bytes = sectors_.at(id);
    if (bytes.size() < sectors_.size) return false;
    sectors.push_back(bytes.data());
  }
  return true;
}

bool MsofFile::readChain(const Sectors& sectors, uint32_t start, std::string& data) {
  data.clear();
  if (!checkChain(sectors, start)) return false;
  for (uint32_t id = start; !isMark(id); id = sectors.after(id)) {
    const std::string_view bytes = sectors.at(id);
    const bool whole = bytes.size() == sectors.size;
    // A sector wholly behind the end fails for lenient readers too. On failure `data` may hold the
    // sectors read so far.
    if (bytes.empty() || (strict_ && !whole)) return false;
    Purse::pay(bytes.size());
    data += bytes;
    if (!whole) {
      // Keeps the promise that data consists of whole sectors. Just the file's last sector can be
      // cut, so the rest of the chain is given up.
      data.append(sectors.size - bytes.size(), '\0');
      break;
    }
  }
  return true;
}

bool MsofFile::read(const Entry& entry, Stream& stream) {
  stream.size = entry.size();
  // A stream of 100 bytes takes two short sectors: data has 128 bytes and content() 100. Without
  // short data even small streams are looked for in ordinary sectors.
  const bool isShort = stream.size < kCutoff && !shortData_.empty();
  return readChain(isShort ? shortSectors_ : sectors_, entry.start(), stream.data);
}
