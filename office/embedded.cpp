#include "office/embedded.h"

#include <algorithm>

#include "core/ascii.h"
#include "office/analysis.h"
#include "office/compound.h"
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
  EmbeddedFiles(const compound_dir_entry_s& entry, compound_document_s& document,
                std::vector<compound_embedded_file_s>& files, Analysis& analysis)
      : stream_(*entry.stream),
        path_(entry.fullPath()),
        document_(document),
        files_(files),
        analysis_(analysis) {}

  // False when the stream is malformed.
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
  compound_embedded_file_s make(Storage storage) const {
    compound_embedded_file_s file;
    file.storage = storage;
    file.fullPath = path_;
    return file;
  }
  void setData(compound_embedded_file_s& file, std::string_view data) {
    file.fileType = fileType(data);
    if (analysis_.budget.take(data.size()))
      file.data = data;
    else
      file.flags.set(EmbeddedFileFlag::zlibMaliciousCompression);
  }
  void add(compound_embedded_file_s&& file) { files_.push_back(std::move(file)); }

  bool readOleNative() {
    auto file = make(Storage::oleNative);
    Reader in(stream_);
    uint32_t declared, size;
    std::string_view name, filePath, temporaryPath, data;
    if (!in.read(declared) || declared > in.left()) return false;
    if (declared < in.left()) file.flags.set(EmbeddedFileFlag::extraData);
    if (!in.read(file.type) || !in.readTerminated(name) || !in.readTerminated(filePath) ||
        !readTemporaryPath(in, temporaryPath) || !in.read(size) || !in.read(data, size))
      return false;
    file.name = name;
    file.filePath = filePath;
    file.temporaryPath = temporaryPath;
    setData(file, data);
    add(std::move(file));
    return true;
  }
  // Behind 4 bytes and the path's size. Where that is no size, the path begins after 16 bytes.
  static bool readTemporaryPath(Reader& in, std::string_view& path) {
    Reader counted = in;
    if (counted.skip(4) && counted.readCounted(path) && path.find('\0') + 1 == path.size() && !path.empty()) {
      path.remove_suffix(1);
      in = counted;
      return true;
    }
    return in.skip(16) && in.readTerminated(path);
  }

  // A name between two marks, and the file behind the second one. Other streams have this name too.
  bool readContents() {
    constexpr std::string_view mark = "%DocumentOle:";
    if (stream_.size() <= 2 * mark.size() || !stream_.starts_with(mark)) return true;
    const size_t second = stream_.find(mark, mark.size());
    if (second == stream_.npos) return true;
    const std::string_view data = stream_.substr(second + mark.size());
    if (data.empty()) return false;
    auto file = make(Storage::contents);
    file.name = stream_.substr(mark.size(), second - mark.size());
    setData(file, data);
    add(std::move(file));
    return true;
  }

  bool readPowerPoint() {
    constexpr uint16_t kOleObject = 0x1011;
    constexpr size_t kMost = 1000;  // an object can be as short as its header
    size_t found = 0;
    bool sound = true;
    for (Reader in(stream_); in.left();) {
      const size_t begin = in.offset();
      uint16_t versionAndInstance, type;
      uint32_t length;
      std::string_view record;
      if (!in.read(versionAndInstance) || !in.read(type) || !in.read(length)) return false;
      if (!in.read(record, length)) {
        sound &= type != kOleObject;
        // PowerPoint knows the places of the others, whatever stands between them.
        const size_t next = stream_.find("\x11\x10", begin + 3);
        if (next == stream_.npos) break;
        in = Reader(stream_, next - 2);
        continue;
      }
      if (type != kOleObject) continue;
      const bool isFurther = found++ >= kMost;
      if (isFurther) document_.flags.set(CompoundFlag::embeddedFilesCountLimitReached);
      auto file = make(Storage::powerPoint);
      file.type = type;
      if (versionAndInstance >> 4 == 0)
        setData(file, record);
      else if (!inflateObject(record, file)) {
        sound = false;
        continue;
      }
      if (!isFurther || file.fileType == FileType::compound) add(std::move(file));
    }
    return sound;
  }
  // False when not even the size of the inflated data is there.
  bool inflateObject(std::string_view record, compound_embedded_file_s& file) {
    Reader in(record);
    uint32_t size;
    if (!in.read(size)) return false;
    const InflateLimits limits{analysis_.config->flateChunkSize, -1, analysis_.config->flateMaliciousPeriod};
    switch (inflateZlib(in.rest(), limits, analysis_.budget, file.data)) {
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
    if (file.data.size() != size)
      file.flags.set(EmbeddedFileFlag::mismatchBetweenEmbeddedFileSizeReadAndCompute);
    file.fileType = fileType(file.data);
    return true;
  }

  std::string_view stream_;
  std::string path_;
  compound_document_s& document_;
  std::vector<compound_embedded_file_s>& files_;
  Analysis& analysis_;
};

// Offices name the storage of an embedded document by such a word and 8 hexadecimal digits.
bool isNumbered(const compound_dir_entry_s& entry, std::string_view word) {
  constexpr size_t kDigits = 8;
  if (!entry.isStorage() || entry.nameSize != 2 * (word.size() + kDigits + 1)) return false;
  const std::string name = entry.printableName();
  return name.size() == word.size() + kDigits && startsWithNoCase(name, word) &&
         std::all_of(name.begin() + word.size(), name.end(), [](char c) { return hexValue(c) >= 0; });
}

Type typeOf(const compound_dir_entry_s& storage) {
  for (const auto& [stream, type] : kDocuments)
    if (storage.findChild(stream, EntryType::stream)) return type;
  return Type::unknown;
}

}  // namespace

void readEmbeddedFiles(compound_document_s& document, Analysis& analysis) {
  const uint32_t limit = analysis.config->embeddedFilesCountLimit;
  for (const compound_dir_entry_s& entry : document.directory.entries) {
    if (!entry.isStream() || !entry.stream) continue;
    const auto kind = std::find_if(std::begin(kStreams), std::end(kStreams),
                                   [&](const auto& stream) { return entry.isNamed(stream.first); });
    if (kind == std::end(kStreams)) continue;
    const bool isFurther = limit && document.embeddedFiles.size() >= limit;
    if (isFurther) document.flags.set(CompoundFlag::embeddedFilesCountLimitReached);
    auto& files = isFurther ? document.furtherFiles : document.embeddedFiles;
    if (!EmbeddedFiles(entry, document, files, analysis).read(kind->second))
      document.flags.set(CompoundFlag::invalidEmbeddedFiles);
  }
  if (!document.embeddedFiles.empty()) document.flags.set(CompoundFlag::embeddedFiles);
}

void listNestedFiles(compound_document_s& document, uint32_t limit) {
  auto& files = document.nestedFiles;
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
      if (entry->isStorage()) add(*entry, typeOf(*entry));
    }
  }
  for (const compound_dir_entry_s& entry : document.directory.entries) {
    if (isFull()) break;
    if (isNumbered(entry, "MBD")) add(entry, typeOf(entry));
  }
  for (const compound_dir_entry_s& entry : document.directory.entries) {
    if (isFull()) break;
    if (isNumbered(entry, "LNK")) add(entry, Type::linked);
  }
  if (!files.empty()) document.flags.set(CompoundFlag::nestedFiles);
}
