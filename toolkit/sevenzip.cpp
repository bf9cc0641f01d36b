#include "toolkit/sevenzip.h"

#include <lzma/LzmaDec.h>

#include <algorithm>
#include <cstdlib>
#include <new>

#include "toolkit/lzma2.h"
#include "toolkit/purse.h"
#include "toolkit/reader.h"

using namespace std::string_view_literals;

namespace {

constexpr size_t kStartHeader = 32;
constexpr size_t kMostFolders = 100'000;
constexpr char kPackedHeader = 23;

// What begins a part of a header, or ends it.
enum Id : uint64_t {
  kEnd = 0,
  kHeader = 1,
  kProperties = 2,
  kOtherStreams = 3,
  kStreams = 4,
  kFiles = 5,
  kPacked = 6,
  kFolders = 7,
  kSubStreams = 8,
  kSizes = 9,
  kChecksums = 10,
  kFolder = 11,
  kUnpackedSizes = 12,
  kCounts = 13,
  kNames = 17,
};

// Reads fields one after the other. Once one would lie behind the end, `failed` is true and all are 0.
class Fields {
 public:
  explicit Fields(std::string_view data) : reader_(data) {}

  bool failed() const { return failed_; }
  void fail() { failed_ = true; }

  std::string_view bytes(uint64_t count) {
    std::string_view bytes;
    if (failed_ || !reader_.read(bytes, count)) failed_ = true;
    return bytes;
  }
  uint8_t byte() {
    const std::string_view one = bytes(1);
    return one.empty() ? 0 : static_cast<uint8_t>(one[0]);
  }
  // As many bytes follow the first one, the lowest first, as it has high bits set; its others are the
  // highest.
  uint64_t number() {
    const uint8_t first = byte();
    uint64_t value = 0;
    uint32_t shift = 0;
    uint8_t bit = 0x80;
    for (; first & bit; bit >>= 1, shift += 8) value |= uint64_t{byte()} << shift;
    return bit ? value | uint64_t{first & (bit - 1u)} << shift : value;
  }
  // The id of the next part. None when its reader should end.
  bool next(uint64_t& id) {
    id = number();
    return id != kEnd && !failed_;
  }
  void expect(Id id) {
    if (number() != id) failed_ = true;
  }
  // Calls `read` so many times, or until it fails, as each call must read something.
  template <class Read>
  void repeat(uint64_t count, Read read) {
    for (uint64_t i = 0; i < count && !failed_; ++i) read(i);
  }

