/*
 * Copies embedded files out of the streams of a compound file and lists the storages that hold
 * whole documents. readEmbeddedFiles picks streams by name and gives each its own EmbeddedFiles,
 * which appends to the document's list and answers whether the stream was well formed; a malformed
 * stream sets a flag but doesn't stop the others. Copying is paid from the open purse, so an
 * exception may end it midway with the earlier files kept. listNestedFiles works on names and
 * children alone and copies no contents.
 */
#include "office/embedded.h"

#include <algorithm>
#include <set>

#include "core/ascii.h"
#include "core/purse.h"
#include "office/compound.h"
#include "office/config.h"
#include "toolkit/inflate.h"
#include "toolkit/reader.h"

using namespace std::string_view_literals;

namespace {

using Storage = compound_embedded_file_s::Storage;
using Type = compound_nested_file_s::Type;

constexpr std::pair<std::string_view, Storage> kStreams[] = {
    {"\1Ole10Native", Storage::oleNative},
    {"Contents", Storage::contents},
    {"PowerPoint Document", Storage::powerPoint},
};

// The streams by which a document is told, the first of them deciding.
constexpr std::pair<std::string_view, Type> kDocuments[] = {
    {"WordDocument", Type::word}, {"PowerPoint Document", Type::powerPoint},
    {"Workbook", Type::excel},    {"\1Ole10Native", Type::ole},
    {"Contents", Type::rawData},  {"\3LinkInfo", Type::linked},
};

// Reads the files of one stream.
class EmbeddedFiles {
 public:
  // Dereferences entry.stream, so the caller must have checked it. The bytes are viewed and the
  // list is referred to, so both have to outlive this object.
  EmbeddedFiles(const compound_dir_entry_s& entry, std::vector<compound_embedded_file_s>& files)
      : stream_(*entry.stream), path_(entry.fullPath()), files_(files) {}

  // False when the stream is malformed. What can be read of it is there.
  bool read(Storage storage) {
    switch (storage) {
      case Storage::oleNative:
        return readOleNative();
      case Storage::contents:
        return readContents();
      default:
        return readPowerPoint();
    }
  }

 private:
  // Pays before it appends, so an empty purse adds no entry. The reference it returns holds until
  // the next add, which may move the vector's elements.
  compound_embedded_file_s& add(Storage storage) {
    // 2048 for each file, even one without data. Otherwise a stream packed with empty records of 8
    // bytes could grow the list almost for free.
    constexpr uint64_t kCost = 4 * 512;  // of about what an empty one takes
    Purse::pay(kCost);
    compound_embedded_file_s& file = files_.emplace_back();
    file.storage = storage;
    file.fullPath = path_;
    return file;
  }
  static void setData(compound_embedded_file_s& file, std::string_view data) {
    // Told before paying: if the purse runs out at the copy, the file still has its type, though
    // no data.
    file.fileType = fileType(data);
    Purse::pay(4 * uint64_t{data.size()});
    file.data = data;
  }

  // A failure before add leaves no file at all. Once the sizes are read the file is kept, even
  // when the answer is false because the stream holds less than it declares.
  bool readOleNative() {
    Reader in(stream_);
    uint32_t declared, size;
    uint16_t type;
    std::string_view name, filePath, temporaryPath;
    if (!in.read(declared)) return false;
    // The declared length doesn't count its own 4 bytes, so this has to be taken right after
    // reading it. With 37 bytes there and 27 declared, the stream has extra data.
    const size_t there = in.left();
    if (!in.read(type) || !in.readTerminated(name) || !in.readTerminated(filePath) ||
        !readTemporaryPath(in, temporaryPath) || !in.read(size))
      return false;
    auto& file = add(Storage::oleNative);
    if (declared < there) file.flags.set(EmbeddedFileFlag::extraData);
    file.type = type;
    file.name = name;
    file.filePath = filePath;
    file.temporaryPath = temporaryPath;
    // substr clips a size that is too large, so what is there gets copied; the next line then
    // reports the shortage.
    setData(file, in.rest().substr(0, size));
    return declared <= there && size <= in.left();
  }
  // Behind 4 bytes and the path's size. Where that is no size, the path begins after 16 bytes.
  static bool readTemporaryPath(Reader& in, std::string_view& path) {
    // Tried on a copy, so that a failed attempt leaves the original reader at the start for the
    // other form.
    Reader counted = in;
    // The first zero must be the path's last byte. Without any zero, npos + 1 wraps to 0, which
    // equals the size of an empty path; hence the check for empty.
    if (counted.skip(4) && counted.readCounted(path) && path.find('\0') + 1 == path.size() && !path.empty()) {
      path.remove_suffix(1);
      in = counted;
      return true;
    }
    // Counted from the same start as above, so these 16 bytes include the 4 and the supposed size.
    return in.skip(16) && in.readTerminated(path);
  }

