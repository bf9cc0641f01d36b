// Files and whole documents that lie inside a compound file.
#pragma once

#include <cstdint>
#include <string>

#include "core/flagset.h"
#include "toolkit/filetype.h"

enum class EmbeddedFileFlag {
  extraData,  // the stream is longer than it declares
  mismatchBetweenEmbeddedFileSizeReadAndCompute,
  zlibMemoryError,
  zlibEmptyEmbeddedFile,
  zlibMalformedEmbeddedFile,
  zlibMaliciousCompression,
  zlibInternalError,
};

struct compound_embedded_file_s {
  enum class Storage { oleNative, powerPoint, contents };

  Storage storage = Storage::oleNative;
  uint16_t type = 0;     // the identifier of an Ole10Native stream, the record type of a PowerPoint object
  std::string fullPath;  // of the stream in the document
  std::string name, filePath, temporaryPath;
  std::string data;
  FileType fileType = FileType::unknown;
  FlagSet<EmbeddedFileFlag> flags;
};

struct compound_nested_file_s {
  enum class Type { unknown, word, powerPoint, excel, ole, linked, rawData };

  std::string fullPath;
  Type type = Type::unknown;
};

struct compound_document_s;
struct office_config_s;

// Copies the files out of the streams that hold any.
void readEmbeddedFiles(compound_document_s& document, const office_config_s& config);
// Lists the storages that hold a document.
void listNestedFiles(compound_document_s& document, uint32_t limit);