 private:
  Reader reader_;
  bool failed_ = false;
};

// What is packed together.
struct Folder {
  uint64_t coders = 0, outputs = 0;
  std::string_view method, properties;  // of the last coder
  uint64_t size = 0;                    // of what comes out in the end
  bool hasChecksum = false;
};

struct Streams {
  uint64_t place = 0, size = 0;  // of the first packed stream
  std::vector<Folder> folders;
};

// Passes a list of checksums of which some may be missing. Calls `known` with the numbers of those there are.
template <class Known>
void readChecksums(Fields& fields, uint64_t count, Known known) {
  const bool all = fields.byte();
  uint64_t found = 0;
  uint8_t bits = 0xFF;
  fields.repeat(all ? 0 : count, [&](uint64_t i) {
    if (i % 8 == 0) bits = fields.byte();
    if (!(bits & 0x80 >> i % 8)) return;
    known(i);
    ++found;
  });
  fields.repeat(all ? count : found, [&](uint64_t i) {
    fields.bytes(4);
    if (all) known(i);
  });
}

void readPacked(Fields& fields, Streams& streams) {
  streams.place = fields.number();
  const uint64_t count = fields.number();
  uint64_t id = fields.number();
  if (id == kSizes) {
    fields.repeat(count, [&](uint64_t i) {
      const uint64_t size = fields.number();
      if (!i) streams.size = size;
    });
    id = fields.number();
  }
  if (id == kChecksums) {
    readChecksums(fields, count, [](uint64_t) {});
    id = fields.number();
  }
  if (id != kEnd) fields.fail();
}

Folder readFolder(Fields& fields) {
  Folder folder;
  folder.coders = fields.number();
  uint64_t inputs = 0;
  fields.repeat(folder.coders, [&](uint64_t) {
    const uint8_t flags = fields.byte();
    const bool several = flags & 0x10, hasProperties = flags & 0x20;
    folder.method = fields.bytes(flags & 0xF);
    inputs += several ? fields.number() : 1;
    folder.outputs += several ? fields.number() : 1;
    folder.properties = hasProperties ? fields.bytes(fields.number()) : ""sv;
  });
  const uint64_t bonds = folder.outputs - 1, packed = inputs - bonds;
  fields.repeat(bonds, [&](uint64_t) { fields.number(), fields.number(); });
  if (packed > 1) fields.repeat(packed, [&](uint64_t) { fields.number(); });
  return folder;
}

void readFolders(Fields& fields, std::vector<Folder>& folders) {
  fields.expect(kFolder);
  const uint64_t count = fields.number();
  const bool elsewhere = fields.byte();
  if (elsewhere || count > kMostFolders) return fields.fail();
  fields.repeat(count, [&](uint64_t) { folders.push_back(readFolder(fields)); });
  fields.expect(kUnpackedSizes);
  for (Folder& folder : folders) {
    fields.repeat(folder.outputs, [&](uint64_t) { folder.size = fields.number(); });
  }
  uint64_t id = fields.number();
  if (id == kChecksums) {
    readChecksums(fields, folders.size(), [&](uint64_t i) { folders[i].hasChecksum = true; });
    id = fields.number();
  }
  if (id != kEnd) fields.fail();
}

// Passes what tells of the files in the folders.
void readSubStreams(Fields& fields, const std::vector<Folder>& folders) {
  std::vector<uint64_t> counts(folders.size(), 1);
  uint64_t id = fields.number();
  if (id == kCounts) {
    for (uint64_t& count : counts) count = fields.number();
    id = fields.number();
  }
  if (id == kSizes) {
    for (const uint64_t count : counts) {
      if (count) fields.repeat(count - 1, [&](uint64_t) { fields.number(); });
    }
    id = fields.number();
  }
  if (id == kChecksums) {
    uint64_t unknown = 0;
    for (size_t i = 0; i < counts.size(); ++i) {
      if (counts[i] != 1 || !folders[i].hasChecksum) unknown += counts[i];
    }
    readChecksums(fields, unknown, [](uint64_t) {});
    id = fields.number();
  }
  if (id != kEnd) fields.fail();
}

Streams readStreams(Fields& fields) {
  Streams streams;
  uint64_t id = fields.number();
  if (id == kPacked) {
    readPacked(fields, streams);
    id = fields.number();
  }
  if (id == kFolders) {
    readFolders(fields, streams.folders);
    id = fields.number();
  }
  if (id == kSubStreams) {
    readSubStreams(fields, streams.folders);
    id = fields.number();
  }
  if (id != kEnd) fields.fail();
  return streams;
}

// The header that the streams hold; nothing when it can't be unpacked, or needs more than `room`.
std::string unpack(std::string_view archive, const Streams& streams, uint64_t& room) {
  if (streams.folders.size() != 1) return {};
  const Folder& folder = streams.folders.front();
  std::string_view packed;
  Reader reader(archive, kStartHeader);
  if (!reader.skip(streams.place) || !reader.read(packed, streams.size)) return {};
  constexpr uint64_t least = 1000;  // for the work that each one makes
  if (folder.coders != 1 || folder.size > room || room - folder.size < least) return {};
  room -= folder.size + least;
  if (folder.method == "\0"sv) return std::string(packed);
  std::string out(static_cast<size_t>(folder.size), '\0');
  if (folder.method == "\x21") {
    unpackLzma2(packed, out);
    return out;
  }
  if (folder.method != "\3\1\1") return {};
  const auto* properties = reinterpret_cast<const Byte*>(folder.properties.data());
  CLzmaProps settings;
  if (LzmaProps_Decode(&settings, properties, static_cast<unsigned>(folder.properties.size())) != SZ_OK ||
      settings.lc + settings.lp > 4) {  // larger tables take longer than the header
    return {};
  }
  ISzAlloc allocator = {[](void*, size_t n) { return std::malloc(n); }, [](void*, void* p) { std::free(p); }};
  Purse::pay(kLzmaTables + packed.size() + out.size());
  SizeT written = out.size(), read = packed.size();
  ELzmaStatus status;
  const SRes result =
      LzmaDecode(reinterpret_cast<Byte*>(out.data()), &written, reinterpret_cast<const Byte*>(packed.data()),
                 &read, properties, LZMA_PROPS_SIZE, LZMA_FINISH_ANY, &status, &allocator);
  if (result == SZ_ERROR_MEM) throw std::bad_alloc();
  out.resize(written);
  return out;
}

// UTF-16 texts, each with a zero at its end.
std::vector<std::string> splitNames(std::string_view text, size_t most) {
  std::vector<std::string> names;
  std::string name;
  for (size_t i = 0; i + 1 < text.size() && names.size() < most; i += 2) {
    const auto c = numberAt<uint16_t>(text.data() + i);
    if (c) {
      name += c < 0x100 ? static_cast<char>(c) : '?';
    } else {
      names.push_back(std::move(name));
      name.clear();
    }
  }
  return names;
}

std::vector<std::string> readNames(Fields& fields, size_t most) {
  fields.number();  // of files
  for (uint64_t id; fields.next(id);) {
    const std::string_view property = fields.bytes(fields.number());
    if (id == kNames && property.starts_with('\0')) return splitNames(property.substr(1), most);
  }
  return {};
}

std::vector<std::string> readHeader(std::string_view header, size_t most) {
  Fields fields(header);
  fields.expect(kHeader);
  for (uint64_t id; fields.next(id);) {
    if (id == kFiles) return readNames(fields, most);
    if (id == kProperties) {
      for (uint64_t property; fields.next(property);) fields.bytes(fields.number());
    } else if (id == kStreams || id == kOtherStreams) {
      readStreams(fields);
    } else {
      break;
    }
  }
  return {};
}

}  // namespace

std::vector<std::string> sevenZipNames(std::string_view archive, size_t most) {
  Reader start(archive, 12);
  uint64_t place, size;
  std::string_view header;
  if (!archive.starts_with("7z\xBC\xAF\x27\x1C") || !start.read(place) || !start.read(size)) return {};
  Reader reader(archive, kStartHeader);
  if (!reader.skip(place) || !reader.read(header, size)) return {};

  uint64_t room = 4096 + 32 * uint64_t{archive.size()};  // sound headers take much less
  std::string unpacked;
  while (header.starts_with(kPackedHeader)) {
    Fields fields(header.substr(1));
    unpacked = unpack(archive, readStreams(fields), room);
    header = unpacked;
  }
  return readHeader(header, most);
}
