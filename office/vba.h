// The macro projects of a document and the source of their modules.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/flagset.h"

enum class VbaProjectFlag {
  missingDirEntry,
  invalidOffsetDefaultOffset,
  invalidObjectType,  // never set
  missingStream,
  invalidOffsetStreamTooShort,
  failedToDecompress,
  invalidHeaderChunkSignature,
  invalidHeaderSizePlainChunk,
  invalidHeaderSizeCompressedChunk,
};

struct code_module_s {
  enum class Type { module, document, classModule, baseClass };
  static constexpr uint32_t kNoOffset = 0xFFFFFFFF;

  Type type = Type::module;
  std::string name;                          // as the PROJECT stream has it, or the dir stream alone
  std::u16string alternateName, streamName;  // as the dir stream has them
  uint32_t textOffset = kNoOffset;
  std::string source;
  bool isCut = false;  // the purse was empty before the source ended
};

struct vba_project_s {
  std::string fullPath;  // of the storage that holds the project
  std::vector<code_module_s> modules;
  FlagSet<VbaProjectFlag> flags;
};

struct Analysis;
struct compound_document_s;

// Reads the sources of all projects in the document.
void readVbaProjects(compound_document_s& document, Analysis& analysis);
