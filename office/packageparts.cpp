/*
 * Lists the entries of a package as parts and reads those worth reading. A first pass names each
 * part and chooses by settings and limits; then the main part's relationships are followed to
 * macros and templates, and the rest is read in order of use and size. Parts that weren't chosen
 * are still read if they are relationships or documents, but their failures set no flag. The list
 * of parts stays parallel to the archive's entries, which is how a part finds its entry.
 */
#include "office/packageparts.h"

#include <algorithm>
#include <tuple>

#include "core/ascii.h"
#include "toolkit/filekind.h"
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
// Ignores case, so ".png" also fits "a.PNG".
template <class T>
bool endsWithAny(std::string_view name, const T& ends) {
  return std::any_of(std::begin(ends), std::end(ends),
                     [=](std::string_view end) { return endsWithNoCase(name, end); });
}

// Judges the parts in the archive's order and keeps count of those taken. The caller must pass
// each chosen part to count() before asking about the next, or the limits won't take hold.
class PartSelection {
 public:
  PartSelection(const office_config_s& config, FlagSet<PackageFlag>& flags)
      : config_(config), flags_(flags) {}

  // Whether the part is to be read. Sets a flag when only a limit speaks against it.
  bool wants(const ZipEntry& entry, const PackagePart& part) {
    // Empty parts go first, so that they neither set a flag nor take up room.
    if (!entry.size) return false;
    // A limit of 0 means none, and a part exactly as large as the limit still passes.
    if (config_.ooxmlFileSizeLimit && entry.size > config_.ooxmlFileSizeLimit) {
      flags_.set(PackageFlag::decompressedFileSizeLimitReached);
      return false;
    }
    if (config_.ooxmlZipSelectionEnabled && !isSelected(part)) return false;
    // Asked last, so that a count limit is flagged only for parts that the settings want. An
    // object in ppt/embeddings needs room under both limits, though count() adds it to the objects
    // alone. Unlike the size limit, a limit of 0 leaves no room here.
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
    // The whitelist wins over both blacklists.
    if (holdsAny(part.name, config_.zipWhitelist)) return true;
    if (!holdsAny(part.name, config_.zipBlacklistPrefixes) &&
        !endsWithAny(part.name, config_.zipBlacklistSuffixes))
      return true;
    constexpr std::string_view images[] = {".png", ".jpg", ".jpeg"};
    // Brings back images that a blacklist shut out, if the settings ask for them. The room is
    // checked last because hasRoom() sets a flag when it refuses.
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

// For failures only: ok would come out as malformed too.
PackageFlag flagOf(ZipResult failure) {
  switch (failure) {
    case ZipResult::empty:
      return PackageFlag::emptyZip;
    case ZipResult::brokenList:
      return PackageFlag::internalZipError;
    case ZipResult::unsupported:
      return PackageFlag::unsupportedZip;
    case ZipResult::tooLarge:
      return PackageFlag::decompressedFileSizeLimitReached;
    default:
      return PackageFlag::malformedZip;
  }
}

// What a part may tell, the most telling first.
enum class Use { links, documents, others };

// Told by how the data starts rather than by the name, so a project called a.png still counts as a
// document.
Use useOf(const ZipArchive& archive, const ZipEntry& entry, const PackagePart& part) {
  if (!entry.size) return Use::others;
  if (part.isRelationships()) return Use::links;
  return part.isDocument(archive.startOf(entry)) ? Use::documents : Use::others;
}

// Refers to parts by address and position, so the vector must not grow or be sorted while this
// lives.
class PartReader {
 public:
  PartReader(const ZipArchive& archive, Analysis& analysis, FlagSet<PackageFlag>& flags,
             std::vector<PackagePart>& parts)
      : archive_(archive), analysis_(analysis), flags_(flags), parts_(parts) {}

  // The way that offices take to macros and to what the document fetches, by the usual names where a link is
  // missing. Nothing beside it can hide them.
  void readMain() {
    // With no part to start from, this reads the package's own "_rels/.rels".
    std::string main = follow("", "officeDocument");
    for (const char* usual : {"word/document.xml", "xl/workbook.xml", "ppt/presentation.xml"})
      if (main.empty() && find(usual)) main = usual;
    std::string macros = follow(main, "vbaProject");
    // "word/document.xml" gives "word/vbaProject.bin". Without a main part it is looked for at the
    // top of the package.
    if (macros.empty()) macros = main.substr(0, main.rfind('/') + 1) + "vbaProject.bin";
    // The target isn't needed. Following is enough, as it reads the settings' relationships early,
    // before other parts can use up the money.
    follow(follow(main, "settings"), "attachedTemplate");
    read(find(macros));
  }
  // The small ones first, and each leaves something for the others: bombs may be among them.
  void readOthers() {
    std::vector<std::tuple<Use, uint64_t, PackagePart*>> readings;
    for (PackagePart& part : parts_) {
      const ZipEntry& entry = entryOf(part);
      const Use use = useOf(archive_, entry, part);
      if (part.chosen || use != Use::others) readings.emplace_back(use, entry.size, &part);
    }
    // Sorts by use, then by size, then by place in the archive, as the pointers lead into one
    // vector. The vector that is sorted holds only pointers; the parts stay where they are.
    std::ranges::sort(readings);
    for (const auto& reading : readings) analysis_.spendOn([&] { read(std::get<PackagePart*>(reading)); });
  }

 private:
  // The part's index in the vector is also its index among the entries.
  const ZipEntry& entryOf(const PackagePart& part) const {
    return archive_.entries()[static_cast<size_t>(&part - parts_.data())];
  }

  void read(PackagePart* part) {
    if (!part || part->turn) return;
    // Marked before unpacking, so a part is tried once even if it fails, and later calls return at
    // once.
    part->turn = ++turns_;
    const ZipEntry& entry = entryOf(*part);
    // Macros stand at the start of what is padded.
    const uint64_t most = Purse::room() / 3;
    // Takes at most a third of what is left: with room for 90 MB, a part gets 30 and leaves 60 for
    // what follows. Parts larger than their share are flagged below, if they were chosen.
    const ZipResult result = archive_.extract(entry, part->data, most);
    if (result != ZipResult::ok && part->chosen) flags_.set(flagOf(result));
    if (most < entry.size && part->chosen) flags_.set(PackageFlag::decompressedFileSizeLimitReached);
    // Embedded files keep their bytes as they are, since they are handed out and not searched as
    // XML.
    if (!part->isEmbedding()) xmlFromUtf16(part->data, part->data);
  }

  // Ignores case and takes the first of several equal names. An empty name gives null, which
  // read() accepts, so a missing link needs no check by the caller.
  PackagePart* find(std::string_view name) {
    const auto part =
        std::ranges::find_if(parts_, [=](const PackagePart& p) { return equalsNoCase(p.name, name); });
    return part == parts_.end() || name.empty() ? nullptr : &*part;
  }

  // The first part to which another one, or the package, has a relationship whose type ends so.
  std::string follow(const std::string& from, std::string_view type) {
    // For "word/document.xml" the folder is the first 5 characters and the links are in
    // "word/_rels/document.xml.rels". Without a slash, npos + 1 wraps to 0 and the folder is
    // empty.
    const size_t folder = from.rfind('/') + 1;
    PackagePart* const links = find(from.substr(0, folder) + "_rels/" + from.substr(folder) + ".rels");
    read(links);
    for (XmlTags tags(links ? links->data : std::string_view()); tags.next();) {
      // Only the end of the type is compared, as the same relationship can have different
      // namespaces in front.
      if (tags.name() != "Relationship" || !tags.attribute("Type").ends_with(type)) continue;
      const std::string target = tags.attribute("Target");
      // A leading slash means the top of the package; other targets are taken from the folder of
      // the part that links. "vbaProject.bin" in "word/" becomes "word/vbaProject.bin".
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

bool PackagePart::isDocument(std::string_view start) const {
  // The :: is needed, because the member of the same name would hide the function that looks at
  // the data.
  return ::isDocument(start) || endsWithAny(name, std::initializer_list<std::string_view>{".mht", ".mhtml"});
}

// The parts must come in empty, or their positions won't match those of the entries.
void readParts(const ZipArchive& archive, Analysis& analysis, FlagSet<PackageFlag>& flags,
               std::vector<PackagePart>& parts) {
  const uint32_t limit = analysis.config->ooxmlFilesCountLimit;
  PartSelection selection(*analysis.config, flags);
  uint32_t files = 0;
  for (const ZipEntry& entry : archive.entries()) {
    // Added even if it won't be chosen, to stay in step with the entries. The reference holds only
    // until the next part is added.
    PackagePart& part = parts.emplace_back();
    part.name = entry.name;
    // Past the limit the selection isn't asked any more, so no other flag is set for such a part.
    // A limit of 0 means none.
    if (limit && files >= limit)
      flags.set(PackageFlag::filesCountLimitReached);
    else
      part.chosen = selection.wants(entry, part);
    if (!part.chosen) continue;
    selection.count(part);
    // Stored entries are free; only chosen ones that need unpacking count towards the limit.
    if (entry.method != 0) ++files;
  }
  PartReader reader(archive, analysis, flags, parts);
  // The main way comes first and is paid for apart from the others, so that however many they are,
  // macros and templates have already been looked for.
  analysis.spendOn([&] { reader.readMain(); });
  analysis.spendOn([&] { reader.readOthers(); });
}
