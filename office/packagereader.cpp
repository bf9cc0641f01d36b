/*
 * Turns a ZIP archive into an `ooxml_document_s` when its parts are those of an Office package.
 * parse_ooxml_document opens the archive, rejects other ZIP files and hands the rest to a
 * PackageReader, which loads the parts into `parts_` and runs its steps over them. The steps share
 * that list: metadata, compound files, fields and relationships look at the data of the parts, and
 * keepFiles comes last because it moves the data out. Findings go to the document as flags and
 * lists, and the soundness of the relationships decides the result.
 */
#include "office/packagereader.h"

#include <algorithm>
#include <set>

#include "core/ascii.h"
#include "office/compoundreader.h"
#include "office/packagemetadata.h"
#include "office/packageparts.h"
#include "office/patterns.h"
#include "toolkit/filekind.h"
#include "toolkit/filetype.h"
#include "toolkit/xml.h"

namespace {

constexpr size_t kMostUris =
    10'000;  // that offices load themselves, whatever the limit: rules search them all

// Whether the parts are those of an Office document. Usually their names tell; who chooses others still has
// to list their types.
bool isPackage(const ZipArchive& archive) {
  const std::vector<ZipEntry>& parts = archive.entries();
  const auto anyStarts = [&parts](std::initializer_list<std::string_view> starts) {
    return std::any_of(parts.begin(), parts.end(), [&](const ZipEntry& part) {
      return std::any_of(starts.begin(), starts.end(),
                         [&](std::string_view start) { return part.name.starts_with(start); });
    });
  };
  // Names from both groups are needed: "word/document.xml" alone isn't enough, but with
  // "_rels/.rels" it is. This answers without extracting anything.
  if (anyStarts({"word", "xl", "ppt", "visio"}) &&
      anyStarts({"[Content_Types].xml", "_rels/.rels", "docProps"}))
    return true;
  const auto types = std::ranges::find_if(
      parts, [](const ZipEntry& part) { return equalsNoCase(part.name, "[Content_Types].xml"); });
  // The fallback for packages with names of their own. Without a list of types the archive counts
  // as some other ZIP.
  std::string text;
  if (types == parts.end()) return false;
  archive.extract(*types, text);
  xmlFromUtf16(text, text);
  for (XmlTags tags(text); tags.next();) {
    std::string type = tags.attribute("ContentType");
    // The names below are in lower case, so the type has to be as well.
    // "application/vnd.ms-excel.sheet.macroEnabled.main+xml" matches by "ms-excel".
    std::ranges::transform(type, type.begin(), toLower);
    for (const char* office : {"ms-word", "ms-excel", "ms-powerpoint", "officedocument"})
      if (type.find(office) != type.npos) return true;
  }
  return false;
}

// Looks up the two patterns and passes the cursor on, so a caller can continue from where the last
// search ended.
XmlResult findElement(std::string_view text, OfficePattern startTag, OfficePattern endTag, XmlElement& out,
                      size_t& cursor) {
  return findElement(text, office_regexp_get(startTag), office_regexp_get(endTag), out, cursor);
}
// Anything but a found attribute is false; callers can't tell a missing one from a failed search.
bool findAttribute(const XmlElement& element, OfficePattern attribute, std::string_view& out) {
  return findAttribute(element.attributes, office_regexp_get(attribute), out) == XmlResult::found;
}

// The instructions of all fields. Any of them counts, though most only number pages.
bool findFields(std::string_view part, std::string& code) {
  std::vector<XmlElement> fields;
  if (findElements(part, office_regexp_get(OfficePattern::ddeAutoStart),
                   office_regexp_get(OfficePattern::ddeAutoEnd), fields) != XmlResult::found)
    return false;
  // The codes are joined without a separator: "PAGE" and "DATE" become "PAGEDATE". `code` stays
  // untouched when the search doesn't succeed.
  for (const XmlElement& field : fields) code += field.value;
  return true;
}

// Looks at the first link of the part only. Service and topic must both be there before `code` is
// changed; "Excel" and "Sheet1" give "Excel Sheet1".
bool findDdeLink(std::string_view part, std::string& code) {
  XmlElement link;
  std::string_view service, topic;
  size_t cursor = 0;
  if (findElement(part, OfficePattern::ddeLinkStart, OfficePattern::ddeLinkEnd, link, cursor) !=
          XmlResult::found ||
      !findAttribute(link, OfficePattern::ddeLinkService, service) ||
      !findAttribute(link, OfficePattern::ddeLinkTopic, topic))
    return false;
  code.append(service).append(" ").append(topic);
  return true;
}

// Each row ties a search to the parts it is for. `parts` may stand anywhere in the name, so
// "xl/externalLinks/externalLink1.xml" is searched for links. `find` returns true only when it has
// appended what it found.
constexpr struct {
  const char* name;
  const char* description;
  std::string_view parts;  // whose names hold this
  bool (*find)(std::string_view part, std::string& code);
} kChecks[] = {
    {"DDE AUTO", "Dynamic Data Exchange", "document.xml", findFields},
    {"DDE LINK", "Dynamic Data Exchange", "externalLinks", findDdeLink},
};

// Tells whether a compound file nobody chose is worth keeping. hasData() must be asked before the
// stream is dereferenced.
bool hasFiles(const compound_document_s& document) {
  return !document.vbaProjects.empty() || !document.embeddedFiles.empty() ||
         std::ranges::any_of(document.directory.entries,
                             [](const auto& entry) { return entry.hasData() && isDocument(*entry.stream); });
}

// Works for a single read(). It keeps references, so the archive, the document and the analysis
// must outlive it. `compounds_` points into `parts_`, which therefore mustn't grow or be reordered
// after readCompounds.
class PackageReader {
 public:
  PackageReader(const ZipArchive& archive, ooxml_document_s& document, Analysis& analysis)
      : archive_(archive), document_(document), analysis_(analysis) {}

