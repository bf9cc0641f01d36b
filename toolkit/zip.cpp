#include "toolkit/zip.h"

#include <zlib.h>

#include <algorithm>
#include <cinttypes>
#include <map>
#include <optional>
#include <set>

#include "core/purse.h"
#include "toolkit/coders.h"
#include "toolkit/dump.h"
#include "toolkit/inflate.h"
#include "toolkit/reader.h"
#include "toolkit/search.h"

using namespace std::string_view_literals;

namespace {

constexpr auto localHeader = "PK\3\4"sv, centralHeader = "PK\1\2"sv, endRecord = "PK\5\6"sv,
               endRecord64 = "PK\6\6"sv, locator64 = "PK\6\7"sv;
constexpr size_t endRecordSize = 22, centralHeaderSize = 46, localHeaderSize = 30;

enum Method : uint32_t { kStored = 0, kDeflated = 8, kDeflated64 = 9 };

constexpr uint64_t missing = 1, incomplete = 2;
constexpr FlagName archiveFlags[] = {{missing, "EOCD missing"}, {incomplete, "EOCD incomplete"}};
constexpr uint64_t encryptedFile = 1, decompressed = 2;
constexpr FlagName entryFlags[] = {{encryptedFile, "encrypted file"}, {decompressed, "decompressed"}};

bool stands(std::string_view data, std::string_view signature, uint64_t offset) {
  return offset < data.size() && data.substr(static_cast<size_t>(offset)).starts_with(signature);
}

// Searched forwards, which is many times faster than backwards.
std::vector<size_t> placesOf(std::string_view data, std::string_view signature) {
  constexpr uint64_t kForPlace = 64;
  std::vector<size_t> places;
  for (size_t at = 0; (at = findBytes(data, signature, at)) != data.npos; ++at) {
    Purse::pay(kForPlace);
    places.push_back(at);
  }
  return places;
}

// Where an archive says that its directory is.
struct Directory {
  uint64_t end;  // the place of the end record
  uint64_t offset = 0;
  uint64_t size = 0;
};

// What a further record tells, for which the end record has no room. `counted`: its numbers of entries agree.
std::optional<Directory> read64(std::string_view data, uint64_t end, bool& counted) {
  if (end < 20 || !stands(data, locator64, end - 20)) return {};
  const auto at = numberAt<uint64_t>(data.data() + end - 12);
  if (!stands(data, endRecord64, at) || data.size() - at < 56) return {};
  const char* record = data.data() + at;
  counted = numberAt<uint64_t>(record + 24) == numberAt<uint64_t>(record + 32);
  return Directory{at, numberAt<uint64_t>(record + 48), numberAt<uint64_t>(record + 40)};
}

// The size of the directory's header at `offset`, or 0.
uint64_t headerSize(std::string_view data, uint64_t offset) {
  if (!stands(data, centralHeader, offset) || data.size() - offset < centralHeaderSize) return 0;
  const char* header = data.data() + offset;
  return uint64_t{centralHeaderSize} + numberAt<uint16_t>(header + 28) + numberAt<uint16_t>(header + 30) +
         numberAt<uint16_t>(header + 32);
}

// Where the headers begin that stand without a gap before `end`.
size_t runBefore(std::string_view data, size_t end) {
  const std::vector<size_t> headers = placesOf(data.substr(0, end), centralHeader);
  size_t start = end;
  for (auto at = headers.rbegin(); at != headers.rend(); ++at) {
    if (*at + headerSize(data, *at) == start) start = *at;
  }
  return start;
}

// Whether an end record is one, and not just four bytes like it: its comment ends with the data, or it stands
// where it should, or behind one with more room. One that breaks off follows its directory.
bool isEndRecord(std::string_view data, size_t at) {
  if (data.size() - at < endRecordSize) return runBefore(data, at) < at;
  const char* record = data.data() + at;
  const auto size = numberAt<uint32_t>(record + 12), offset = numberAt<uint32_t>(record + 16);
  return at + endRecordSize + numberAt<uint16_t>(record + 20) == data.size() ||
         (at >= 20 && stands(data, locator64, at - 20)) || stands(data, centralHeader, offset) ||
         (size && stands(data, centralHeader, uint64_t{at} - size));
}

// Reads values that have no room in the header, which stand in this order, and the name that some readers
// show in place of the other one.
void readExtra(std::string_view extra, ZipEntry& entry) {
  constexpr uint16_t large = 1, unicodePath = 0x7075;
  constexpr size_t versionAndChecksum = 5;
  constexpr uint64_t kForName = 300;
  Reader fields(extra);
  uint16_t id, size;
  std::string_view field;
  while (fields.read(id) && fields.read(size) && fields.read(field, size)) {
    if (id == large) {
      Reader values(field);
      for (uint64_t* value : {&entry.size, &entry.compressedSize, &entry.offset}) {
        if (*value == 0xFFFFFFFF && !values.read(*value)) break;
      }
    } else if (id == unicodePath && size > versionAndChecksum) {
      Purse::pay(kForName);
      entry.otherNames.emplace_back(field.substr(versionAndChecksum));
    }
  }
}

// What both kinds of headers have from the flags on.
void readCommon(const char* fields, ZipEntry& entry) {
  entry.encrypted = numberAt<uint16_t>(fields) & 1;
  entry.method = numberAt<uint16_t>(fields + 2);
  entry.checksum = numberAt<uint32_t>(fields + 8);
  entry.compressedSize = numberAt<uint32_t>(fields + 12);
  entry.size = numberAt<uint32_t>(fields + 16);
}

void readNames(std::string_view nameAndExtra, size_t nameLength, ZipEntry& entry) {
  constexpr uint64_t kForEntry = 600;
  Purse::pay(kForEntry + 4 * nameAndExtra.size());
  const std::string_view name = nameAndExtra.substr(0, nameLength);
  entry.name = name.substr(0, name.find('\0'));
  if (entry.name.size() < name.size()) entry.otherNames.emplace_back(name);
  readExtra(nameAndExtra.substr(name.size()), entry);
}

// Adds those that the entry doesn't have yet.
void addOtherNames(std::vector<std::string> names, ZipEntry& entry) {
  std::vector<std::string>& others = entry.otherNames;
  others.reserve(others.size() + names.size());  // its texts mustn't move
  std::set<std::string_view> known(others.begin(), others.end());
  known.insert(entry.name);
  for (std::string& name : names) {
    if (!known.contains(name)) known.insert(others.emplace_back(std::move(name)));
  }
}

// By the directory's header, which is whole.
ZipEntry entryAt(const char* header) {
  ZipEntry entry;
  readCommon(header + 8, entry);
  entry.offset = numberAt<uint32_t>(header + 42);
  const size_t name = numberAt<uint16_t>(header + 28), extra = numberAt<uint16_t>(header + 30);
  readNames({header + centralHeaderSize, name + extra}, name, entry);
  return entry;
}

// Where the data begin behind the header at this place, which may be outside.
size_t behindHeader(std::string_view data, size_t at) {
  const char* header = data.data() + at;
  return at + localHeaderSize + numberAt<uint16_t>(header + 26) + numberAt<uint16_t>(header + 28);
}

// By the header in front of the data.
ZipEntry localEntryAt(std::string_view data, size_t at) {
  ZipEntry entry;
  const char* header = data.data() + at;
  readCommon(header + 6, entry);
  entry.offset = at;
  const size_t name = numberAt<uint16_t>(header + 26), extra = numberAt<uint16_t>(header + 28);
  readNames(data.substr(at + localHeaderSize, name + extra), name, entry);
  return entry;
}

// What the header can't tell may stand behind the data, where `behind` begins.
void readDescriptor(std::string_view behind, ZipEntry& entry) {
  constexpr auto descriptor = "PK\7\x8"sv;
  behind = behind.substr(0, findBytes(behind, localHeader));
  const size_t end = findBytes(behind, descriptor);
  if (end == behind.npos || behind.size() - end < 16) return;
  const char* sums = behind.data() + end + descriptor.size();
  if (numberAt<uint32_t>(sums + 4) != end) return;
  entry.checksum = numberAt<uint32_t>(sums);
  entry.compressedSize = end;
  entry.size = numberAt<uint32_t>(sums + 8);
}

// None of a method that isn't known.
std::optional<std::string> undoOther(uint32_t method, std::string_view packed, uint64_t size) {
  constexpr uint32_t kBzip2 = 12, kLzma = 14, kXz = 95;
  if (method == kBzip2 || method == kXz) return undoCompression(packed, size);
  Reader in(packed);
  uint16_t version, length;
  std::string_view properties;
  if (method != kLzma || !in.read(version) || !in.read(length) || !in.read(properties, length)) return {};
  return undoCoder(0x30101, properties, in.rest(), size);
}

bool hasChecksum(std::string_view data, const ZipEntry& entry) {
  Purse::pay(data.size());
  return crc32(0, reinterpret_cast<const Bytef*>(data.data()), static_cast<uInt>(data.size())) ==
         entry.checksum;
}

// All that a deflated stream holds, whatever its size is said to be, but at most `most` bytes. Answers how
// many packed ones it took, none when it is damaged or goes on.
uint64_t inflateMember(std::string_view packed, uint64_t size, uint64_t most, std::string& out) {
  Inflater inflater(packed, -MAX_WBITS);
  constexpr uint64_t kPiece = 1 << 16, kMostPromised = 64 << 20;
  // Moving what grows costs more than inflating it. Memory that nothing is written to costs nothing.
  makeRoom(out, static_cast<size_t>(std::min({size, kMostPromised, Purse::room() / kForKept})) + 1);
  for (uint64_t wanted = 1, read = 1; read == wanted && out.size() < most;) {
    const size_t before = out.size();
    // Behind the declared size a single byte tells whether there is more.
    wanted = std::min({kPiece, most - before, before < size ? size - before : before == size ? 1 : kPiece});
    Purse::pay(kForKept * wanted);
    makeRoom(out, static_cast<size_t>(wanted));
    out.resize(before + static_cast<size_t>(wanted));
    read = inflater.read(out.data() + before, static_cast<size_t>(wanted));
    out.resize(before + static_cast<size_t>(read));
  }
  if (inflater.damaged()) out.clear();
  return inflater.ended() ? inflater.taken() : 0;
}

// `data` begins with the packed member. Its sizes may be wrong.
ZipResult unpack(std::string_view data, const ZipEntry& entry, uint32_t method, uint64_t most,
                 std::string& out) {
  const uint64_t size = std::min(entry.size, most);
  const std::string_view packed =
      data.substr(0, static_cast<size_t>(std::min<uint64_t>(entry.compressedSize, UINT32_MAX)));
  bool isWhole = false;
  switch (method) {
    case kStored:
      out = packed.substr(0, static_cast<size_t>(std::min<uint64_t>(size, packed.size())));
      Purse::pay(kForKept * out.size());
      isWhole = out.size() == entry.compressedSize;
      break;
    case kDeflated:
    case kDeflated64:  // differs only in its longest repetitions
      isWhole = inflateMember(data, size, most, out) == entry.compressedSize && entry.compressedSize;
      break;
    default:
      std::optional<std::string> other = undoOther(method, packed, size);
      if (!other) return ZipResult::unsupported;
      out = std::move(*other);
      isWhole = size == entry.size;
  }
  if (out.empty()) return entry.size ? ZipResult::damaged : ZipResult::empty;
  // The checksum tells nothing about a part.
  const bool isSound = !isWhole || hasChecksum(out, entry);
  if (out.size() < size) {
    Purse::pay(kForKept * (size - out.size()));
    makeRoom(out, static_cast<size_t>(size) - out.size());
    out.resize(static_cast<size_t>(size));
  }
  return isSound ? ZipResult::ok : ZipResult::damaged;
}

const char* methodName(uint32_t method) {
  switch (method) {
    case 0:
      return "raw";
    case 8:
      return "deflate";
    case 12:
      return "bzip2";
    case 14:
      return "lzma";
    case 99:
      return "aes";
    default:
      return "unknown";
  }
}

}  // namespace

