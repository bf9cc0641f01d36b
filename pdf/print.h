// Shows what was found in a document to people. Scans never do.
#pragma once

#include <cstdint>

#include "ostrel_export.h"
#include "pdf/document.h"
#include "toolkit/dump.h"

enum : uint8_t {
  PDF_PRINT_DOCUMENT = 1,  // without it nothing is shown
  PDF_PRINT_OBJECTS = 2,
  PDF_PRINT_DATA = 4,  // of the objects' streams
  PDF_PRINT_STATISTICS = 8,
  PDF_PRINT_CONFIG = 16,
  PDF_PRINT_TRAILERS = 32,
  PDF_PRINT_XREFS = 64,
};

void print(Dump& out, const pdf_document_s& document, uint8_t options);
// The same to the standard output.
extern "C" OSTREL_EXPORT void document_print(const pdf_document_s* document, uint8_t options);
extern "C" OSTREL_EXPORT void pdf_config_print();
// How often the analyser's patterns were used, and the name of one by its place in their table.
extern "C" OSTREL_EXPORT void pdf_regexp_display();
extern "C" OSTREL_EXPORT const char* pdf_regexp_to_str(uint32_t pattern);
