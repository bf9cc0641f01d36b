#include "office/packagereader.h"

#include <algorithm>
#include <new>
#include <set>

#include "office/compoundreader.h"
#include "office/packagemetadata.h"
#include "office/packageparts.h"
#include "office/patterns.h"
#include "toolkit/filetype.h"
#include "toolkit/xml.h"

namespace {

// Whether the names of the parts are those of an Office document.
bool isPackage(const std::vector<ZipEntry>& parts) {
  const auto anyStarts = [&parts](std::initializer_list<std::string_view> starts) {
    return std::any_of(parts.begin(), parts.end(), [&](const ZipEntry& part) {
      return std::any_of(starts.begin(), starts.end(),
                         [&](std::string_view start) { return part.name.starts_with(start); });
    });
  };
  return anyStarts({"word", "xl", "ppt", "visio"}) &&
         anyStarts({"[Content_Types].xml", "_rels/.rels", "docProps"});
}

XmlResult findElement(std::string_view text, OfficePattern startTag, OfficePattern endTag, XmlElement& out,
                      size_t& cursor) {
  return findElement(text, office_regexp_get(startTag), office_regexp_get(endTag), out, cursor);
}
bool findAttribute(const XmlElement& element, OfficePattern attribute, std::string_view& out) {
  return findAttribute(element.attributes, office_regexp_get(attribute), out) == XmlResult::found;
}

// The instructions of all fields. Any of them counts, though most only number pages.
bool findFields(std::string_view part, std::string& code) {
  std::vector<XmlElement> fields;
  if (findElements(part, office_regexp_get(OfficePattern::ddeAutoStart),
                   office_regexp_get(OfficePattern::ddeAutoEnd), fields) != XmlResult::found)
    return false;
  for (const XmlElement& field : fields) code += field.value;
  return true;
}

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

constexpr struct {
  const char* name;
  const char* description;
  std::string_view parts;  // whose names hold this
  bool (*find)(std::string_view part, std::string& code);
} kChecks[] = {
    {"DDE AUTO", "Dynamic Data Exchange", "document.xml", findFields},
    {"DDE LINK", "Dynamic Data Exchange", "externalLinks", findDdeLink},
};

class PackageReader {
 public:
  PackageReader(const ZipArchive& archive, ooxml_document_s& document, Analysis& analysis)
      : document_(document), analysis_(analysis), parts_(readParts(archive, analysis, document.flags)) {}

  OfficeResult read() {
    readMetadata("docProps/core.xml", readCoreProperties);
    readMetadata("docProps/app.xml", readExtendedProperties);
    readCompounds();
    findVulnerabilities();
    const bool sound = readRelationships();
    if (sound && std::any_of(parts_.begin(), parts_.end(), [](const PackagePart& part) {
          return part.name.find("macrosheets") != part.name.npos;
        }))
      flag(PackageFlag::macrosheetsFound);
    keepFiles();
    return sound ? kOfficeAnalysed : kOfficeInvalid;
  }

 private:
  void flag(PackageFlag f) { document_.flags.set(f); }

  void readMetadata(std::string_view name, decltype(readCoreProperties) readProperties) {
    const auto part =
        std::find_if(parts_.begin(), parts_.end(), [=](const PackagePart& p) { return p.name == name; });
    if (part == parts_.end())
      flag(PackageFlag::missingMetadata);
    else if (!part->data.empty() && !readProperties(part->data, analysis_.budget, document_.metadata))
      flag(PackageFlag::invalidMetadataFound);
  }

  // The project of the package's macros is among them.
  void readCompounds() {
    constexpr uint64_t kRecords = 2;  // what is kept of a file's structure, in terms of its size
    for (PackagePart& part : parts_) {
      if (part.data.size() < compound_header_s::kSize || fileType(part.data) != FileType::compound) continue;
      if (!analysis_.budget.take(kRecords * part.data.size())) {
        flag(PackageFlag::decompressedFileSizeLimitReached);
        return;
      }
      ooxml_embedded_ole_s& ole = document_.embeddedOles.emplace_back();
      ole.name = part.name;
      parse_compound_document(part.data, analysis_, ole.compound);
      compounds_.push_back(&part);
      flag(PackageFlag::embeddedOleFiles);
    }
  }