ZipArchive::ZipArchive(std::string_view data) : data_(data) {
  result_ = list();
}

ZipResult ZipArchive::list() {
  const std::vector<size_t> ends = placesOf(data_, endRecord);
  if (ends.empty()) {
    flags_ = missing;
    return ZipResult::damaged;
  }
  const auto sound =
      std::find_if(ends.rbegin(), ends.rend(), [&](size_t at) { return isEndRecord(data_, at); });
  const size_t end = sound == ends.rend() ? ends.back() : *sound;
  // A record that breaks off counts as if zeros followed.
  std::string record(data_.substr(end, endRecordSize));
  const size_t whole = record.size();
  record.resize(endRecordSize);
  if (whole < endRecordSize) flags_ = incomplete;

  const auto count = numberAt<uint16_t>(record.data() + 10);
  // Most readers list an archive whose numbers of entries differ.
  bool counted = whole < 12 || count == numberAt<uint16_t>(record.data() + 8), counted64 = true;
  std::vector<Directory> directories{
      {end, numberAt<uint32_t>(record.data() + 16), numberAt<uint32_t>(record.data() + 12)}};
  const bool needs64 = count == 0xFFFF || directories[0].offset == 0xFFFFFFFF;
  const std::optional<Directory> large = read64(data_, end, counted64);
  if (needs64) counted &= large && counted64;
  // Some readers go by the one, some by the other, whatever the first tells.
  if (large) directories.insert(needs64 ? directories.begin() : directories.end(), *large);

  ZipResult result = ZipResult::damaged;
  std::vector<uint64_t> read;
  for (const Directory& directory : directories) {
    // The first place is wrong when something stands before the archive.
    std::vector<uint64_t> places{directory.offset, directory.end - directory.size};
    if (whole < endRecordSize) places.push_back(runBefore(data_, end));
    std::erase_if(places, [&](uint64_t at) { return !stands(data_, centralHeader, at); });
    if (places.empty()) places.push_back(directory.offset);
    for (const uint64_t at : places) {
      if (std::ranges::find(read, at) != read.end()) continue;
      read.push_back(at);
      const ZipResult next = readEntries(at, at - directory.offset);
      if (read.size() == 1 || result == ZipResult::damaged) result = next;
    }
  }
  return counted ? result : ZipResult::damaged;
}

