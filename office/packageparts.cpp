#include "office/packageparts.h"

#include <algorithm>

#include "core/ascii.h"
#include "toolkit/filetype.h"
#include "toolkit/xml.h"

namespace {

using Texts = std::vector<std::string>;

bool holds(std::string_view name, std::string_view text) {
  return name.find(text) != name.npos;
}
bool holdsAny(std::string_view name, const Texts& texts) {
  return std::any_of(texts.begin(), texts.end(), [=](const std::string& text) { return holds(name, text); });
}
bool startsWithAny(std::string_view name, std::initializer_list<std::string_view> starts) {
  return std::any_of(starts.begin(), starts.end(),
                     [=](std::string_view start) { return name.starts_with(start); });
}
template <class T>
bool endsWithAny(std::string_view name, const T& ends) {
  return std::any_of(std::begin(ends), std::end(ends),
                     [=](std::string_view end) { return endsWithNoCase(name, end); });
}

class PartSelection {
 public:
  PartSelection(const office_config_s& config, FlagSet<PackageFlag>& flags)
      : config_(config), flags_(flags) {}

  // Whether the part is to be read. Sets a flag when only a limit speaks against it.
  bool wants(const ZipEntry& entry, const PackagePart& part) {
    if (!entry.size) return false;
    if (config_.ooxmlFileSizeLimit && entry.size > config_.ooxmlFileSizeLimit) {
      flags_.set(PackageFlag::decompressedFileSizeLimitReached);
      return false;
    }
    if (config_.ooxmlZipSelectionEnabled && !isSelected(part)) return false;
    return (!isOleObject(part) ||
            hasRoom(oles_, config_.ooxmlEmbeddedOlesLimit, PackageFlag::oleFilesCountLimitReached)) &&
           (!part.isEmbedding() ||
            hasRoom(embedded_, config_.ooxmlEmbeddedFilesLimit, PackageFlag::embeddedFilesCountLimitReached));
  }
  void count(const PackagePart& part) {
    if (isOleObject(part))
      ++oles_;
    else if (part.isEmbedding())
      ++embedded_;
    else if (part.isMedia())
      ++images_;
  }

 private:
  bool isSelected(const PackagePart& part) {
    if (holdsAny(part.name, config_.zipWhitelist)) return true;
    if (!holdsAny(part.name, config_.zipBlacklistPrefixes) &&
        !endsWithAny(part.name, config_.zipBlacklistSuffixes))
      return true;
    constexpr std::string_view images[] = {".png", ".jpg", ".jpeg"};
    return config_.ooxmlExtractImages && part.isMedia() && endsWithAny(part.name, images) &&
           hasRoom(images_, config_.ooxmlEmbeddedImagesCountLimit,
                   PackageFlag::embeddedImagesCountLimitReached);
  }
  static bool isOleObject(const PackagePart& part) {
    return part.name.ends_with(".bin") && holds(part.name, "oleObject");
  }
  bool hasRoom(uint32_t count, uint32_t limit, PackageFlag reached) {
    if (count < limit) return true;
    flags_.set(reached);
    return false;
  }

  const office_config_s& config_;
  FlagSet<PackageFlag>& flags_;
  uint32_t oles_ = 0, embedded_ = 0, images_ = 0;
};

PackageFlag flagOf(ZipResult failure) {
  switch (failure) {
    case ZipResult::empty:
      return PackageFlag::emptyZip;
    case ZipResult::brokenList:
      return PackageFlag::internalZipError;
    case ZipResult::unsupported:
      return PackageFlag::unsupportedZip;
    case ZipResult::overBudget:
      return PackageFlag::decompressedFileSizeLimitReached;
    default:
      return PackageFlag::malformedZip;
  }
}

// What a part may tell, the most telling first.
enum class Use { links, documents, others };

Use useOf(const ZipArchive& archive, const ZipEntry& entry, const PackagePart& part) {
  if (!entry.size) return Use::others;
  if (part.isRelationships()) return Use::links;
  const FileType type = fileType(archive.startOf(entry));
  return type == FileType::compound || type == FileType::zip ? Use::documents : Use::others;
}

// Small parts come first: bombs may be beside them.
struct Reading {
  Use use;
  uint64_t size;
  size_t part;
  auto operator<=>(const Reading&) const = default;
};

class PartReader {
 public:
  PartReader(const ZipArchive& archive, Analysis& analysis, FlagSet<PackageFlag>& flags,
             std::vector<PackagePart>& parts)
      : archive_(archive), analysis_(analysis), flags_(flags), parts_(parts) {}

