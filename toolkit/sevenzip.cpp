#include "toolkit/sevenzip.h"

#include <algorithm>

#include "core/purse.h"
#include "toolkit/coders.h"
#include "toolkit/reader.h"

namespace {

constexpr size_t kStartHeader = 32;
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
  std::string_view rest() const { return reader_.rest(); }
  void fail() { failed_ = true; }

  std::string_view bytes(uint64_t count) {
    Purse::pay(8);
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

struct Coder {
  uint64_t method;
  std::string_view properties;
  uint64_t inputs, outputs;
  uint64_t size = 0;  // of what comes out
};

// What is kept of each folder, coder or stream, and a multiple of it: memory is dearer than time.
constexpr uint64_t kForFolder = 300, kForCoder = 250, kForStream = 32;

// What is packed together.
struct Folder {
  std::vector<Coder> coders;
  std::vector<std::pair<uint64_t, uint64_t>> bonds;  // inputs of coders, and the outputs that they take
  uint64_t packed;                                   // streams
  bool hasChecksum = false;
};

struct Streams {
  uint64_t place = 0;           // of the first packed stream
  std::vector<uint64_t> sizes;  // of all of them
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
    fields.repeat(count, [&](uint64_t) {
      Purse::pay(kForStream);
      streams.sizes.push_back(fields.number());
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
  Purse::pay(kForFolder);
  Folder folder;
  uint64_t inputs = 0, outputs = 0;
  fields.repeat(fields.number(), [&](uint64_t) {
    const uint8_t flags = fields.byte();
    const bool several = flags & 0x10, hasProperties = flags & 0x20;
    Purse::pay(kForCoder);
    Coder& coder = folder.coders.emplace_back();
    for (const char c : fields.bytes(flags & 0xF)) coder.method = coder.method << 8 | static_cast<uint8_t>(c);
    coder.inputs = several ? fields.number() : 1;
    coder.outputs = several ? fields.number() : 1;
    if (hasProperties) coder.properties = fields.bytes(fields.number());
    inputs += coder.inputs;
    outputs += coder.outputs;
  });
  fields.repeat(outputs - 1, [&](uint64_t) {
    Purse::pay(kForStream);
    const uint64_t input = fields.number();
    folder.bonds.emplace_back(input, fields.number());
  });
  folder.packed = inputs - folder.bonds.size();
  if (folder.packed > 1) fields.repeat(folder.packed, [&](uint64_t) { fields.number(); });
  return folder;
}

void readFolders(Fields& fields, std::vector<Folder>& folders) {
  fields.expect(kFolder);
  const uint64_t count = fields.number();
  const bool elsewhere = fields.byte();
  if (elsewhere) return fields.fail();
  fields.repeat(count, [&](uint64_t) { folders.push_back(readFolder(fields)); });
  fields.expect(kUnpackedSizes);
  for (Folder& folder : folders)
    for (Coder& coder : folder.coders)
      fields.repeat(coder.outputs, [&](uint64_t) { coder.size = fields.number(); });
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

// What a folder of one stream holds; none when it can't be unpacked.
std::optional<std::string> unpack(const Folder& folder, std::string_view packed) {
  const auto isSimple = [](const Coder& coder) { return coder.inputs == 1 && coder.outputs == 1; };
  if (folder.packed != 1 || !std::ranges::all_of(folder.coders, isSimple)) return {};
  constexpr size_t kNone = SIZE_MAX;
  const size_t count = folder.coders.size();
  std::vector<size_t> takers(count, kNone);  // of what each coder gives
  std::vector<bool> takes(count);            // whether it takes what another gives
  for (const auto& [input, output] : folder.bonds) {
    if (input >= count || output >= count) continue;
    takes[static_cast<size_t>(input)] = true;
    size_t& taker = takers[static_cast<size_t>(output)];
    if (taker == kNone) taker = static_cast<size_t>(input);
  }
  std::optional<std::string> data;
  auto next = static_cast<size_t>(std::ranges::find(takes, false) - takes.begin());
  for (size_t i = 0; i < count && next < count; ++i, next = takers[next]) {
    const Coder& coder = folder.coders[next];
    data = undoCoder(coder.method, coder.properties, data ? *data : packed, coder.size);
    if (!data) break;
  }
  return data;
}

// What each folder holds, up to the first that can't be unpacked.
std::vector<std::string> unpack(std::string_view archive, const Streams& streams) {
  std::vector<std::string> contents;
  Reader reader(archive, kStartHeader);
  if (!reader.skip(streams.place)) return {};
  size_t stream = 0;
  for (const Folder& folder : streams.folders) {
    std::string_view packed;
    if (stream == streams.sizes.size() || !reader.read(packed, streams.sizes[stream++])) break;
    std::optional<std::string> content = unpack(folder, packed);
    if (!content) break;
    contents.push_back(std::move(*content));
  }
  return contents;
}

// Adds UTF-16 texts, each with a zero at its end.
void splitNames(std::string_view text, std::vector<std::string>& names) {
  constexpr uint64_t kForName = 200;
  std::string name;
  Purse::pay(text.size());
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    const auto c = numberAt<uint16_t>(text.data() + i);
    if (c) {
      name += c < 0x100 ? static_cast<char>(c) : '?';
    } else {
      Purse::pay(kForName);
      names.push_back(std::move(name));
      name.clear();
    }
  }
}

// `others`: what names may lie in besides the header. Of several lists most programs show the last.
std::vector<std::string> readNames(Fields& fields, const std::vector<std::string>& others) {
  std::vector<std::string> names;
  size_t last = 0;  // list's first name
  fields.number();  // of files
  for (uint64_t id; fields.next(id);) {
    Fields property(fields.bytes(fields.number()));
    if (id != kNames) continue;
    last = names.size();
    if (!property.byte()) {
      splitNames(property.rest(), names);
    } else if (const uint64_t number = property.number(); number < others.size()) {
      splitNames(others[static_cast<size_t>(number)], names);
    }
  }
  std::rotate(names.begin(), names.begin() + static_cast<std::ptrdiff_t>(last), names.end());
  return names;
}

std::vector<std::string> readHeader(std::string_view archive, std::string_view header) {
  Fields fields(header);
  fields.expect(kHeader);
  std::vector<std::string> others;
  for (uint64_t id; fields.next(id);) {
    if (id == kFiles) return readNames(fields, others);
    if (id == kProperties) {
      for (uint64_t property; fields.next(property);) fields.bytes(fields.number());
    } else if (id == kOtherStreams) {
      others = unpack(archive, readStreams(fields));
    } else if (id == kStreams) {
      readStreams(fields);
    } else {
      break;
    }
  }
  return {};
}

// Where the header stands; of an archive that was never finished somewhere near its end.
std::string_view findHeader(std::string_view archive) {
  constexpr size_t kSearched = 500;
  Reader start(archive, 12);
  uint64_t place, size;
  if (!archive.starts_with("7z\xBC\xAF\x27\x1C") || !start.read(place) || !start.read(size)) return {};
  Reader reader(archive, kStartHeader);
  std::string_view header;
  if (size && reader.skip(place) && reader.read(header, size)) return header;
  const std::string_view end = archive.substr(archive.size() - std::min(archive.size(), kSearched));
  const size_t packed = end.rfind("\x17\6"), plain = end.rfind("\1\4");
  const size_t at = packed == end.npos ? plain : plain == end.npos ? packed : std::max(packed, plain);
  return at == end.npos ? std::string_view() : end.substr(at);
}

}  // namespace

std::optional<std::vector<std::string>> sevenZipNames(std::string_view archive) {
  std::string_view header = findHeader(archive);
  std::string unpacked;
  while (header.starts_with(kPackedHeader)) {
    Fields fields(header.substr(1));
    std::vector<std::string> contents = unpack(archive, readStreams(fields));
    if (contents.empty()) return {};
    unpacked = std::move(contents.front());
    header = unpacked;
  }
  return readHeader(archive, header);
}
