// What is found in a compound file (OLE2): a legacy Word, Excel or PowerPoint document, or anything else that
// is kept in this format, such as the macros of a newer document.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/flagset.h"
#include "office/allocation.h"
#include "office/compoundheader.h"
#include "office/directory.h"
#include "office/embedded.h"
#include "office/encryption.h"
#include "office/propertysets.h"
#include "office/vba.h"
#include "office/workbook.h"

enum class CompoundFlag {
  invalidSummaryInformation,
  missingStreamSummaryInformation,
  invalidSectorOffset,
  invalidSectorId,
  invalidCopySector,
  streamSizeTooBig,
  invalidMiniFat,
  invalidDifat,
  invalidFat,
  invalidDirectory,
  invalidDirectoryStreams,  // never set
  encryptedFile,
  embeddedFiles,
  invalidVbaProject,
  invalidEmbeddedFiles,
  invalidEncryption,
  errorOnStreamExtraction,
  sectorExtractedMultipleTimes,
  invalidDocumentSummaryInformation,
  vulnerabilitiesFound,
  encryptedOoxmlDocument,
  invalidNestedFiles,  // never set
  nestedFiles,
  suspiciousClsid,
  invalidWorkbook,
  embeddedFilesCountLimitReached,
  nestedFilesCountLimitReached,
  vbaCodeFound,
  hiddenSheet,
  veryHiddenSheet,
  unknownHiddenSheet,
  excel40MacroSheetFound,
  boundsheetsFound,
  boundsheetsCountLimitReached,
  formulasFound,
  formulasCountLimitReached,
  labelsFound,
  labelsCountLimitReached,
  sstStringsFound,
  sstStringsCountLimitReached,
  embeddedImages,                   // never set
  embeddedImagesCountLimitReached,  // never set
  infiniteLoopSectorId,
};

// A known way to attack, found in a stream or in an embedded file.
struct compound_vuln_s {
  const char* name = "";
  const char* description = "";
  uint32_t entryIndex = 0;                      // of the stream's directory entry,
  const compound_dir_entry_s* entry = nullptr;  // null for an embedded file
  std::string fileName;                         // the embedded file's
  std::string code;                             // the text that gave it away, if any
};

struct compound_document_s {
  compound_header_s header;
  compound_secid_array_s difat, fat, miniFat;
  compound_directory_s directory;
  std::string miniStream;  // holds the small streams

  std::optional<summary_information_s> summary;
  std::optional<document_summary_information_s> documentSummary;
  std::optional<encryption_info_s> encryption;
  std::vector<vba_project_s> vbaProjects;
  std::vector<compound_embedded_file_s> embeddedFiles;
  std::vector<compound_embedded_file_s> furtherFiles;  // behind the limit
  std::vector<compound_nested_file_s> nestedFiles;
  std::vector<compound_vuln_s> vulnerabilities;
  std::optional<workbook_s> workbook;

  uint32_t documentSize = 0;
  uint32_t sectorSize = 0, miniSectorSize = 0, idsPerSector = 0;
  uint32_t sectorCount = 0;                                   // with the header's
  uint32_t computedFatSectors = 0, computedDifatSectors = 0;  // as many as a file of this size needs
  uint32_t miniSectorCount = 0;
  FlagSet<CompoundFlag> flags;
};