  // The way that offices take to macros and to what the document fetches. Nothing beside it can hide them.
  void readMain() {
    const std::string main = follow("", "officeDocument");
    const std::string macros = follow(main, "vbaProject");
    follow(follow(main, "settings"), "attachedTemplate");
    read(find(macros));
  }
  // Others leave as much as they take.
  void readOther(PackagePart& part) {
    analysis_.spendOn([&] { read(&part); });
  }

 private:
  void read(PackagePart* part) {
    if (!part || part->turn) return;
    part->turn = ++turns_;
    const ZipEntry& entry = archive_.entries()[static_cast<size_t>(part - parts_.data())];
    // Macros stand at the start of what is padded.
    const uint64_t most = Purse::room() / 4;
    Budget unlimited(UINT64_MAX);
    const ZipResult result = archive_.extract(entry, unlimited, part->data, most);
    if (result != ZipResult::ok && part->chosen) flags_.set(flagOf(result));
    if (most < entry.size && part->chosen) flags_.set(PackageFlag::decompressedFileSizeLimitReached);
    if (!part->isEmbedding()) xmlFromUtf16(part->data, part->data);
  }

  PackagePart* find(std::string_view name) {
    const auto part =
        std::ranges::find_if(parts_, [=](const PackagePart& p) { return equalsNoCase(p.name, name); });
    return part == parts_.end() || name.empty() ? nullptr : &*part;
  }

  // The first part to which another one, or the package, has a relationship whose type ends so.
  std::string follow(const std::string& from, std::string_view type) {
    const size_t folder = from.rfind('/') + 1;
    PackagePart* const links = find(from.substr(0, folder) + "_rels/" + from.substr(folder) + ".rels");
    read(links);
    for (XmlTags tags(links ? links->data : std::string_view()); tags.next();) {
      if (tags.name() != "Relationship" || !tags.attribute("Type").ends_with(type)) continue;
      const std::string target = tags.attribute("Target");
      return target.starts_with('/') ? target.substr(1) : from.substr(0, folder) + target;
    }
    return {};
  }

  const ZipArchive& archive_;
  Analysis& analysis_;
  FlagSet<PackageFlag>& flags_;
  std::vector<PackagePart>& parts_;
  size_t turns_ = 0;
};

}  // namespace

bool PackagePart::isEmbedding() const {
  return startsWithAny(name, {"word/embeddings", "xl/embeddings", "ppt/embeddings"});
}
bool PackagePart::isMedia() const {
  return startsWithAny(name, {"word/media", "xl/media", "ppt/media"});
}

bool PackagePart::isRelationships() const {
  return endsWithNoCase(name, ".rels");
}

void readParts(const ZipArchive& archive, Analysis& analysis, FlagSet<PackageFlag>& flags,
               std::vector<PackagePart>& parts) {
  const office_config_s& config = *analysis.config;
  const std::vector<ZipEntry>& entries = archive.entries();
  for (const ZipEntry& entry : entries) parts.push_back({entry.name, {}});

  std::vector<Reading> readings;
  PartSelection selection(config, flags);
  uint32_t files = 0;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (config.ooxmlFilesCountLimit && files >= config.ooxmlFilesCountLimit)
      flags.set(PackageFlag::filesCountLimitReached);
    else if (selection.wants(entries[i], parts[i]))
      parts[i].chosen = true;
    if (parts[i].chosen) {
      selection.count(parts[i]);
      if (entries[i].method != 0) ++files;
    }
    const Use use = useOf(archive, entries[i], parts[i]);
    if (parts[i].chosen || use != Use::others) readings.push_back({use, entries[i].size, i});
  }
  std::ranges::sort(readings);

  PartReader reader(archive, analysis, flags, parts);
  analysis.spendOn([&] { reader.readMain(); });
  for (const Reading& reading : readings) reader.readOther(parts[reading.part]);
}
