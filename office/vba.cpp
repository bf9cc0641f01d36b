#include "office/vba.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/ascii.h"
#include "office/analysis.h"
#include "office/compound.h"
#include "office/directoryindex.h"
#include "toolkit/reader.h"
#include "toolkit/vbadecompress.h"

using namespace std::string_view_literals;

namespace {

using ModuleType = code_module_s::Type;
constexpr std::pair<std::string_view, ModuleType> kModuleKeys[] = {
    {"Module", ModuleType::module},
    {"Document", ModuleType::document},
    {"Class", ModuleType::classModule},
    {"BaseClass", ModuleType::baseClass},
};

// What the project's "dir" stream tells about a module.
struct ModuleRecord {
  std::string_view name;
  std::string_view wideName;  // UTF-16, of which older offices store none
  std::string_view streamName, wideStreamName;
  uint32_t textOffset = 0;
};

std::string lower(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = toLower(c);
  return result;
}

std::u16string fromUtf16(std::string_view bytes) {
  std::u16string text;
  for (; bytes.size() >= 2; bytes.remove_prefix(2)) text += numberAt<uint16_t>(bytes.data());
  return text;
}

// Offices don't mind whether both streams write a module's name with the same capitals.
class ModulesByName {
 public:
  explicit ModulesByName(std::vector<code_module_s>& modules) : modules_(modules) {
    for (size_t i = 0; i < modules.size(); ++i) places_.emplace(lower(modules[i].name), i);
  }
  code_module_s& add(std::string_view name) {
    places_.emplace(lower(name), modules_.size());
    code_module_s& module = modules_.emplace_back();
    module.name = name;
    return module;
  }
  // The first of either name, or null.
  code_module_s* find(std::string_view name, std::u16string_view wideName) const {
    size_t first = placeOf(name);
    std::string narrow;
    for (char16_t c : wideName)
      if (c < 0x100) narrow += static_cast<char>(c);
    if (narrow.size() == wideName.size()) first = std::min(first, placeOf(narrow));
    return first < modules_.size() ? &modules_[first] : nullptr;
  }

 private:
  size_t placeOf(std::string_view name) const {
    const auto found = places_.find(lower(name));
    return found == places_.end() ? modules_.size() : found->second;
  }

  std::vector<code_module_s>& modules_;
  std::map<std::string, size_t> places_;
};

bool readRecord(Reader& in, ModuleRecord& module) {
  const auto counted = [&in](uint16_t id, std::string_view& bytes) {
    return in.expect<uint16_t>(id) && in.readCounted(bytes);
  };
  // A mark without contents.
  const auto mark = [&in](uint16_t id) { return in.expect<uint16_t>(id) && in.expect<uint32_t>(0); };
  const auto optionalMark = [&](uint16_t id) { return !in.expect<uint16_t>(id) || in.expect<uint32_t>(0); };

  module = {};
  std::string_view description;
  return counted(0x0019, module.name) && (!in.expect<uint16_t>(0x0047) || in.readCounted(module.wideName)) &&
         counted(0x001A, module.streamName) && counted(0x0032, module.wideStreamName) &&
         counted(0x001C, description) && counted(0x0048, description) &&  //
         in.expect<uint16_t>(0x0031) && in.expect<uint32_t>(4) && in.read(module.textOffset) &&
         in.expect<uint16_t>(0x001E) && in.expect<uint32_t>(4) && in.skip(4) &&  // help context
         in.expect<uint16_t>(0x002C) && in.expect<uint32_t>(2) && in.skip(2) &&  // cookie
         (mark(0x0021) || mark(0x0022)) &&                                       // procedural, or not
         optionalMark(0x0025) && optionalMark(0x0028) &&                         // read-only, private
         mark(0x002B);
}

// Where the list of modules begins in a "dir" stream: behind records about the project, whose texts may hold
// what looks like one.
size_t findList(std::string_view records) {
  constexpr std::string_view start = "\x0F\0\2\0\0\0"sv;
  constexpr uint16_t version = 9;  // declares four bytes and has six
  Reader in(records);
  while (!in.rest().starts_with(start)) {
    uint16_t id;
    std::string_view bytes;
    if (!in.read(id) || !in.readCounted(bytes) || (id == version && !in.skip(2))) return records.find(start);
  }
  return in.offset();
}

class ProjectReader {
 public:
  ProjectReader(vba_project_s& project, const DirectoryIndex& directory, Analysis& analysis)
      : project_(project), directory_(directory), analysis_(analysis) {}