  // A name between two marks, and the file behind the second one. Other streams have this name too.
  bool readContents() {
    constexpr std::string_view mark = "%DocumentOle:";
    // The mark has 13 characters, so 26 bytes or fewer can't hold two marks and a file. Such a
    // stream isn't malformed, just not of this kind.
    if (stream_.size() <= 2 * mark.size() || !stream_.starts_with(mark)) return true;
    const size_t second = stream_.find(mark, mark.size());
    if (second == stream_.npos) return true;
    const std::string_view data = stream_.substr(second + mark.size());
    // Both marks are there but nothing follows: this is the one malformed case.
    if (data.empty()) return false;
    auto& file = add(Storage::contents);
    file.name = stream_.substr(mark.size(), second - mark.size());
    setData(file, data);
    return true;
  }

  bool readPowerPoint() {
    // Offsets of the objects met in the regular walk, so the search doesn't add them twice. It
    // looks for the type 0x1011 as the little-endian bytes 11 10, which stand 2 bytes into a
    // record. It starts at offset 2, so at - 2 can't go below zero.
    std::set<size_t> found;
    const bool sound = readObjects(found);
    // PowerPoint knows the places of its objects, whatever stands around them.
    for (size_t at = 1; (at = stream_.find("\x11\x10", at + 1)) != stream_.npos;)
      if (!found.contains(at - 2)) readHiddenObject(Reader(stream_, at - 2));
    return sound;
  }
  // Those that are records of the stream itself.
  bool readObjects(std::set<size_t>& found) {
    bool sound = true;
    // Each round moves on by the 8 header bytes and the length. Records nested in another one are
    // skipped with it, which leaves their objects to the search.
    for (Reader in(stream_); in.left();) {
      const size_t begin = in.offset();
      uint16_t versionAndInstance, type;
      uint32_t length;
      std::string_view record;
      if (!in.read(versionAndInstance) || !in.read(type) || !in.read(length)) return false;
      // A cut record ends the walk, but makes the stream malformed just when it is an object. A
      // cut object isn't noted in found, so the search may still take it.
      if (!in.read(record, length)) return sound && type != kOleObject;
      if (type != kOleObject) continue;
      found.insert(begin);
      // Doesn't end the walk: later objects are read even after a bad one.
      sound &= readObject(versionAndInstance, record);
    }
    return sound;
  }
  // The two bytes searched for may turn up by chance, so a candidate has to look like a compound
  // file, before or after unpacking, to be kept.
  void readHiddenObject(Reader in) {
    uint16_t versionAndInstance;
    uint32_t length;
    if (!in.read(versionAndInstance) || !in.skip(2) || !in.read(length)) return;
    const std::string_view record = in.rest().substr(0, length);
    // The upper 12 bits are the instance: 0x0010 gives 1, packed, while 0x000F gives 0, plain.
    const bool isPacked = versionAndInstance >> 4;
    constexpr char kDeflate = 8;  // a zlib header's method
    // Byte 4 is the first one behind the unpacked size. A usual zlib start of 0x78 has 8 in its
    // low half.
    const bool maybe = isPacked ? record.size() > 4 && (record[4] & 0xF) == kDeflate
                                : fileType(record) == FileType::compound;
    if (!maybe) return;
    readObject(versionAndInstance, record);
    // back() is surely the file just added: a packed record that got here has more than 4 bytes,
    // so its size could be read, and a plain one is added in any case.
    if (files_.back().fileType != FileType::compound) files_.pop_back();
  }
  // False when not even the size of packed data is there.
  bool readObject(uint16_t versionAndInstance, std::string_view record) {
    const bool isPacked = versionAndInstance >> 4;
    Reader in(record);
    uint32_t size = 0;
    if (isPacked && !in.read(size)) return false;
    auto& file = add(Storage::powerPoint);
    file.type = kOleObject;
    if (isPacked)
      unpack(in.rest(), size, file);
    else
      setData(file, record);
    return true;
  }
  void unpack(std::string_view packed, uint32_t size, compound_embedded_file_s& file) const {
    switch (inflateZlib(packed, {.ratio = -1}, file.data)) {
      case InflateResult::ok:
        break;
      case InflateResult::empty:
        file.flags.set(EmbeddedFileFlag::zlibEmptyEmbeddedFile);
        break;
      case InflateResult::damaged:
        file.flags.set(EmbeddedFileFlag::zlibMalformedEmbeddedFile);
        break;
      case InflateResult::malicious:
        file.flags.set(EmbeddedFileFlag::zlibMaliciousCompression);
        break;
      case InflateResult::internal:
        file.flags.set(EmbeddedFileFlag::zlibInternalError);
    }
    // Compared after failures too, so damaged data usually carries two flags. A declared 9 with 5
    // bytes unpacked sets this one alone.
    if (file.data.size() != size)
      file.flags.set(EmbeddedFileFlag::mismatchBetweenEmbeddedFileSizeReadAndCompute);
    file.fileType = fileType(file.data);
  }