  OfficeResult read() {
    // Stays true if the relationships step ends before it assigns a result.
    bool sound = true;
    // readCompounds isn't wrapped in this, as it calls spendOn for each compound file by itself.
    const auto step = [this](auto read) { analysis_.spendOn([&] { read(); }); };
    readParts(archive_, analysis_, document_.flags, parts_);
    step([&] { readMetadata("docProps/core.xml", readCoreProperties); });
    step([&] { readMetadata("docProps/app.xml", readExtendedProperties); });
    readCompounds();
    step([&] { findVulnerabilities(); });
    step([&] { sound = readRelationships(); });
    // Names are enough here, so parts that weren't read count too. readRelationship sets the same
    // flag by the type of a relationship.
    if (std::any_of(parts_.begin(), parts_.end(),
                    [](const PackagePart& part) { return part.name.find("macrosheets") != part.name.npos; }))
      flag(PackageFlag::macrosheetsFound);
    keepFiles();
    return sound ? kOfficeAnalysed : kOfficeInvalid;
  }

 private:
  void flag(PackageFlag f) { document_.flags.set(f); }

  // A part that is absent and one that is malformed get different flags. One that is listed but
  // has no data gets neither. The name must match exactly, also in case.
  void readMetadata(std::string_view name, decltype(readCoreProperties) readProperties) {
    const auto part =
        std::find_if(parts_.begin(), parts_.end(), [=](const PackagePart& p) { return p.name == name; });
    if (part == parts_.end())
      flag(PackageFlag::missingMetadata);
    else if (!part->data.empty() && !readProperties(part->data, document_.metadata))
      flag(PackageFlag::invalidMetadataFound);
  }

  // The project of the package's macros is among them. Those that weren't chosen only count when they bring
  // macros or files.
  void readCompounds() {
    // Analysed in the order in which the parts were read, but handed over in the archive's order
    // by the second loop. The size is checked first, so that a bare signature without a whole
    // header isn't taken for a compound file.
    std::vector<PackagePart*> compounds;
    for (PackagePart& part : parts_)
      if (part.data.size() >= compound_header_s::kSize && fileType(part.data) == FileType::compound)
        compounds.push_back(&part);
    std::ranges::sort(compounds, {}, &PackagePart::turn);
    for (PackagePart* part : compounds) {
      analysis_.spendOn([&] { parse_compound_document(part->data, analysis_, part->compound); });
      if (!part->chosen && part->compound && !hasFiles(*part->compound)) part->compound.reset();
    }
    for (PackagePart& part : parts_) {
      if (!part.compound) continue;
      ooxml_embedded_ole_s& ole = document_.embeddedOles.emplace_back();
      ole.name = part.name;
      ole.chosen = part.chosen;
      ole.compound = std::move(part.compound);
      // `embeddedOles` and `compounds_` grow together, so the same index means the same part in
      // both. keepFiles relies on it.
      compounds_.push_back(&part);
      flag(PackageFlag::embeddedOleFiles);
    }
  }

  void findVulnerabilities() {
    for (const PackagePart& part : parts_) {
      // A plain search first, so that only parts with such fields are walked tag by tag.
      if (part.data.find("fldSimple") != part.data.npos) readSimpleFields(part.data);
      for (const auto& check : kChecks) {
        std::string code;
        if (part.data.empty() || part.name.find(check.parts) == part.name.npos ||
            !check.find(part.data, code))
          continue;
        // The size has to be taken here, before the code is moved into the document.
        Purse::pay(code.size());
        document_.vulnerabilities.push_back(
            {std::string(part.name), check.name, check.description, std::move(code)});
        flag(PackageFlag::vulnerabilitiesFound);
      }
    }
  }

  void readSimpleFields(std::string_view part) {
    for (XmlTags tags(part); tags.next();) {
      if (tags.name() != "fldSimple") continue;
      document_.simpleFields += tags.attribute("w:instr");
    }
  }

