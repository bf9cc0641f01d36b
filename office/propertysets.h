// The properties that an office keeps with a document: title, author, counts and times.
#pragma once

#include <cstdint>
#include <string>

#include "core/flagset.h"

enum class PropertyFlag { duplicatedProperty };

// Texts are the stored bytes, in the code page or in UTF-16. Times are FILETIMEs, 0 when absent.
struct summary_information_s {
  static constexpr uint16_t kNoCodePage = 0xFFFF;
  static constexpr int32_t kPasswordProtected = 1;  // of docSecurity

  uint16_t codePage = kNoCodePage;
  std::string title, subject, author, keywords, comments;
  std::string applicationTemplate, lastAuthor, revisionNumber, applicationName;
  uint64_t editTime = 0, lastPrinted = 0, createTime = 0, lastSaveTime = 0;
  int32_t pageCount = -1, wordCount = -1, charCount = -1, docSecurity = -1;
  FlagSet<PropertyFlag> flags;
};

struct document_summary_information_s {
  uint16_t codePage = summary_information_s::kNoCodePage;
  std::string category, presentationTarget, manager, company;
  int32_t byteCount = -1, lineCount = -1, paragraphCount = -1, slideCount = -1, noteCount = -1;
  int32_t hiddenSlideCount = -1, multimediaClipCount = -1;
  bool scaleCrop = false, linksUpToDate = false;
  FlagSet<PropertyFlag> flags;
};

struct compound_document_s;

// Each reads its stream into the document, which it flags when anything there is malformed. Sound values are
// kept all the same.
void readSummaryInformation(compound_document_s& document);
void readDocumentSummaryInformation(compound_document_s& document);
