// Shows what was found in a document to people. Scans never do.
#pragma once

#include <cstdint>

#include "office/document.h"
#include "ostrel_export.h"
#include "toolkit/dump.h"

enum : uint32_t {
  OFFICE_PRINT_DETAILS = 2,  // all directory entries and sheets
  OFFICE_PRINT_DATA = 4,     // of streams
  OFFICE_PRINT_CONFIG = 8,
};

void print(Dump& out, const compound_document_s& document, uint32_t options);
void print(Dump& out, const ooxml_document_s& document);
// What may harm: macros, files and known attacks. `print` shows them too.
void printFindings(Dump& out, const compound_document_s& document);

// To the standard output.
extern "C" OSTREL_EXPORT void office_document_print(const office_document_s* document, uint32_t options);
extern "C" OSTREL_EXPORT void compound_document_print(const compound_document_s* document, uint32_t options);
extern "C" OSTREL_EXPORT void ooxml_document_print(const ooxml_document_s* document);
// How often the analyser's patterns were used.
extern "C" OSTREL_EXPORT void office_regexp_display();

// The bytes of a sector, or of anything else, to the standard error.
extern "C" OSTREL_EXPORT void compound_print_sector(const uint8_t* data, uint32_t length);