// `shift`: bytes before the archive's own start.
ZipResult ZipArchive::readEntries(uint64_t at, uint64_t shift) {
  if (at > data_.size()) return ZipResult::damaged;
  bool isNamed = true;
  while (at < data_.size() && !stands(data_, endRecord, at) && !stands(data_, endRecord64, at)) {
    const uint64_t size = headerSize(data_, at);
    if (!size || size > data_.size() - at) {
      return entries_.empty() ? ZipResult::damaged : ZipResult::brokenList;
    }
    ZipEntry entry = entryAt(data_.data() + at);
    if (stands(data_, localHeader, entry.offset + shift)) entry.offset += shift;
    isNamed &= !entry.name.empty();
    if (!entry.name.empty()) entries_.push_back(std::move(entry));
    at += size;
  }
  return isNamed ? ZipResult::ok : ZipResult::damaged;
}

const ZipEntry* ZipArchive::find(std::string_view name) const {
  const auto entry =
      std::find_if(entries_.begin(), entries_.end(), [&](const ZipEntry& e) { return e.name == name; });
  return entry == entries_.end() ? nullptr : &*entry;
}

void ZipArchive::recover() {
  std::map<uint64_t, size_t> listed;  // by their places
  for (size_t i = 0; i < entries_.size(); ++i) listed.emplace(entries_[i].offset, i);
  for (size_t at = 0; (at = findBytes(data_, localHeader, at)) != data_.npos;) {
    const size_t left = data_.size() - at;
    if (left < localHeaderSize) break;
    if (numberAt<uint16_t>(data_.data() + at + 26) > left - localHeaderSize) {
      at += localHeader.size();
      continue;
    }
    ZipEntry entry = localEntryAt(data_, at);
    const auto found = listed.find(at);
    const size_t data = std::min(behindHeader(data_, at), data_.size());
    const bool isDescribed = numberAt<uint16_t>(data_.data() + at + 6) & 8;  // behind the data
    // Only what the directory and the header agree on is passed over: else none hides the next one.
    at += localHeader.size();
    if (found != listed.end()) {
      ZipEntry& known = entries_[found->second];
      entry.otherNames.push_back(std::move(entry.name));
      addOtherNames(std::move(entry.otherNames), known);
      const bool isAgreed =
          known.compressedSize == entry.compressedSize || (isDescribed && !entry.compressedSize);
      // Some programs go by the sizes here.
      if (entry.size != UINT32_MAX) known.size = std::max(known.size, entry.size);
      if (result_ == ZipResult::ok && isAgreed && known.compressedSize <= data_.size() - data)
        at = data + static_cast<size_t>(known.compressedSize);
    } else if (!entry.name.empty() && entry.method <= 99) {
      if (!entry.compressedSize) readDescriptor(data_.substr(data), entry);
      entries_.push_back(std::move(entry));
    }
  }
}

