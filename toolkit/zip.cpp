#include "toolkit/zip.h"

#include <zlib.h>

#include <algorithm>
#include <cinttypes>
#include <new>

#include "toolkit/dump.h"
#include "toolkit/inflate.h"
#include "toolkit/purse.h"
#include "toolkit/reader.h"

using namespace std::string_view_literals;

namespace {

constexpr auto localHeader = "PK\3\4"sv, centralHeader = "PK\1\2"sv, endRecord = "PK\5\6"sv,
               endRecord64 = "PK\6\6"sv, locator64 = "PK\6\7"sv;
constexpr size_t endRecordSize = 22, centralHeaderSize = 46, localHeaderSize = 30;

constexpr uint64_t missing = 1, incomplete = 2;
constexpr FlagName archiveFlags[] = {{missing, "EOCD missing"}, {incomplete, "EOCD incomplete"}};
constexpr uint64_t encryptedFile = 1, decompressed = 2;
constexpr FlagName entryFlags[] = {{encryptedFile, "encrypted file"}, {decompressed, "decompressed"}};

bool stands(std::string_view data, std::string_view signature, uint64_t offset) {
  return offset < data.size() && data.substr(static_cast<size_t>(offset)).starts_with(signature);
}

// Searched forwards, which is many times faster than backwards.
std::vector<size_t> placesOf(std::string_view data, std::string_view signature) {
  std::vector<size_t> places;
  for (size_t at = 0; (at = data.find(signature, at)) != data.npos; ++at) places.push_back(at);
  return places;
}

// Where an archive says that its directory is.
struct Directory {
  uint64_t end;  // the place of the end record
  uint64_t offset = 0;
  uint64_t size = 0;
};

// Replaces what the end record had no room for.
bool read64(std::string_view data, Directory& directory) {
  if (directory.end < 20 || !stands(data, locator64, directory.end - 20)) return false;
  const auto at = numberAt<uint64_t>(data.data() + directory.end - 12);
  if (!stands(data, endRecord64, at) || data.size() - at < 56) return false;
  const char* record = data.data() + at;
  directory = {at, numberAt<uint64_t>(record + 48), numberAt<uint64_t>(record + 40)};
  return numberAt<uint64_t>(record + 24) == numberAt<uint64_t>(record + 32);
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
// where it should. One that breaks off follows its directory.
bool isEndRecord(std::string_view data, size_t at) {
  if (data.size() - at < endRecordSize) return runBefore(data, at) < at;
  const char* record = data.data() + at;
  const auto size = numberAt<uint32_t>(record + 12), offset = numberAt<uint32_t>(record + 16);
  return at + endRecordSize + numberAt<uint16_t>(record + 20) == data.size() ||
         stands(data, centralHeader, offset) || (size && stands(data, centralHeader, uint64_t{at} - size));
}

// Values that have no room in the header stand in the extra field with the id 1, in this order.
void readExtra64(std::string_view extra, ZipEntry& entry) {
  Reader fields(extra);
  uint16_t id, size;
  std::string_view field;
  while (fields.read(id) && fields.read(size) && fields.read(field, size)) {
    if (id != 1) continue;
    Reader values(field);
    for (uint64_t* value : {&entry.size, &entry.compressedSize, &entry.offset}) {
      if (*value == 0xFFFFFFFF && !values.read(*value)) return;
    }
    return;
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

ZipEntry entryAt(const char* header) {
  ZipEntry entry;
  const size_t nameLength = numberAt<uint16_t>(header + 28);
  const std::string_view name(header + centralHeaderSize, nameLength);
  entry.name = name.substr(0, name.find('\0'));
  readCommon(header + 8, entry);
  entry.offset = numberAt<uint32_t>(header + 42);
  readExtra64({name.data() + nameLength, numberAt<uint16_t>(header + 30)}, entry);
  return entry;
}

// How much of the packed data was used and how much came out.
struct Unpacked {
  size_t in;
  size_t out;
  bool ended = true;  // false when there may be more
  bool sound = true;
};

Unpacked copyStored(std::string_view packed, std::string& out) {
  const size_t size = std::min(packed.size(), out.size());
  std::copy_n(packed.begin(), size, out.begin());
  return {size, size};
}

Unpacked inflateRaw(std::string_view packed, std::string& out) {
  Inflater inflater(packed, -MAX_WBITS);
  const size_t size = inflater.read(out.data(), out.size());
  return {inflater.taken(), size, inflater.ended(), !inflater.damaged()};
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
  bool counted = whole < 12 || count == numberAt<uint16_t>(record.data() + 8);
  Directory directory{end, numberAt<uint32_t>(record.data() + 16), numberAt<uint32_t>(record.data() + 12)};
  if (count == 0xFFFF || directory.offset == 0xFFFFFFFF) counted &= read64(data_, directory);

  uint64_t at = directory.offset;
  if (!stands(data_, centralHeader, at)) {
    // Something stands before the archive, or the offset is lost.
    uint64_t start = directory.end - directory.size;
    if (!stands(data_, centralHeader, start) && whole < endRecordSize) start = runBefore(data_, end);
    if (stands(data_, centralHeader, start)) {
      shift_ = start - at;
      at = start;
    }
  }

  const ZipResult result = readEntries(at);
  return counted ? result : ZipResult::damaged;
}

ZipResult ZipArchive::readEntries(uint64_t at) {
  if (at > data_.size()) return ZipResult::damaged;
  while (at < data_.size() && !stands(data_, endRecord, at) && !stands(data_, endRecord64, at)) {
    const uint64_t size = headerSize(data_, at);
    if (!size || size > data_.size() - at) {
      return entries_.empty() ? ZipResult::damaged : ZipResult::brokenList;
    }
    ZipEntry entry = entryAt(data_.data() + at);
    if (entry.name.empty()) return ZipResult::damaged;
    entries_.push_back(std::move(entry));
    at += size;
  }
  return ZipResult::ok;
}

const ZipEntry* ZipArchive::find(std::string_view name) const {
  const auto entry =
      std::find_if(entries_.begin(), entries_.end(), [&](const ZipEntry& e) { return e.name == name; });
  return entry == entries_.end() ? nullptr : &*entry;
}

void ZipArchive::recover() {
  if (result_ == ZipResult::ok) return;
  std::vector<ZipEntry> entries;
  size_t names = 0;  // bytes of them; where headers are made to overlap they would take much room
  // None hides the next one, whatever it tells of its length.
  for (size_t at = 0; (at = data_.find(localHeader, at)) != data_.npos; at += localHeader.size()) {
    const std::string_view header = data_.substr(at);
    if (header.size() < localHeaderSize || names > data_.size()) break;
    const std::string_view name = header.substr(localHeaderSize, numberAt<uint16_t>(header.data() + 26));
    ZipEntry entry;
    entry.name = name.substr(0, name.find('\0'));
    entry.offset = at;
    readCommon(header.data() + 6, entry);
    if (entry.name.empty() || entry.method > 99) continue;
    names += entry.name.size();
    entries.push_back(std::move(entry));
  }
  shift_ = 0;
  if (entries.size() > entries_.size()) entries_ = std::move(entries);
}

ZipResult ZipArchive::extract(const ZipEntry& entry, Budget& budget, std::string& out, uint64_t most) const {
  out.clear();
  const uint64_t size = std::min(entry.size, most);
  if (!size) return ZipResult::empty;
  if (entry.encrypted || (entry.method != 0 && entry.method != 8)) return ZipResult::unsupported;
  if (size > UINT32_MAX) return ZipResult::overBudget;

  uint64_t at = entry.offset + shift_;
  if (!stands(data_, localHeader, at)) at = entry.offset;
  if (!stands(data_, localHeader, at) || data_.size() - at < localHeaderSize) return ZipResult::damaged;
  const char* header = data_.data() + at;
  at += uint64_t{localHeaderSize} + numberAt<uint16_t>(header + 26) + numberAt<uint16_t>(header + 28);
  if (at >= data_.size() || !entry.compressedSize) return ZipResult::damaged;
  const std::string_view packed =
      data_.substr(static_cast<size_t>(at)).substr(0, std::min<uint64_t>(entry.compressedSize, UINT32_MAX));

  // Packed data that gives little costs time.
  if (!budget.take(std::max<uint64_t>(size, packed.size()))) return ZipResult::overBudget;
  Purse::pay(size);
  out.resize(static_cast<size_t>(size));
  const Unpacked unpacked = entry.method == 0 ? copyStored(packed, out) : inflateRaw(packed, out);
  if (!unpacked.sound || !unpacked.out) {
    out.clear();
    return ZipResult::damaged;
  }
  // The checksum tells nothing about a part.
  if (unpacked.in == entry.compressedSize && (unpacked.ended || unpacked.out < out.size())) {
    const auto* data = reinterpret_cast<const Bytef*>(out.data());
    if (crc32(0, data, static_cast<uInt>(unpacked.out)) != entry.checksum) return ZipResult::damaged;
  }
  entry.extracted = true;
  return ZipResult::ok;
}

std::string ZipArchive::startOf(const ZipEntry& entry) const {
  Budget budget;
  std::string bytes;
  extract(entry, budget, bytes, 8);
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