  // `storage` holds the project, whose PROJECT stream has this text. False when the project is damaged.
  bool read(const compound_dir_entry_s& storage, std::string_view text) {
    listModules(text);
    vba_ = directory_.find(storage, "VBA"sv, EntryType::storage);
    if (!vba_) return false;
    const compound_dir_entry_s* dir = directory_.find(*vba_, "dir"sv, EntryType::stream);
    if (!dir) dir = directory_.find(storage, "dir"sv, EntryType::stream);
    if (!dir || !dir->hasData()) return false;
    for (const code_module_s& module : project_.modules) {
      if (compound_dir_entry_s* entry = findStream(module))
        entry->flags.set(EntryFlag::vbaStream);
      else
        project_.flags.set(VbaProjectFlag::missingDirEntry);
    }

    std::string records;
    Budget half(analysis_.macros.left() / 2, &analysis_.macros);  // the rest is for the sources
    const auto result = decompress(*dir->stream, half, records);
    const bool listed = readRecords(records);
    const bool isCut = result == Decompression::overBudget && !records.empty();
    if (result == Decompression::damaged || (!listed && !isCut)) return false;
    // The smallest first, as bombs may be beside them.
    std::vector<std::pair<code_module_s*, const compound_dir_entry_s*>> sources;
    for (code_module_s& module : project_.modules)
      if (const compound_dir_entry_s* entry = findStream(module)) sources.emplace_back(&module, entry);
    std::ranges::stable_sort(sources, {}, [](const auto& source) { return source.second->streamSize; });
    for (const auto& [module, entry] : sources) readSource(*module, *entry);
    return true;
  }

 private:
  bool hasRoom(std::string_view moduleName) {
    constexpr uint32_t kModuleCost = 128;  // about what a short one takes
    if (analysis_.budget.take(kModuleCost + moduleName.size())) return true;
    project_.flags.set(VbaProjectFlag::failedToDecompress);
    return false;
  }

  void listModules(std::string_view text) {
    while (!text.empty()) {
      const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
      text.remove_prefix(std::min(line.size() + 1, text.size()));
      const size_t equals = line.find('=');
      if (equals == line.npos) continue;
      for (const auto& [key, type] : kModuleKeys) {
        if (line.substr(0, equals) != key) continue;
        std::string_view name = line.substr(equals + 1);
        if (type == ModuleType::document) name = name.substr(0, name.find('/'));
        if (name.empty()) continue;
        if (!hasRoom(name)) return;
        code_module_s& module = project_.modules.emplace_back();
        module.type = type;
        module.name = name;
      }
    }
  }

  // Offices open the stream that the module's record names, which needn't be the module's own name.
  compound_dir_entry_s* findStream(const code_module_s& module) const {
    const auto find = [this](const auto& name) {
      return name.empty() ? nullptr : directory_.find(*vba_, name, EntryType::stream);
    };
    if (auto* entry = find(module.streamName)) return entry;
    if (auto* entry = find(module.name)) return entry;
    return find(module.alternateName);
  }

  enum class Decompression { done, damaged, overBudget };

  // Tells by a flag, too, when anything is wrong; then `out` is empty, but when the budget is spent it has
  // what there was room for. What comes in costs as much as what comes out, since a stream may be made of
  // empty chunks.
  Decompression decompress(std::string_view container, Budget& budget, std::string& out) {
    auto result = Decompression::damaged;
    if (container.size() > 2 && container.front() == 1) {
      if (!budget.take(container.size())) {
        result = Decompression::overBudget;
      } else {
        const VbaChunkFindings findings = decompressVbaChunks(container.substr(1), budget, out);
        if (findings.badSignature) project_.flags.set(VbaProjectFlag::invalidHeaderChunkSignature);
        if (findings.badPlainSize) project_.flags.set(VbaProjectFlag::invalidHeaderSizePlainChunk);
        if (findings.chunkTooLong) project_.flags.set(VbaProjectFlag::invalidHeaderSizeCompressedChunk);
        if (findings.complete) return Decompression::done;
        if (findings.overBudget) result = Decompression::overBudget;
      }
    }
    if (result == Decompression::damaged) out = {};
    project_.flags.set(VbaProjectFlag::failedToDecompress);
    return result;
  }