ZipResult ZipArchive::extract(const ZipEntry& entry, std::string& out, uint64_t most) const {
  out.clear();
  if (!most || (!entry.size && entry.method == kStored)) return ZipResult::empty;
  const bool isThere =
      stands(data_, localHeader, entry.offset) && data_.size() - entry.offset >= localHeaderSize;
  const size_t at = isThere ? behindHeader(data_, static_cast<size_t>(entry.offset)) : data_.size();
  const auto other = isThere ? numberAt<uint16_t>(data_.data() + entry.offset + 8) : entry.method;
  // Programs go by one of the two headers. The checksum of the whole tells which is right.
  const bool isDoubtful = entry.encrypted || other != entry.method;
  if (isDoubtful && most < UINT64_MAX) {
    const ZipResult result = extract(entry, out);
    out.resize(static_cast<size_t>(std::min<uint64_t>(out.size(), most)));
    return result;
  }
  if (std::min(entry.size, most) > UINT32_MAX) return ZipResult::tooLarge;
  if (at >= data_.size()) return entry.encrypted ? ZipResult::unsupported : ZipResult::damaged;

  const std::string_view packed = data_.substr(at);
  ZipResult result = unpack(packed, entry, entry.method, most, out);
  if (isDoubtful && !hasChecksum(out, entry)) {
    std::string second;
    if (other != entry.method) unpack(packed, entry, other, most, second);
    if (!second.empty() && hasChecksum(second, entry)) {
      out = std::move(second);
      result = ZipResult::ok;
    } else if (entry.encrypted) {
      out.clear();
      result = ZipResult::unsupported;
    }
  }
  if (result == ZipResult::ok) entry.extracted = true;
  return result;
}

std::string ZipArchive::startOf(const ZipEntry& entry) const {
  std::string bytes;
  extract(entry, bytes, 8);
  return bytes;
}

void ZipArchive::print(Dump& out, const char* name) const {
  out.line(false, "zip file info");
  const Indented inner(out);
  out.line(true, "filename: %s", name);
  out.flags("flags: ", flags_, archiveFlags);
  out.line(true, "compressed files (%zu)", entries_.size());
  size_t extracted = 0;
  for (const ZipEntry& e : entries_) {
    extracted += e.extracted;
    out.line(true, "%s", e.name.c_str());
    const Indented innermost(out);
    out.flags("flags: ", (e.encrypted ? encryptedFile : 0) | (e.extracted ? decompressed : 0), entryFlags);
    out.line(true, "size: %" PRIu64 " uncompressed, %" PRIu64 " compressed", e.size, e.compressedSize);
    out.line(true, "compression method: %s", methodName(e.method));
  }
  out.line(true, "decompressed files: %zu", extracted);
}