  static constexpr uint16_t kOleObject = 0x1011;  // the type of such records
  std::string_view stream_;
  std::string path_;
  std::vector<compound_embedded_file_s>& files_;
};

// Offices name the storage of an embedded document by such a word and 8 hexadecimal digits.
bool isNumbered(const compound_dir_entry_s& entry, std::string_view word) {
  constexpr size_t kDigits = 8;
  // nameSize counts bytes of UTF-16 with the terminator: 2 * (3 + 8 + 1) = 24 for a word of three
  // letters. This cheap test spares most entries the building of a string.
  if (!entry.isStorage() || entry.nameSize != 2 * (word.size() + kDigits + 1)) return false;
  const std::string name = entry.printableName();
  return name.size() == word.size() + kDigits && startsWithNoCase(name, word) &&
         std::all_of(name.begin() + word.size(), name.end(), [](char c) { return hexValue(c) >= 0; });
}

// The table's order decides: a storage with both WordDocument and Contents is a Word document.
Type typeOf(const compound_dir_entry_s& storage) {
  for (const auto& [stream, type] : kDocuments)
    if (storage.findChild(stream, EntryType::stream)) return type;
  return Type::unknown;
}

}  // namespace

void readEmbeddedFiles(compound_document_s& document, const office_config_s& config) {
  const uint32_t limit = config.embeddedFilesCountLimit;
  for (const compound_dir_entry_s& entry : document.directory.entries) {
    if (!entry.isStream() || !entry.stream) continue;
    const auto kind = std::find_if(std::begin(kStreams), std::end(kStreams),
                                   [&](const auto& stream) { return entry.isNamed(stream.first); });
    if (kind == std::end(kStreams)) continue;
    // A limit of 0 means none. It is looked at before each stream, not each file, so one
    // presentation can carry the list beyond it.
    const bool isFurther = limit && document.embeddedFiles.size() >= limit;
    if (isFurther) document.flags.set(CompoundFlag::embeddedFilesCountLimitReached);
    // Streams past the limit are still read, but into a list of their own.
    auto& files = isFurther ? document.furtherFiles : document.embeddedFiles;
    if (!EmbeddedFiles(entry, files).read(kind->second))
      document.flags.set(CompoundFlag::invalidEmbeddedFiles);
  }
  if (!document.embeddedFiles.empty()) document.flags.set(CompoundFlag::embeddedFiles);
}

void listNestedFiles(compound_document_s& document, uint32_t limit) {
  auto& files = document.nestedFiles;
  // To be asked before an entry is looked at. It also sets the flag, so once the list is full the
  // later loops stop at their first entry.
  const auto isFull = [&] {
    if (!limit || files.size() < limit) return false;
    document.flags.set(CompoundFlag::nestedFilesCountLimitReached);
    return true;
  };
  const auto add = [&](const compound_dir_entry_s& storage, Type type) {
    files.push_back({storage.fullPath(), type});
  };

  const auto* root = document.directory.root;
  if (const auto* pool = root ? root->findChild("ObjectPool", EntryType::storage) : nullptr) {
    for (const compound_dir_entry_s* entry : pool->children) {
      if (isFull()) break;
      // In the pool any storage counts, whatever its name; one without a known stream is listed as
      // unknown.
      if (entry->isStorage()) add(*entry, typeOf(*entry));
    }
  }
  for (const compound_dir_entry_s& entry : document.directory.entries) {
    if (isFull()) break;
    if (isNumbered(entry, "MBD")) add(entry, typeOf(entry));
  }
  for (const compound_dir_entry_s& entry : document.directory.entries) {
    if (isFull()) break;
    // The name alone makes it linked; its streams aren't asked.
    if (isNumbered(entry, "LNK")) add(entry, Type::linked);
  }
  if (!files.empty()) document.flags.set(CompoundFlag::nestedFiles);
}
