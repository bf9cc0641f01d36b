// The analyser of Office documents: tells what a document in memory holds, old (a compound file) or new (an
// Open XML package). It decrypts nothing, writes no file and runs nothing; what it hands back owns all its
// bytes.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string_view>

#include "office/compound.h"
#include "office/package.h"
#include "ostrel_export.h"

enum OfficeResult : uint32_t {
  kOfficeAnalysed = 0,
  kOfficeNoMemory = 1,
  kOfficeInvalid = 2,  // the analysis ended at a fatal defect; it holds what was read until then, and flags
  kOfficeEmpty = 3,
  kOfficeUnknownType = 4,  // neither a compound file nor a ZIP archive
  kOfficeOtherZip = 5,     // a ZIP archive, but no Office document
};

struct office_document_s {
  enum Kind : uint32_t { none, ole2, ooxmlPackage };

  std::unique_ptr<compound_document_s> compound;  // at most one of these two,
  std::unique_ptr<ooxml_document_s> ooxml;
  uint32_t kind = none;   // and which
  bool isCostly = false;  // there may be more in it than the analysis could afford to find
};

// Analyses need no set-up, but this tells whether they can work: 1, or 0. Each success wants one
// office_parser_destroy, the last of which forgets the settings that were read. The first one starts the
// toolkit's log when it gets a stream, though the analyser itself has nothing to say.
extern "C" OSTREL_EXPORT uint8_t office_parser_init(FILE* log, uint32_t level);
extern "C" OSTREL_EXPORT void office_parser_destroy();

// Answers an OfficeResult. Unless that is kOfficeNoMemory, which leaves *out null, the caller frees *out.
extern "C" OSTREL_EXPORT uint32_t parse_office_document(office_document_s** out, const char* name,
                                                        const uint8_t* data, uint32_t length);
// The same for the engine. Pays from the open purse; when that is empty, `document` has what was found until then.
OfficeResult parseOffice(std::string_view data, office_document_s& document);
extern "C" OSTREL_EXPORT void office_document_free(office_document_s* document);  // null is fine