  // Of the "dir" stream only the list of modules counts. Offices open all of them, also those that the
  // PROJECT stream doesn't name.
  bool readRecords(std::string_view records) {
    constexpr size_t kListHeader = 16;
    constexpr size_t kLongestName = 128;  // in bytes; offices allow 31 characters
    const size_t list = findList(records);
    if (list == records.npos || records.size() - list < kListHeader) return false;
    const auto count = numberAt<uint16_t>(records.data() + list + 6);
    ModulesByName modules(project_.modules);
    Reader in(records, list + kListHeader);
    for (uint32_t i = 0; i < count; ++i) {
      ModuleRecord record;
      if (!readRecord(in, record)) return false;
      for (auto* name : {&record.name, &record.wideName, &record.streamName, &record.wideStreamName})
        *name = name->substr(0, kLongestName);
      std::u16string name = fromUtf16(record.wideName), streamName = fromUtf16(record.wideStreamName);
      code_module_s* module = modules.find(record.name, name);
      if (!module) module = modules.find(record.streamName, streamName);
      const bool isSecond = module && module->textOffset != code_module_s::kNoOffset &&
                            (module->textOffset != record.textOffset || module->streamName != streamName);
      if (!module || isSecond) {
        if (!hasRoom(record.name)) break;
        module = &modules.add(record.name);
      }
      module->textOffset = record.textOffset;
      module->alternateName = std::move(name);
      module->streamName = std::move(streamName);
    }
    return true;
  }

  void readSource(code_module_s& module, const compound_dir_entry_s& entry) {
    const auto flag = [this](VbaProjectFlag f) { project_.flags.set(f); };
    if (module.textOffset == code_module_s::kNoOffset)
      return flag(VbaProjectFlag::invalidOffsetDefaultOffset);
    if (!entry.hasData()) return flag(VbaProjectFlag::missingStream);
    if (entry.stream->size() < module.textOffset) return flag(VbaProjectFlag::invalidOffsetStreamTooShort);
    const std::string_view source = std::string_view(*entry.stream).substr(module.textOffset);
    module.isCut = decompress(source, analysis_.macros, module.source) == Decompression::overBudget;
  }

  vba_project_s& project_;
  const DirectoryIndex& directory_;
  Analysis& analysis_;
  const compound_dir_entry_s* vba_ = nullptr;
};

}  // namespace

void readVbaProjects(compound_document_s& document, Analysis& analysis) {
  std::optional<DirectoryIndex> directory;
  std::set<const compound_dir_entry_s*> storages;
  const auto read = [&](const compound_dir_entry_s& storage, std::string_view text) {
    if (!storages.insert(&storage).second) return;
    if (!directory) directory.emplace(document.directory);
    vba_project_s project;
    project.fullPath = storage.fullPath();
    if (ProjectReader(project, *directory, analysis).read(storage, text)) {
      document.vbaProjects.push_back(std::move(project));
      document.flags.set(CompoundFlag::vbaCodeFound);
    } else {
      document.flags.set(CompoundFlag::invalidVbaProject);
    }
  };
  for (const compound_dir_entry_s& entry : document.directory.entries)
    if (entry.isStream() && entry.hasData() && entry.parent && entry.isNamed("PROJECT"sv))
      read(*entry.parent, *entry.stream);
  // The code is there without that stream, too.
  for (const compound_dir_entry_s& entry : document.directory.entries)
    if (entry.isStorage() && entry.parent && entry.isNamed("VBA"sv) &&
        entry.findChild("dir"sv, EntryType::stream))
      read(*entry.parent, {});
}
