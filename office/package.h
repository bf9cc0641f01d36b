// What is found in an Office Open XML package: a ZIP archive of XML and other parts.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/flagset.h"
#include "office/compound.h"
#include "toolkit/zip.h"

enum class PackageFlag {
  internalErrorWhileUnzipping,
  malformedZipFile,
  internalZipError,
  malformedZip,
  unsupportedZip,
  maliciousZip,
  emptyZip,
  invalidMetadataFound,
  missingMetadata,
  filesCountLimitReached,
  decompressedFileSizeLimitReached,
  vulnerabilitiesFound,
  uriFound,
  uriCountLimitReached,
  embeddedOleFiles,
  oleFilesCountLimitReached,
  embeddedFiles,
  embeddedFilesCountLimitReached,
  embeddedImages,
  embeddedImagesCountLimitReached,
  macrosheetsFound,
};

// A part that is a compound file.
struct ooxml_embedded_ole_s {
  std::string name;
  bool chosen = true;  // by the settings; else only what runs in it counts
  std::string data;
  std::unique_ptr<compound_document_s> compound;
};

struct ooxml_embedded_file_s {
  std::string name;
  std::string data;
};

// What the package fetches from outside.
struct ooxml_uri_s {
  std::string target;
  std::string type;  // of the relationship, a URI too

  bool isLoaded() const;  // by offices themselves, when they open the document
};

struct ooxml_vuln_s {
  std::string partName;
  const char* name = "";
  const char* description = "";
  std::string code;
};

// Texts as written in the parts, dates too; numbers are -1 when absent.
struct ooxml_metadata_s {
  std::string author, category, comments, contentStatus, created, identifier, keywords, language;
  std::string lastModifiedBy, lastPrinted, modified, subject, title, version;
  int64_t revision = -1;

  std::string applicationTemplate, application, applicationVersion, company, manager;
  int64_t totalTime = -1, pageCount = -1, wordCount = -1, characterCount = -1;
  int64_t characterWithSpacesCount = -1, lineCount = -1, paragraphCount = -1, docSecurity = -1;
  bool linksUpToDate = false, hyperLinksChanged = false, scaleCrop = false, sharedDoc = false;
};

struct ooxml_document_s {
  std::string name;  // as the caller gave it
  uint32_t documentSize = 0;
  std::optional<ZipArchive>
      archive;  // can be shown, but read only while the caller keeps the document's data
  std::vector<ooxml_embedded_ole_s> embeddedOles;
  std::vector<ooxml_embedded_file_s> embeddedFiles;
  std::vector<ooxml_embedded_file_s> embeddedImages;
  std::vector<ooxml_embedded_file_s> packages;  // documents in parts of any other kind
  ooxml_metadata_s metadata;
  std::vector<ooxml_vuln_s> vulnerabilities;
  std::string simpleFields;       // instructions in attributes, which are no vulnerabilities
  std::vector<ooxml_uri_s> uris;  // the one found last comes first
  FlagSet<PackageFlag> flags;
};