  // False when a part that lists relationships is malformed, unless the limit is reached.
  bool readRelationships() {
    bool sound = true;
    // With `&=` the call is made for each such part, even after a malformed one; `sound && ...`
    // would skip the links of the rest.
    for (const PackagePart& part : parts_)
      if (!part.data.empty() && part.isRelationships()) sound &= readRelationships(part.data);
    // Turns the order of discovery around once all parts are done: a, b, c becomes c, b, a.
    std::reverse(document_.uris.begin(), document_.uris.end());
    return sound || document_.flags.has(PackageFlag::uriCountLimitReached);
  }
  bool readRelationships(std::string_view part) {
    XmlTags tags(part);
    // Relationship tags opened and not yet closed. Two that open and one that closes leave 1, so
    // the part is malformed; surplus closing tags are tolerated.
    int64_t open = 0;
    while (tags.next()) {
      if (tags.name() != "Relationship") continue;
      open += int64_t{tags.opens()} - int64_t{tags.closes()};
      if (!tags.closes())
        readRelationship({tags.attribute("Target"), tags.attribute("Type")},
                         tags.attribute("TargetMode") == "External");
    }
    return !tags.broken() && open <= 0;
  }
  void readRelationship(ooxml_uri_s uri, bool isExternal) {
    // Without its first letter the ending fits both "xlMacrosheet" and "macrosheet". It is tested
    // before the return below because such sheets usually lie inside the package.
    if (uri.type.ends_with("acrosheet")) flag(PackageFlag::macrosheetsFound);
    if (!isExternal || isBlank(uri.target) || isBlank(uri.type)) return;
    // Links that only readers follow mustn't hide the others.
    const size_t limit = analysis_.config->uriCountLimit, count = document_.uris.size();
    // With a limit of 100 and 100 links kept, a hyperlink is dropped but an attached template is
    // still added, up to kMostUris. A limit of 0 means none.
    if (limit && count >= limit && (!uri.isLoaded() || count >= kMostUris)) return;
    document_.uris.push_back(std::move(uri));
    flag(PackageFlag::uriFound);
    // Set by the link that fills the limit, so with a limit of 3 the third sets it, even if no
    // other follows.
    if (limit && count + 1 >= limit) flag(PackageFlag::uriCountLimitReached);
  }

  // Hands over the parts that are files of their own.
  void keepFiles() {
    std::set<std::string_view> compoundNames;
    for (const PackagePart* part : compounds_) compoundNames.insert(part->name);
    for (PackagePart& part : parts_) {
      if (part.data.empty()) continue;
      if (part.chosen && part.isMedia()) {
        // Copied, not moved: a compound file in an image folder is also among `compounds_`, and
        // the last loop still needs its data.
        document_.embeddedImages.push_back({std::string(part.name), part.data});
        flag(PackageFlag::embeddedImages);
      } else if (part.chosen && part.isEmbedding() && !compoundNames.count(part.name)) {
        document_.embeddedFiles.push_back({std::string(part.name), std::move(part.data)});
        flag(PackageFlag::embeddedFiles);
      } else if (fileType(part.data) != FileType::compound && part.isDocument(part.data)) {
        document_.packages.push_back({std::string(part.name), std::move(part.data)});
      }
    }
    // Only now may the data of the compound files go, after the loop above has looked at it.
    for (size_t i = 0; i < compounds_.size(); ++i)
      document_.embeddedOles[i].data = std::move(compounds_[i]->data);
  }

  const ZipArchive& archive_;
  ooxml_document_s& document_;
  Analysis& analysis_;
  std::vector<PackagePart> parts_;
  std::vector<PackagePart*> compounds_;  // as many as the document has embedded OLE objects
};

}  // namespace

// Compares the end of the type, so the namespace in front of it doesn't matter. A type ending in
// "/oleObject" is loaded, one ending in "/hyperlink" isn't.
bool ooxml_uri_s::isLoaded() const {
  constexpr std::string_view types[] = {"attachedTemplate", "oleObject", "frame", "subDocument", "aFChunk"};
  return std::ranges::any_of(types, [this](std::string_view end) { return type.ends_with(end); });
}

OfficeResult parse_ooxml_document(std::string_view data, Analysis& analysis,
                                  std::unique_ptr<ooxml_document_s>& out) {
  if (data.empty()) return kOfficeEmpty;
  auto document = std::make_unique<ooxml_document_s>();
  ZipArchive& archive = document->archive.emplace(data);
  // Must be asked before recover(), after which the entries are looked at anew. If the archive's
  // own list gave nothing, the parts are still read, but the state of the archive decides the
  // result.
  const bool isListed = !archive.entries().empty();
  archive.recover();
  const auto& parts = archive.entries();
  // An archive without entries passes, so that its damage is reported instead of its being called
  // another kind of ZIP.
  if (!parts.empty() && !isPackage(archive)) return kOfficeOtherZip;

  // From here on the caller owns the document. `archive` and `parts` stay valid, as only the
  // pointer moves.
  out = std::move(document);
  out->documentSize = static_cast<uint32_t>(data.size());
  if (archive.result() == ZipResult::brokenList) out->flags.set(PackageFlag::internalErrorWhileUnzipping);
  if (archive.result() == ZipResult::damaged) out->flags.set(PackageFlag::malformedZipFile);
  if (!parts.empty()) {
    const OfficeResult result = PackageReader(archive, *out, analysis).read();
    if (isListed) return result;
  }
  return archive.result() == ZipResult::ok ? kOfficeAnalysed : kOfficeInvalid;
}