  void findVulnerabilities() {
    for (const PackagePart& part : parts_) {
      for (const auto& check : kChecks) {
        std::string code;
        if (part.data.empty() || part.name.find(check.parts) == part.name.npos ||
            !check.find(part.data, code))
          continue;
        if (!analysis_.budget.take(code.size())) code = {};
        document_.vulnerabilities.push_back(
            {std::string(part.name), check.name, check.description, std::move(code)});
        flag(PackageFlag::vulnerabilitiesFound);
      }
    }
  }

  // False when a part that lists relationships is malformed, unless the limit is reached first.
  bool readRelationships() {
    bool sound = true;
    for (const PackagePart& part : parts_) {
      if (part.data.empty() || !part.name.ends_with(".xml.rels")) continue;
      sound &= readRelationships(part.data);
      if (document_.flags.has(PackageFlag::uriCountLimitReached)) break;
    }
    std::reverse(document_.uris.begin(), document_.uris.end());
    return sound || document_.flags.has(PackageFlag::uriCountLimitReached);
  }
  bool readRelationships(std::string_view part) {
    const uint32_t limit = analysis_.config->uriCountLimit;
    for (size_t cursor = 0;;) {
      if (limit && document_.uris.size() >= limit) {
        flag(PackageFlag::uriCountLimitReached);
        return true;
      }
      XmlElement element;
      switch (findElement(part, OfficePattern::uriStart, OfficePattern::uriEnd, element, cursor)) {
        case XmlResult::found:  // relationships have no contents
          break;
        case XmlResult::empty:
          readRelationship(element);
          break;
        case XmlResult::absent:
          return true;
        case XmlResult::malformed:
          return false;
      }
    }
  }
  void readRelationship(const XmlElement& element) {
    std::string_view mode, target, type;
    if (!findAttribute(element, OfficePattern::uriTargetMode, mode) || mode != "External" ||
        !findAttribute(element, OfficePattern::uriTarget, target) ||
        !findAttribute(element, OfficePattern::uriType, type))
      return;
    document_.uris.push_back({std::string(target), std::string(type)});
    flag(PackageFlag::uriFound);
  }

  // Hands over the parts that are files of their own.
  void keepFiles() {
    std::set<std::string_view> compoundNames;
    for (const PackagePart* part : compounds_) compoundNames.insert(part->name);
    for (PackagePart& part : parts_) {
      if (part.data.empty()) continue;
      if (part.isMedia()) {
        document_.embeddedImages.push_back({std::string(part.name), part.data});
        flag(PackageFlag::embeddedImages);
      } else if (part.isEmbedding() && !compoundNames.count(part.name)) {
        document_.embeddedFiles.push_back({std::string(part.name), std::move(part.data)});
        flag(PackageFlag::embeddedFiles);
      }
    }
    for (size_t i = 0; i < compounds_.size(); ++i)
      document_.embeddedOles[i].data = std::move(compounds_[i]->data);
  }

  ooxml_document_s& document_;
  Analysis& analysis_;
  std::vector<PackagePart> parts_;
  std::vector<PackagePart*> compounds_;  // as many as the document has embedded OLE objects
};

}  // namespace

OfficeResult parse_ooxml_document(std::string_view data, Analysis& analysis,
                                  std::unique_ptr<ooxml_document_s>& out) {
  if (data.empty()) return kOfficeEmpty;
  auto document = std::make_unique<ooxml_document_s>();
  const ZipArchive& archive = document->archive.emplace(data);
  if (archive.result() == ZipResult::outOfMemory) throw std::bad_alloc();
  const auto& parts = archive.entries();
  if (!parts.empty() && !isPackage(parts)) return kOfficeOtherZip;

  out = std::move(document);
  out->documentSize = static_cast<uint32_t>(data.size());
  if (archive.result() == ZipResult::brokenList) out->flags.set(PackageFlag::internalErrorWhileUnzipping);
  if (archive.result() == ZipResult::damaged) out->flags.set(PackageFlag::malformedZipFile);
  if (!parts.empty()) return PackageReader(archive, *out, analysis).read();
  return archive.result() == ZipResult::ok ? kOfficeAnalysed : kOfficeInvalid;
}
