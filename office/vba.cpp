#include "office/vba.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/ascii.h"
#include "office/analysis.h"
#include "office/compound.h"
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

// What the project's "dir" stream tells about a module. Older offices store no wide names, which are in
// UTF-16.
struct ModuleRecord {
  std::string_view name, wideName;
  std::string_view streamName, wideStreamName;
  uint32_t textOffset = code_module_s::kNoOffset;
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
  void noteLast() { places_.emplace(lower(modules_.back().name), modules_.size() - 1); }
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

// Names compare without regard to the case of ASCII letters.
std::u16string keyOf(std::u16string_view name) {
  std::u16string key(name);
  for (char16_t& c : key)
    if (c < 0x80) c = static_cast<uint8_t>(toLower(static_cast<char>(c)));
  return key;
}
std::u16string keyOf(std::string_view name) {
  std::u16string wide;
  for (const char c : name) wide += static_cast<uint8_t>(c);
  return keyOf(wide);
}

// Where sources begin that were read.
using Places = std::set<std::pair<const compound_dir_entry_s*, size_t>>;

class ProjectReader {
 public:
  ProjectReader(vba_project_s& project, Analysis& analysis, Places& places)
      : project_(project), analysis_(analysis), places_(places) {}

  // `text` is that of the PROJECT stream, `vba` the storage of the others. False when no module is known.
  bool read(std::string_view text, const compound_dir_entry_s& vba) {
    analysis_.spendOn([&] { listModules(text); });
    const compound_dir_entry_s* dir = vba.findChild("dir", EntryType::stream);
    if (!dir || !dir->hasData()) return false;
    for (compound_dir_entry_s* entry : vba.children)
      if (entry->isStream()) addStream(*entry);
    for (const code_module_s& module : project_.modules) {
      if (compound_dir_entry_s* entry = findStream(module))
        entry->flags.set(EntryFlag::vbaStream);
      else
        flag(VbaProjectFlag::missingDirEntry);
    }

    std::string records;
    analysis_.spendOn([&] { unpack(*dir->stream, records); });
    bool isListed = false;
    analysis_.spendOn([&] { isListed = readRecords(records); });
    if (!isListed) return false;
    for (code_module_s& module : project_.modules)
      if (const compound_dir_entry_s* entry = findStream(module)) readSource(module, *entry);
    return true;
  }

  // Bombs leave enough for what stands beside them.
  void readSource(code_module_s& module, const compound_dir_entry_s& entry) {
    if (module.textOffset == code_module_s::kNoOffset)
      return flag(VbaProjectFlag::invalidOffsetDefaultOffset);
    if (!entry.hasData()) return flag(VbaProjectFlag::missingStream);
    if (entry.stream->size() < module.textOffset) return flag(VbaProjectFlag::invalidOffsetStreamTooShort);
    places_.emplace(&entry, module.textOffset);
    module.isCut = true;
    analysis_.spendOn([&] {
      unpack(std::string_view(*entry.stream).substr(module.textOffset), module.source);
      module.isCut = false;
    });
  }

  void readLost(const compound_dir_entry_s& entry, size_t at) {
    code_module_s& module = addModule(entry.printableName());
    module.textOffset = static_cast<uint32_t>(at);
    readSource(module, entry);
  }

 private:
  void flag(VbaProjectFlag f) { project_.flags.set(f); }

  code_module_s& addModule(std::string_view name) {
    constexpr uint64_t kCost = 4 * 512;  // of about what a short one takes
    Purse::pay(kCost + name.size());
    code_module_s& module = project_.modules.emplace_back();
    module.name = name;
    return module;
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
        if (!name.empty()) addModule(name).type = type;
      }
    }
  }

  void addStream(compound_dir_entry_s& entry) {
    const std::u16string_view name(entry.name.data(), entry.name.size());
    for (const size_t length : {name.find(u'\0'), size_t{entry.toldLength}})
      streams_.emplace(keyOf(name.substr(0, length)), &entry);
  }

  // Offices open the stream that the module's record names, which needn't be the module's own name.
  compound_dir_entry_s* findStream(const code_module_s& module) const {
    for (const std::u16string& key :
         {keyOf(module.streamName), keyOf(module.name), keyOf(module.alternateName)}) {
      const auto found = key.empty() ? streams_.end() : streams_.find(key);
      if (found != streams_.end()) return found->second;
    }
    return nullptr;
  }

  // Tells by a flag, too, when anything is wrong.
  void unpack(std::string_view container, std::string& out) {
    if (container.size() > 2 && container.front() == 1) {
      const VbaChunkFindings findings = decompressVbaChunks(container.substr(1), out);
      if (findings.badSignature) flag(VbaProjectFlag::invalidHeaderChunkSignature);
      if (findings.badPlainSize) flag(VbaProjectFlag::invalidHeaderSizePlainChunk);
      if (findings.chunkTooLong) flag(VbaProjectFlag::invalidHeaderSizeCompressedChunk);
      if (findings.complete) return;
    }
    flag(VbaProjectFlag::failedToDecompress);
  }

  // Offices open all modules that the "dir" stream lists, also those that the PROJECT stream doesn't name.
  // What isn't known they pass over. False when there is no list.
  bool readRecords(std::string_view records) {
    enum Id : uint16_t {
      kVersion = 0x09,
      kList = 0x0F,
      kName = 0x19,
      kStreamName = 0x1A,
      kEnd = 0x2B,
      kOffset = 0x31,
      kWideStreamName = 0x32,
      kWideName = 0x47,
    };
    ModulesByName modules(project_.modules);
    std::optional<ModuleRecord> module;
    bool isListed = false;
    const auto finish = [&] {
      if (module) add(*module, modules);
      module.reset();
    };
    for (Reader in(records); in.left();) {
      const size_t begin = in.offset();
      uint16_t id;
      std::string_view bytes;
      if (!in.read(id) || !in.readCounted(bytes)) {
        in = Reader(records, records.find("\x19\0"sv, begin + 1));
        continue;
      }
      isListed |= id == kList || id == kName;
      if (id == kName || id == kEnd) finish();
      if (id == kName) module.emplace().name = bytes;
      if (id == kVersion) static_cast<void>(in.skip(2));  // it declares four bytes and has six
      if (!module) continue;
      if (id == kWideName) module->wideName = bytes;
      if (id == kStreamName) module->streamName = bytes;
      if (id == kWideStreamName) module->wideStreamName = bytes;
      if (id == kOffset) static_cast<void>(Reader(bytes).read(module->textOffset));
    }
    finish();
    return isListed;
  }

  void add(ModuleRecord record, ModulesByName& modules) {
    constexpr size_t kLongestName = 128;  // in bytes; offices allow 31 characters
    for (auto* name : {&record.name, &record.wideName, &record.streamName, &record.wideStreamName})
      *name = name->substr(0, kLongestName);
    std::u16string name = fromUtf16(record.wideName), streamName = fromUtf16(record.wideStreamName);
    if (streamName.empty()) streamName = keyOf(record.streamName);
    code_module_s* module = modules.find(record.name, name);
    if (!module) module = modules.find(record.streamName, streamName);
    const bool isSecond = module && module->textOffset != code_module_s::kNoOffset &&
                          (module->textOffset != record.textOffset || module->streamName != streamName);
    if (!module || isSecond) {
      module = &addModule(record.name);
      modules.noteLast();
    }
    module->textOffset = record.textOffset;
    module->alternateName = std::move(name);
    module->streamName = std::move(streamName);
  }

  vba_project_s& project_;
  Analysis& analysis_;
  Places& places_;
  std::map<std::u16string, compound_dir_entry_s*> streams_;
};

// Where a source begins that is packed as offices do it, behind `from`; npos without any. All begin with
// "Attribute", of which the first eight letters can't be shortened.
size_t findSource(std::string_view stream, size_t from) {
  constexpr std::string_view start = "Attribut";
  for (size_t at = from; (at = stream.find(start, at)) != stream.npos; ++at) {
    // In front of it stand the mark 1, the chunk's header and, in a compressed one, flags.
    for (const size_t before : {4, 3}) {
      if (at < from + before || stream[at - before] != 1 || (stream[at - before + 2] & 0x70) != 0x30)
        continue;
      if (before == 3 || !stream[at - 1]) return at - before;
    }
  }
  return stream.npos;
}

// Those of damaged projects, which some readers find all the same.
void readLostSources(compound_document_s& document, Analysis& analysis, Places& places) {
  vba_project_s* project = nullptr;
  for (const compound_dir_entry_s& entry : document.directory.entries) {
    if (!entry.isStream() || !entry.hasData()) continue;
    for (size_t at = 0; (at = findSource(*entry.stream, at)) != std::string::npos; ++at) {
      if (places.contains({&entry, at})) continue;
      if (!project) project = &document.vbaProjects.emplace_back();
      document.flags.set(CompoundFlag::vbaCodeFound);
      ProjectReader(*project, analysis, places).readLost(entry, at);
    }
  }
}

}  // namespace

void readVbaProjects(compound_document_s& document, Analysis& analysis) {
  Places places;
  for (const compound_dir_entry_s& vba : document.directory.entries) {
    if (!vba.isStorage() || !vba.parent || !vba.isNamed("VBA")) continue;
    const compound_dir_entry_s* text = vba.parent->findChild("PROJECT", EntryType::stream);
    if (!text && !vba.findChild("dir", EntryType::stream)) continue;
    vba_project_s& project = document.vbaProjects.emplace_back();
    project.fullPath = vba.parent->fullPath();
    const std::string_view list = text && text->stream ? *text->stream : ""sv;
    if (ProjectReader(project, analysis, places).read(list, vba)) {
      document.flags.set(CompoundFlag::vbaCodeFound);
    } else {
      document.vbaProjects.pop_back();
      document.flags.set(CompoundFlag::invalidVbaProject);
    }
  }
  readLostSources(document, analysis, places);
}
